/*
 * Tests sessions directly on the storage, without windows or a channel, against files in a folder
 * of their own. A test usually begins a session, appends sound and finishes it, then reads the
 * rows, often from a restarted storage, to see what really reached the disk. The file calls are
 * wrapped so that a single one can be made to fail. Sizes follow from 2 bytes a sample, at 16,000
 * samples a second.
 */
import { readFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { buildWavHeader } from '@shared/util/wav'
import { setFaults } from '../testing/faults'
import { createFixture, OWNER, SCOPE, sound } from '../testing/fixture'

vi.mock('node:fs/promises', async (original) =>
  (await import('../testing/faults')).withFaults(await original()),
)

it('joins the stretches of a paused task into one recording, with peaks across the pauses', async () => {
  const { record, path, storage } = await createFixture()
  // 800 + 1600 + 2400 + 100 samples are 4900, so 9800 bytes, 306.25 ms, and 9844 bytes with the
  // header of 44. The three peaks fit blocks of 1600 samples that run on across the stretches; the
  // last 100 samples fill no block, and their peak of 7 stays pending.
  const stretches = [sound(800, -32_768), sound(1600, 64), sound(2400, 65), sound(100, 7)]
  let id = ''
  for (const pcm of stretches) id = await record(7, pcm)
  expect(readFileSync(path(`${id}.wav`))).toEqual(Buffer.concat([buildWavHeader(9800, 16_000), ...stretches]))
  expect(await storage.peaks(SCOPE, id)).toEqual([255, 1, 1])
  expect(await storage.list(SCOPE)).toMatchObject([
    { state: 'ready', durationMs: 306.25, pendingPeak: 7, fileBytes: 9844 },
  ])
})

it('decides once for a task whether it is recorded', async () => {
  const { storage, record } = await createFixture()
  const begin = (taskId: number, resuming = false) =>
    storage.sessions.begin(SCOPE, taskId, OWNER, { resuming })
  await storage.setAutoSave(SCOPE, false)
  expect(await begin(7)).toBeNull()
  await storage.setAutoSave(SCOPE, true)
  // Task 7 keeps the refusal that was stored while auto-save was off. Task 8 is new, but it is
  // resumed without having a recording, so none is started in its middle.
  expect([await begin(7), await begin(8, true)]).toEqual([null, null])

  await storage.deleteRecordings(SCOPE, [await record(9)])
  await expect(begin(9)).rejects.toThrow('RECORDING_DELETED')
  // Task 10 is never given any sound. Its end bars a new session, and the list below shows no row
  // for it.
  await storage.sessions.finish(await begin(10), OWNER)
  await storage.markTaskEnded(SCOPE, 10)
  await expect(begin(10)).rejects.toThrow('Recording unavailable')
  expect(await storage.list(SCOPE)).toEqual([])
})

it('keeps a title that is given while it records, and tells of its start once', async () => {
  const { storage, restart } = await createFixture()
  const { sessions } = storage
  const notices = []
  // The second round resumes the same recording: no second notice, the later title cut to 500
  // characters, and 2 × 32 = 64 bytes.
  for (const title of ['first', '会'.repeat(600)]) {
    const handle = await sessions.begin(SCOPE, 7, OWNER)
    notices.push(await sessions.takeStartNotice(handle, OWNER))
    // Set while the session is open, so the writes of append and finish must not bring back the
    // old title.
    await storage.updateTitle(SCOPE, (await storage.list(SCOPE))[0]!.id, title, true)
    await sessions.append(handle, sound(16), OWNER)
    await sessions.finish(handle, OWNER)
  }
  expect(notices).toEqual([true, false])
  expect(await restart().list(SCOPE)).toMatchObject([
    { title: '会'.repeat(500), titleFinal: true, bytes: 64 },
  ])
})

it('remembers that a part of the task is missing, also in the archive', async () => {
  const { storage, record, files, restart } = await createFixture()
  // The window of this one is closed in the middle of the task.
  const handle = await storage.sessions.begin(SCOPE, 3, OWNER)
  await storage.sessions.append(handle, sound(16), OWNER, true)
  // This chunk comes without the flag, which must not clear what the chunk before it has set.
  await storage.sessions.append(handle, sound(16), OWNER)
  await storage.sessions.finishOwner(OWNER)
  for (const [taskId, isIncomplete] of [
    [1, true],
    [2, false],
  ] as const) {
    const id = await record(taskId)
    await storage.markTaskEnded(SCOPE, taskId, isIncomplete)
    // Waits until the archive has taken the place of the sound file, so the restarted storage
    // cannot learn the flag from the latter.
    await expect.poll(() => files(id)).toContain('.m4a')
    await expect.poll(() => files(id)).not.toContain('.wav')
  }
  const rows = await restart().list(SCOPE)
  expect(rows.map(({ taskId, incomplete }) => [taskId, incomplete]).sort()).toEqual([
    [1, true],
    [2, undefined],
    [3, true],
  ])
})

it('refuses what is no sound, the handle of another window, and a flood', async () => {
  const { sessions } = (await createFixture()).storage
  const handle = await sessions.begin(SCOPE, 7, OWNER)
  // Empty, odd, too long, and three values that are no bytes. 65,538 is even, so only its length
  // is wrong; the 65,536 bytes of each chunk below are accepted.
  for (const pcm of [Buffer.alloc(0), Buffer.alloc(3), Buffer.alloc(65_538), 'ab', [0, 0], null]) {
    await expect(sessions.append(handle, pcm, OWNER)).rejects.toThrow('Invalid PCM')
  }
  await expect(sessions.append(handle, sound(1), 2)).rejects.toThrow('Invalid recording handle')
  const flood = await Promise.allSettled(
    Array.from({ length: 33 }, () => sessions.append(handle, sound(32_768), OWNER)),
  )
  // All 33 chunks are counted before the first is written. 32 of them make 2,097,152 bytes and
  // fit, and the one at index 32 is refused.
  expect(flood.findIndex(({ status }) => status === 'rejected')).toBe(32)
  await sessions.finish(handle, OWNER)
})

it('recovers a recording whose sound could not be closed', async () => {
  const { storage } = await createFixture()
  const handle = await storage.sessions.begin(SCOPE, 7, OWNER)
  await storage.sessions.append(handle, sound(1600), OWNER)
  // The failure hits the closing of the file, after the sound was written.
  setFaults((call) => (call === 'sync' ? 'EIO' : undefined))
  await expect(storage.sessions.finish(handle, OWNER)).rejects.toThrow('EIO')
  // Lifted before the list is read, because recovering the recording needs working file calls.
  setFaults(() => undefined)
  expect(await storage.list(SCOPE)).toMatchObject([{ state: 'interrupted', bytes: 3200 }])
  // The failed close must still take the session out of the open ones.
  expect(await storage.info(SCOPE)).toMatchObject({ lastError: true, activeCount: 0 })
})
