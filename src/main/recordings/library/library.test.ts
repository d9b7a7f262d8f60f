/*
 * Checks how a library is rebuilt from its folder, what it refuses from outside, and what a
 * deletion may take. The tests make recordings through the fixture, then change records, sound
 * files or the folder behind the storage's back, mostly before `restart` loads them afresh. The
 * results are read through the list, the counts and the files left on disk. A recording made
 * without a given sound has 6400 bytes, so its WAV has 6444.
 */
import { randomUUID } from 'node:crypto'
import { appendFileSync, readFileSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it, vi } from 'vitest'
import { canReviewRecordingDelete } from '@shared/recordingStorage'
import { createFixture, OWNER, SCOPE, sound } from '../testing/fixture'

/**
 * The mocked module is this same object, so a test can switch the system by setting the field.
 */
const system = vi.hoisted(() => ({ isWindows: false }))
vi.mock('@shared/systemName', () => system)

it('takes the length of a recording that was left open from its file', async () => {
  const { record, changeIndex, path, restart } = await createFixture()
  const [grown, lost] = [await record(1, sound(1600)), await record(2)]
  // Adds 3200 bytes and half a sample. The file has 6445 bytes; `readSoundLength` drops the odd
  // one and gives 6445 - 44 - 1 = 6400, or 200 ms, whatever the header says.
  appendFileSync(path(`${grown}.wav`), Buffer.concat([sound(1600, 32_767), Buffer.of(1)]))
  rmSync(path(`${lost}.wav`))
  // The start times fix the order in the list, where the later one comes first.
  changeIndex(grown, { state: 'recording', startedAt: 2 })
  changeIndex(lost, { state: 'finalizing', startedAt: 1 })
  const storage = restart()
  expect(await storage.list(SCOPE)).toMatchObject([
    { state: 'interrupted', bytes: 6400, durationMs: 200, fileBytes: 6444 },
    { state: 'interrupted', missing: true, lastErrorCode: 'recording_file_missing' },
  ])
  // The second peak belongs to the added sound at full loudness, which the peaks made while
  // recording didn't cover.
  expect(await storage.peaks(SCOPE, grown)).toEqual([8, 255])
})

it.each([
  ['whose record is damaged too', '{"schemaVersion":1,'],
  ['that was left open', { state: 'recording' }],
])('counts a recording without usable sound %s, and lets it be deleted', async (_what, damage) => {
  const { record, changeIndex, path, restart, files } = await createFixture()
  const [good, bad] = [await record(1), await record(2)]
  if (typeof damage === 'string') writeFileSync(path(`${bad}.json`), damage)
  else changeIndex(bad, damage)
  // Zeros throughout, so that neither the header nor the samples show a sound.
  writeFileSync(path(`${bad}.wav`), Buffer.alloc(6444))
  // Not named like a recording, so it must be neither listed nor counted.
  writeFileSync(path('notes.json'), '')
  const storage = restart()
  const { rows, invalidIndexCount } = await storage.listWithStatus(SCOPE, true)
  expect([rows.map(({ id }) => id).sort(), invalidIndexCount]).toEqual([[good, bad].sort(), 1])
  const row = rows.find(({ id }) => id === bad)!
  expect(row).toMatchObject({ unreadable: true, totalBytes: expect.any(Number) })
  await expect(storage.openAudio(SCOPE, bad)).rejects.toThrow('Recording unavailable')
  expect(canReviewRecordingDelete(row)).toBe(true)
  // The length goes back just as it was listed, since `mark` compares it with the row's.
  expect(await storage.deleteReviewed(SCOPE, bad, row.bytes)).toMatchObject({ deletedCount: 1 })
  expect([files(good), files(bad)]).toEqual([['.json', '.peaks', '.wav'], []])
  expect(await storage.listWithStatus(SCOPE)).toMatchObject({ rows: [{ id: good }], invalidIndexCount: 0 })
})

it('forgets unusable recordings that are deleted while the list is read again', async () => {
  const { restart, path } = await createFixture()
  const ids = Array.from({ length: 20 }, () => randomUUID())
  // Sound files of zeros without any record: nothing about them can be used, and all 20 are
  // counted.
  for (const id of ids) writeFileSync(path(`${id}.wav`), Buffer.alloc(6444))
  const storage = restart()
  expect(await storage.listWithStatus(SCOPE)).toMatchObject({ invalidIndexCount: 20 })
  // A reading that saw the files before they were deleted must not put their ids back afterwards.
  // Twenty of them give the two many chances to cross.
  await Promise.all([storage.listWithStatus(SCOPE, true), storage.deleteRecordings(SCOPE, ids)])
  expect(await storage.listWithStatus(SCOPE)).toEqual({ rows: [], invalidIndexCount: 0 })
})

it('lets no id or scope from outside into a path', async () => {
  const { storage, record, machine } = await createFixture()
  const id = await record(1)
  // Besides steps out of the folder, these are near misses: a line break or NUL at the end, a
  // capital letter, and a list that reads like the valid id when turned into text.
  for (const bad of ['..', `../${id}`, `${id}/`, `${id}\n`, `${id}\0`, `A${id.slice(1)}`, [id], null]) {
    await expect(storage.openAudio(SCOPE, bad)).rejects.toThrow('Invalid recording id')
    // One bad id refuses the whole call. The valid one beside it must stay, which the list further
    // down confirms.
    await expect(storage.deleteRecordings(SCOPE, [id, bad])).rejects.toThrow('Invalid recording ids')
  }
  for (const bad of [{ userId: '42' }, { userId: 0 }, { userId: 1.5 }, { region: '../cn' }]) {
    await expect(storage.list({ ...SCOPE, ...bad })).rejects.toThrow('Invalid recording scope')
  }
  // A valid scope, but another one: the id is unknown there.
  await expect(storage.openAudio({ ...SCOPE, region: 'cn' }, id)).rejects.toThrow('Recording unavailable')
  expect(await storage.list(SCOPE)).toHaveLength(1)
  // The same scope no longer fits once the machine's environment has changed.
  machine.environment = 'pre-cn'
  await expect(storage.list(SCOPE)).rejects.toThrow('Invalid recording scope')
})

describe.each([false, true])('links (as on Windows: %s)', (isWindows) => {
  it('are never followed', async () => {
    system.isWindows = isWindows
    const { record, path, folder, directory, restart } = await createFixture()
    const ids = [await record(1), await record(2), await record(3), await record(4)] as const
    // Moves the real file out of the library and leaves a link to it under the old name, so
    // following the link would work.
    const plant = (name: string): void => {
      renameSync(path(name), join(folder, name))
      symlinkSync(join(folder, name), path(name))
    }
    for (const name of [`${ids[0]}.json`, `${ids[1]}.wav`, `${ids[2]}.peaks`]) plant(name)
    const secret = join(folder, 'secret')
    writeFileSync(secret, 'secret')
    // `save` writes to this name before it moves the record into place. Through the link, that
    // would overwrite the secret.
    symlinkSync(secret, path(`${ids[2]}.json.tmp`))

    const storage = restart()
    const rows = await storage.list(SCOPE)
    // The first has lost its record and with it the task, but its sound is usable. The second and
    // third keep their task and are unreadable because of a linked WAV or peaks file. The fourth
    // is untouched.
    expect(rows.map(({ taskId, unreadable }) => `${taskId} ${unreadable}`).sort()).toEqual([
      '0 undefined',
      '2 true',
      '3 true',
      '4 undefined',
    ])
    expect(await storage.info(SCOPE)).toMatchObject({ fileCount: 4 })
    // The refusal is either the library's own or ELOOP, which POSIX systems give when a link is
    // opened with O_NOFOLLOW.
    const refused = /Invalid recording file|ELOOP/
    await expect(storage.openAudio(SCOPE, ids[1])).rejects.toThrow(refused)
    await expect(storage.reveal(SCOPE, ids[1])).rejects.toThrow(refused)
    await expect(storage.sessions.begin(SCOPE, 2, OWNER)).rejects.toThrow(refused)
    await expect(storage.peaks(SCOPE, ids[2])).rejects.toThrow(refused)
    await expect(storage.updateTitle(SCOPE, ids[2], 'title', true)).rejects.toThrow(refused)
    expect(await storage.clear(SCOPE)).toMatchObject({ deletedCount: 2, failedCount: 2 })
    expect(readFileSync(secret, 'utf8')).toBe('secret')

    // Now the folder itself is a link; even the storage that has already loaded it must refuse.
    renameSync(directory, join(folder, 'elsewhere'))
    symlinkSync(join(folder, 'elsewhere'), directory)
    await expect(storage.list(SCOPE)).rejects.toThrow('Invalid recording directory')
  })
})

it('goes on in a new folder when somebody has deleted the old one', async () => {
  const { storage, record, root } = await createFixture()
  const lost = await record(1)
  rmSync(root, { recursive: true })
  expect(await storage.info(SCOPE)).toMatchObject({ usedBytes: 0, autoSaveEnabled: false })
  // The row is still in memory, so the user learns what is lost. Deleting it works because
  // `removeFiles` passes over files that are missing.
  expect(await storage.list(SCOPE)).toMatchObject([{ id: lost, missing: true }])
  expect(await storage.deleteRecordings(SCOPE, [lost])).toMatchObject({ deletedCount: 1 })
  // The setting went with the folder, so saving must be turned on again before anything is
  // recorded.
  await storage.setAutoSave(SCOPE, true)
  const kept = await record(2)
  expect(await storage.list(SCOPE)).toMatchObject([{ id: kept, state: 'ready' }])
})

it('deletes after a review only what has ended and is as long as it was seen', async () => {
  const { storage, record, files } = await createFixture()
  const id = await record(1)
  // The length is right, but the task hasn't ended, so it could still be resumed.
  expect(await storage.deleteReviewed(SCOPE, id, 6400)).toMatchObject({ skippedCount: 1 })
  await storage.markTaskEnded(SCOPE, 1)
  expect(await storage.deleteReviewed(SCOPE, id, 3200)).toMatchObject({ skippedCount: 1 })
  expect(await storage.deleteReviewed(SCOPE, id, 6400)).toMatchObject({ deletedCount: 1 })
  // The end of the task may have started an archiving. `stopArchiving` aborts it and waits for it
  // before the files go, so no archive turns up later.
  expect(files(id)).toEqual([])
})
