/*
 * Tests how finished recordings turn from WAV into M4A, and what remains when that fails, is
 * interrupted or meets an export. Each test gets its own storage from the fixture, with real files
 * and a transcoder whose behaviour can be replaced. Archiving runs in the background once a task
 * has ended, so tests poll the index record or the files instead of awaiting it.
 */
import { readdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { asM4a } from '../disk/indexRecord'
import { createFixture, SCOPE, sound } from '../testing/fixture'
import type { RecordingHelper } from './helper'

/**
 * What is left of a recording after archiving; the WAV is gone.
 */
const ARCHIVED = ['.json', '.m4a', '.peaks']
const { signal } = new AbortController()

/**
 * Ends only when it is aborted, and so keeps its place in the queue for as long as a test needs.
 */
const workUntilAborted: RecordingHelper['transcode'] = (_samples, _path, signal) =>
  new Promise((_resolve, reject) => signal.addEventListener('abort', () => reject(signal.reason)))

it('archives when the task has ended, and keeps the WAV for as long as it is read', async () => {
  const { storage, record, files, path, index } = await createFixture()
  const id = await record(1)
  writeFileSync(path(`${id}.partial.m4a`), 'left by a crash')
  // Opened before the task ends, so this reader holds the WAV while the archive is made.
  const playing = await storage.openAudio(SCOPE, id)
  await storage.markTaskEnded(SCOPE, 1)
  await expect.poll(() => index(id)).toMatchObject({ ...asM4a(id), transcode: 'done' })
  await storage.updateTitle(SCOPE, id, 'Still answered', true)
  // The record already names the M4A, but the WAV may go only after the reader has closed it.
  expect(files(id)).toContain('.wav')
  await playing.close()
  await expect.poll(() => files(id)).toEqual(ARCHIVED)
  expect(readFileSync(path(`${id}.m4a`))).toEqual(sound(3200))
})

it('gives up after four attempts, except for an export', async () => {
  const { storage, record, helper, index, files, folder } = await createFixture()
  helper.transcode.mockRejectedValue(new Error('broken'))
  const id = await record(1)
  await storage.markTaskEnded(SCOPE, 1)
  await expect.poll(() => storage.list(SCOPE)).toMatchObject([{ transcode: 'failed', transcodeAttempts: 4 }])
  await expect.poll(() => index(id)).toMatchObject({ transcodeAttempts: 4 })
  expect(await storage.info(SCOPE)).toMatchObject({ lastError: true })
  // Past the limit, neither the list nor a new title starts another attempt, so the count stays at
  // four.
  await storage.list(SCOPE)
  await storage.updateTitle(SCOPE, id, '', false)
  expect(helper.transcode).toHaveBeenCalledTimes(4)
  // An export is urgent and tries once more despite the limit. That failure is counted too, yet
  // the export opens, with the WAV as its source.
  const opened = await storage.openExport(SCOPE, id, signal)
  expect(index(id)).toMatchObject({ transcodeAttempts: 5 })
  await expect(storage.writeExport(opened, join(folder, 'a.m4a'), signal)).rejects.toThrow('broken')
  await opened.close()
  expect(files(id)).toEqual(['.json', '.peaks', '.wav'])
})

it('exports to another disk when the one of the library is full', async () => {
  const { storage, record, helper, root, folder } = await createFixture()
  const encode = helper.transcode.getMockImplementation()!
  // Only paths inside the library fail, so the archive can't be written while the export next to
  // it can.
  helper.transcode.mockImplementation(async (samples, path, signal) => {
    if (path.startsWith(root)) throw new Error('No space')
    await encode(samples, path, signal)
  })
  const id = await record(1)
  await storage.markTaskEnded(SCOPE, 1)
  const opened = await storage.openExport(SCOPE, id, signal)
  await storage.writeExport(opened, join(folder, 'a.m4a'), signal)
  await opened.close()
  expect(readFileSync(join(folder, 'a.m4a'))).toEqual(sound(3200))
})

it('keeps the WAV when the transcoder reports success for a file that is not whole', async () => {
  const { storage, record, helper, index, files } = await createFixture()
  // Writes 5 samples where 3200 were recorded and reports no error, so only a check of the file
  // itself can notice it.
  helper.transcode.mockImplementationOnce(async (_samples, path) => writeFileSync(path, sound(5)))
  const id = await record(1)
  await storage.markTaskEnded(SCOPE, 1)
  await expect.poll(() => index(id)).toMatchObject({ transcode: 'failed' })
  expect(files(id)).toEqual(['.json', '.peaks', '.wav'])
})

it('lets an export pass the background, and a deletion stop it', async () => {
  const { storage, record, helper, files } = await createFixture()
  helper.transcode.mockImplementationOnce(workUntilAborted)
  const [slow, wanted] = [await record(1), await record(2)]
  await storage.markTaskEnded(SCOPE, 1)
  // The first job must be running before the second is queued, or there would be nothing for the
  // export to pass.
  await expect.poll(() => helper.transcode).toHaveBeenCalledOnce()
  await storage.markTaskEnded(SCOPE, 2)
  const opened = await storage.openExport(SCOPE, wanted, signal)
  await opened.close()
  // The export got an archived file although the first transcoding still hasn't ended.
  expect(opened.row.mimeType).toBe('audio/mp4')
  // The deletion has to abort the transcoding, which would never end by itself.
  expect(await storage.deleteRecordings(SCOPE, [slow])).toMatchObject({ deletedCount: 1 })
  expect(files(slow)).toEqual([])
  // An aborted job is no failure and must not show up as the last error.
  expect(await storage.info(SCOPE)).toMatchObject({ lastError: false })
})

// "says" is the format that the record names, 3200 samples make a whole M4A and 5 a broken one.
// Whichever file is whole must survive, even when the record names the other. In the last row
// neither is.
it.each([
  { says: 'WAV', isWavCut: false, m4aSamples: 5 },
  { says: 'WAV', isWavCut: true, m4aSamples: 3200 },
  { says: 'M4A', isWavCut: false, m4aSamples: 3200 },
  { says: 'M4A', isWavCut: false, m4aSamples: 5 },
  { says: 'M4A', isWavCut: true, m4aSamples: 5 },
])('after a crash keeps the sound that is whole: %o', async ({ says, isWavCut, m4aSamples }) => {
  const { record, changeIndex, path, restart, files } = await createFixture()
  const id = await record(1)
  // The end of the task is set by hand, because a recording without it is not archived.
  changeIndex(id, { taskEndedAt: 1, ...(says === 'M4A' && asM4a(id)) })
  writeFileSync(path(`${id}.m4a`), sound(m4aSamples))
  if (isWavCut) truncateSync(path(`${id}.wav`), 1000)
  const storage = restart()
  await storage.list(SCOPE)
  // With no whole file to rely on, nothing is deleted: both files stay, and opening the recording
  // is refused.
  if (isWavCut && m4aSamples === 5) {
    await expect(storage.openAudio(SCOPE, id)).rejects.toThrow('Recording unavailable')
    expect(files(id)).toEqual([...ARCHIVED, '.wav'])
  } else {
    await expect.poll(() => files(id)).toEqual(ARCHIVED)
    expect(readFileSync(path(`${id}.m4a`))).toEqual(sound(3200))
  }
})

it('exports beside the library, never into it, and leaves nothing of a failure', async () => {
  const { storage, record, folder, directory, helper } = await createFixture()
  const opened = await storage.openExport(SCOPE, await record(1), signal)
  // The path through the link looks as if it lay outside the library but leads into it, so
  // comparing the text of paths would not be enough.
  symlinkSync(directory, join(folder, 'link'))
  await expect(storage.writeExport(opened, join(folder, 'link', 'a.m4a'), signal)).rejects.toThrow('outside')
  helper.transcode.mockRejectedValueOnce(new Error('broken'))
  await expect(storage.writeExport(opened, join(folder, 'b.m4a'), signal)).rejects.toThrow('broken')
  await storage.writeExport(opened, join(folder, 'c.m4a'), signal)
  await opened.close()
  // Neither b.m4a nor an unfinished file may remain from the failed export.
  expect(readdirSync(folder).sort()).toEqual(['c.m4a', 'link', 'recordings'])
  expect(readFileSync(join(folder, 'c.m4a'))).toEqual(sound(3200))
})
