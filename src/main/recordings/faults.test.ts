/*
 * Runs the recording storage on a disk that refuses calls, loses files or holds damaged ones, and
 * checks what can still be listed, played, resumed and deleted. Storage calls to
 * `node:fs/promises` pass a wrapper whose rule `setFaults` exchanges in the middle of a test; the
 * tests do their own damage through plain `node:fs`, which isn't wrapped. `meet` gives an open
 * session with a faked checkpoint clock, and `restart` a storage that must find its state on the
 * disk again. In the numbers, 1600 samples are 3200 bytes or 100 ms, and a WAV has 44 bytes more.
 */
import { mkdirSync, readFileSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { buffer } from 'node:stream/consumers'
import { afterEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { CHECKPOINT_INTERVAL_MS } from './sessions/sessions'
import { flushedBytes, setFaults } from './testing/faults'
import { createFixture, OWNER, SCOPE, sound } from './testing/fixture'

// Vitest lifts this above the imports, so the factory has to import the wrapper itself.
vi.mock('node:fs/promises', async (original) =>
  (await import('./testing/faults')).withFaults(await original()),
)
/**
 * Sleeping takes no time here and is only added up, so a test can tell how long a user would have
 * waited. The counter is hoisted because the lifted mock below refers to it.
 */
const slept = vi.hoisted(() => ({ ms: 0 }))
vi.mock('@shared/util/time', () => ({ sleep: async (ms: number) => void (slept.ms += ms) }))
const system = vi.hoisted(() => ({ isWindows: false }))
vi.mock('@shared/systemName', () => system)
afterEach(() => {
  vi.useRealTimers()
  system.isWindows = false
})

type Storage = Awaited<ReturnType<typeof createFixture>>['storage']

/**
 * Skips the header of a WAV; an archive is read from its first byte, and the tests expect the bare
 * samples there too. The audio is closed even when reading fails, since a deletion waits for
 * readers.
 */
async function soundOf(storage: Storage, id: string): Promise<Buffer> {
  const { frozen, close } = await storage.openAudio(SCOPE, id)
  return buffer(frozen.stream(frozen.mimeType === 'audio/wav' ? 44 : 0)).finally(close)
}

/** A meeting that is being recorded. */
async function meet() {
  // Only the interval functions are faked, and before the session begins, so that its checkpoints
  // follow the test's clock while file work goes on in real time.
  const fixture = await createFixture()
  const { storage, path } = fixture
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const handle = await storage.sessions.begin(SCOPE, 7, OWNER, { title: 'Meeting' })
  // Ends the session even when the test stops halfway.
  onTestFinished(() => storage.sessions.finishOwner())
  const { id } = (await storage.list(SCOPE))[0]!
  const speak = (value: number) => storage.sessions.append(handle, sound(1600, value), OWNER)
  // Brings one checkpoint about and waits until it has reached the disk. After one chunk, 44 +
  // 3200 = 3244 bytes must be flushed, after two 6444.
  async function checkpoint(): Promise<void> {
    const { bytes } = (await storage.list(SCOPE))[0]!
    vi.advanceTimersByTime(CHECKPOINT_INTERVAL_MS)
    await vi.waitFor(() => expect(flushedBytes.get(path(`${id}.wav`))).toBe(44 + bytes))
  }
  return { ...fixture, handle, id, speak, checkpoint, finish: () => storage.sessions.finish(handle, OWNER) }
}

it.each([
  ['a moment', 5],
  ['the whole meeting', Infinity],
])('records on while a virus scanner holds its record for %s', async (_what, refusals) => {
  const { storage, restart, speak, checkpoint, finish, id } = await meet()
  // Each refused move of a record takes one away. Infinity less one is still Infinity, so the
  // second case never gets a record moved.
  let left = refusals
  setFaults((call, path) => (call === 'rename' && path.endsWith('.json') && left-- > 0 ? 'EPERM' : undefined))
  for (const value of [1, 2, 3]) {
    await speak(value)
    await checkpoint()
  }
  await finish()
  expect(await storage.list(SCOPE)).toMatchObject([{ state: 'ready', bytes: 9600 }])
  setFaults(() => undefined)
  // The new storage has only the disk to go by: title and length must come back even when the
  // record could not be replaced during the whole meeting.
  const later = restart()
  expect(await later.list(SCOPE)).toMatchObject([{ title: 'Meeting', bytes: 9600 }])
  expect(await soundOf(later, id)).toEqual(Buffer.concat([1, 2, 3].map((value) => sound(1600, value))))
  expect(await later.peaks(SCOPE, id)).toHaveLength(3)
})

it('keeps no page waiting while no file can be moved', async () => {
  const { storage } = await createFixture()
  // Only the first save of a record uses the patient `moveFile`. Once its id is in `unsavedIds`,
  // `save` takes a plain `rename`, so the waits of one session don't add up.
  setFaults((call) => (call === 'rename' ? 'EPERM' : undefined))
  for (const resuming of [false, true]) {
    slept.ms = 0
    const handle = await storage.sessions.begin(SCOPE, 7, OWNER, { resuming })
    await storage.sessions.append(handle, sound(1600), OWNER)
    await storage.sessions.finish(handle, OWNER)
    // After five seconds it takes the recording for a failure.
    expect(slept.ms).toBeLessThan(4500)
    // These come after the measurement; they need only succeed while records still wait to be
    // written.
    await Promise.all([storage.list(SCOPE), storage.list(SCOPE), storage.list(SCOPE)])
  }
})

it.each([
  ['deleted', (folder: string) => rmSync(folder, { recursive: true })],
  ['moved away', (folder: string) => renameSync(folder, `${folder} of last year`)],
])('stops a recording of which the folder was %s, and goes on in a new one', async (_how, take) => {
  const { storage, speak, directory, id } = await meet()
  await speak(1)
  take(directory)
  // On POSIX systems an open file takes writes even after its folder is gone, so chunks may still
  // be accepted until the checkpoint has failed. That is why the next line asks again and again.
  vi.advanceTimersByTime(CHECKPOINT_INTERVAL_MS)
  await expect.poll(() => speak(2).then(() => 'taken', String)).toContain('ENOENT')
  const again = await storage.sessions.begin(SCOPE, 7, OWNER, { resuming: true })
  await storage.sessions.append(again, sound(1600, 3), OWNER)
  await storage.sessions.finish(again, OWNER)
  // The id is the old one, but the sound begins anew: chunks 1 and 2 went with the folder.
  expect(await soundOf(storage, id)).toEqual(sound(1600, 3))
})

it('records a resumed task anew when the sound of its first stretch is damaged', async () => {
  const { storage, record, path } = await createFixture()
  const id = await record(7)
  // As long as before, 44 + 6400 bytes, but all zeros: the header isn't one of a WAV and
  // `hasSound` finds nothing, so `readSoundLength` throws.
  writeFileSync(path(`${id}.wav`), Buffer.alloc(6444))
  const begin = () => storage.sessions.begin(SCOPE, 7, OWNER, { resuming: true })
  await expect(begin()).rejects.toThrow('Invalid WAV format')
  // The first try fails and leaves the recording counted as unusable; the second begins another.
  // That one ends without sound and gets no row, as `toMatchObject` wants exactly one.
  await storage.sessions.finish(await begin(), OWNER)
  expect(await storage.listWithStatus(SCOPE)).toMatchObject({
    rows: [{ id, unreadable: true }],
    invalidIndexCount: 1,
  })
})

it('goes on in a recording of which only the header is damaged', async () => {
  const { storage, record, path, files } = await createFixture()
  const id = await record(7, sound(1600, 1))
  // Overwrites the 44 bytes of the header and leaves the samples. `readSoundLength` then takes the
  // length from the file, 3244 - 44 = 3200, and accepts it because the sound isn't all zeros.
  const damage = () => {
    const wav = readFileSync(path(`${id}.wav`))
    writeFileSync(path(`${id}.wav`), wav.fill('x', 0, 44))
  }
  damage()
  expect(await soundOf(storage, id)).toEqual(sound(1600, 1))
  expect(await record(7, sound(1600, 2), { resuming: true })).toBe(id)
  // Damaged once more, since resuming may have written a new header; now the archiving has to cope
  // with it.
  damage()
  await storage.markTaskEnded(SCOPE, 7)
  await expect.poll(() => files(id)).toEqual(['.json', '.m4a', '.peaks'])
  expect(await soundOf(storage, id)).toEqual(Buffer.concat([sound(1600, 1), sound(1600, 2)]))
})

it('plays the archive of a recording that could not be closed', async () => {
  const { storage, handle, speak, finish, id, files, restart } = await meet()
  await speak(1)
  // The page doesn't wait for a slow end.
  await storage.markTaskEnded(SCOPE, 7)
  // The samples are written, but can't be flushed when the session closes.
  setFaults((call, path) => (call === 'sync' && path.endsWith('.wav') ? 'EIO' : undefined))
  await expect(finish()).rejects.toThrow('EIO')
  // The failed end doesn't stop the archiving: the WAV is replaced, though there are no peaks.
  await expect.poll(() => files(id)).toEqual(['.json', '.m4a'])
  for (const later of [storage, restart()]) {
    const [row] = await later.list(SCOPE)
    expect([row!.state, row!.missing]).toEqual(['interrupted', undefined])
    expect(await soundOf(later, id)).toEqual(sound(1600, 1))
  }
  // A failed end still gives up the handle. A late chunk is refused, as the WAV it belonged to is
  // gone.
  await expect(storage.sessions.append(handle, sound(1), OWNER)).rejects.toThrow('handle')
})

it('takes no file for damaged that another program holds', async () => {
  const { storage, record, restart } = await createFixture()
  await record(1, sound(1600), { title: 'Meeting' })
  system.isWindows = true
  let refusals = 0
  // A record's name ends in a hex digit before `.json`; the preferences need a pattern of their
  // own. The count comes last in the condition, so other files don't use it up.
  setFaults((call, path) =>
    call === 'open' && /[\da-f]\.json$|preferences\.json$/.test(path) && refusals-- > 0 ? 'EBUSY' : undefined,
  )
  // One refusal must be overcome without the title being lost.
  refusals = 1
  expect(await restart().list(SCOPE)).toMatchObject([{ taskId: 1, title: 'Meeting' }])

  // Now the files stay held. Beginning fails rather than replacing the preferences, while the end
  // of a task is accepted all the same.
  refusals = Infinity
  await expect(storage.sessions.begin(SCOPE, 7, OWNER)).rejects.toThrow('EBUSY')
  await storage.markTaskEnded(SCOPE, 1)
  refusals = 0
  await storage.sessions.finish(await storage.sessions.begin(SCOPE, 7, OWNER), OWNER)
  // Preferences taken for damaged would have been replaced, with saving turned off.
  expect(await storage.info(SCOPE)).toMatchObject({ autoSaveEnabled: true })
})

it('loses no more to a power cut than what came after the last checkpoint', async () => {
  const { speak, checkpoint, restart, path, id } = await meet()
  await speak(1)
  await checkpoint()
  await speak(2)
  const wav = path(`${id}.wav`)
  // Cuts the file from 6444 to the 3244 bytes known to be flushed. The clock is faked, so no
  // checkpoint has come by itself after chunk 2.
  truncateSync(wav, flushedBytes.get(wav))
  expect(await soundOf(restart(), id)).toEqual(sound(1600, 1))
})

it('takes a chunk again that the disk has taken only in part', async () => {
  const { storage, speak, finish, id } = await meet()
  await speak(1)
  setFaults((call) => (call === 'write' ? 'ENOSPC' : undefined))
  await expect(speak(2)).rejects.toThrow('ENOSPC')
  // There is no room for the peaks either.
  setFaults((call) => (call === 'writeFile' ? 'ENOSPC' : undefined))
  await finish()
  setFaults(() => undefined)
  // The page sends the refused chunk again. The sound must then be chunk 1 and chunk 2 once each,
  // without a remainder of the failed write, and with a peak for each.
  const again = await storage.sessions.begin(SCOPE, 7, OWNER, { resuming: true })
  await storage.sessions.append(again, sound(1600, 2), OWNER)
  await storage.sessions.finish(again, OWNER)
  expect(await soundOf(storage, id)).toEqual(Buffer.concat([sound(1600, 1), sound(1600, 2)]))
  expect(await storage.peaks(SCOPE, id)).toHaveLength(2)
})

// Each case gives what happens while writes to the WAV are refused, and the mark expected
// afterwards: true where sound was lost, undefined where none was. In the last case the refused
// chunk is sent again once the disk works.
it.each<[string, (meeting: Awaited<ReturnType<typeof meet>>) => unknown, true | undefined]>([
  ['sound', ({ speak }) => expect(speak(2)).rejects.toThrow('EIO'), true],
  ['no sound, but its header', () => undefined, undefined],
  [
    'sound for a while',
    async ({ storage, speak, finish }) => {
      await expect(speak(2)).rejects.toThrow('EIO')
      await expect(finish()).rejects.toThrow('EIO')
      setFaults(() => undefined)
      const again = await storage.sessions.begin(SCOPE, 7, OWNER, { resuming: true })
      await storage.sessions.append(again, sound(1600, 2), OWNER)
    },
    undefined,
  ],
])('knows at the next start whether its end is missing: refused was %s', async (_what, go, incomplete) => {
  const meeting = await meet()
  await meeting.speak(1)
  // Only the WAV is refused, so the record can still be written and carry the mark to the next
  // start.
  setFaults((call, path) => (call === 'write' && path.endsWith('.wav') ? 'EIO' : undefined))
  await go(meeting)
  // Ends whatever session the case has left open, with the fault still on in the first two.
  await meeting.storage.sessions.finishOwner()
  setFaults(() => undefined)
  const later = meeting.restart()
  await later.markTaskEnded(SCOPE, 7)
  expect((await later.list(SCOPE)).map((row) => row.incomplete)).toEqual([incomplete])
})

it('lists, plays and deletes on a full disk', async () => {
  const { speak, restart, id, files } = await meet()
  await speak(1)
  setFaults((call) => (call === 'write' || call === 'writeFile' ? 'ENOSPC' : undefined))
  // The old session was never ended, as after a crash, and nothing found now can be written down.
  const storage = restart()
  expect(await storage.listWithStatus(SCOPE)).toMatchObject({
    rows: [{ title: 'Meeting', bytes: 3200 }],
    invalidIndexCount: 0,
  })
  expect(await soundOf(storage, id)).toEqual(sound(1600, 1))
  // A loudness of 1 is too faint for the scale of peaks, on which 32,767 gives 255.
  expect(await storage.peaks(SCOPE, id)).toEqual([0])
  // `keep` catches the failed write of the mark, and the note in the preferences is only logged,
  // so the files are still removed.
  expect(await storage.deleteRecordings(SCOPE, [id])).toMatchObject({ deletedCount: 1, failedCount: 0 })
  expect(files(id)).toEqual([])
})

it('keeps a recording in the list that could not be deleted, and says why', async () => {
  const { storage, record, restart, files, helper } = await createFixture()
  const id = await record(1, sound(3200), { title: 'Meeting' })
  // Without an archive the WAV stays, which keeps `fileBytes` at 44 + 6400 = 6444.
  helper.transcode.mockRejectedValueOnce(new Error('No time yet'))
  await storage.markTaskEnded(SCOPE, 1)
  for (const [code, deleteFailure] of [
    ['EBUSY', 'held'],
    ['EIO', 'failed'],
  ]) {
    setFaults((call) => (call === 'unlink' ? code : undefined))
    expect(await storage.deleteRecordings(SCOPE, [id])).toMatchObject({ deletedCount: 0, failedCount: 1 })
    expect(await storage.list(SCOPE)).toMatchObject([{ id, deleteFailure, fileBytes: 6444 }])
    // `finishDeletion` takes the mark off the row in memory; otherwise `current` would hide the
    // recording, and it could be neither played nor exported.
    expect(await soundOf(storage, id)).toEqual(sound(3200))
    await (await storage.openExport(SCOPE, id, new AbortController().signal)).close()
  }
  // The next start tries once more.
  expect(await restart().listWithStatus(SCOPE)).toMatchObject({
    rows: [{ id, title: 'Meeting', deleteFailure: 'failed' }],
    invalidIndexCount: 0,
  })
  setFaults(() => undefined)
  // The mark is still in the record on disk, so loading finishes the deletion without being asked
  // again.
  expect(await restart().list(SCOPE)).toEqual([])
  expect(files(id)).toEqual([])
})

describe.each([
  ['is cut', '{"autoSaveEnabled":tr'],
  ['is empty', ''],
  ['is a folder', null],
  ['has a bad field', '{"autoSaveEnabled":true,"taskDecisions":null,"deletedTasks":[3]}'],
])('preferences of which the file %s', (_what, text) => {
  it('are replaced, which is told once', async () => {
    const { storage, record, path, restart } = await createFixture()
    await record(1)
    rmSync(path('preferences.json'))
    // A folder can't be read as text, so this case has no damaged copy to compare at the end.
    if (text === null) mkdirSync(path('preferences.json'))
    else writeFileSync(path('preferences.json'), text)
    expect(await storage.list(SCOPE)).toHaveLength(1)
    // Replaced preferences have saving turned off, so not even a resumed task is recorded.
    expect(await storage.sessions.begin(SCOPE, 4, OWNER, { resuming: true })).toBeNull()
    // Perhaps nobody looks into the settings before the next start.
    expect(await restart().info(SCOPE)).toMatchObject({ autoSaveEnabled: false, preferencesReset: true })
    // The other storage has already told it, and the notice is cleared for both.
    expect(await storage.info(SCOPE)).not.toHaveProperty('preferencesReset')
    await storage.setAutoSave(SCOPE, true)
    await record(2)
    expect(await restart().info(SCOPE)).toMatchObject({ autoSaveEnabled: true, fileCount: 2 })
    if (text !== null) expect(readFileSync(path('preferences.damaged.json'), 'utf8')).toBe(text)
  })
})

it.each<[string, (place: { root: string; path(name: string): string }) => void]>([
  ['the folder of all recordings', ({ root }) => rmSync(root, { recursive: true })],
  ['the preferences', ({ path }) => rmSync(path('preferences.json'))],
])('records nobody who has deleted %s', async (_what, remove) => {
  const fixture = await createFixture()
  const { storage, record, restart } = fixture
  await record(1)
  // Both storages exist before anything is removed. The setting is turned on through the first
  // each time, so the second has to learn it and its loss from the disk.
  for (const later of [storage, restart()]) {
    await storage.setAutoSave(SCOPE, true)
    remove(fixture)
    expect(await later.sessions.begin(SCOPE, 2, OWNER)).toBeNull()
    const info = await later.info(SCOPE)
    // A missing file counts as a wish and not as damage: saving is off and no reset is reported.
    expect([info.autoSaveEnabled, info.preferencesReset]).toEqual([false, undefined])
  }
})

describe.each(['WAV', 'M4A'])('a recording kept as %s', (kind) => {
  // A record that can't be parsed, is gone or names another id gives nothing, so task and title
  // are empty. With one bad field, the good ones are kept.
  it.each([
    ['is cut', '{"schemaVersion":1,', { taskId: 0, title: '' }],
    ['is gone', null, { taskId: 0, title: '' }],
    ['has a bad field', { audioFile: '../../secret.wav' }, { taskId: 1, title: 'Meeting', startedAt: 5 }],
    ['is of another recording', { id: 'another' }, { taskId: 0, title: '' }],
  ])('is found by its sound when its record %s', async (_what, damage, expected) => {
    const { storage, record, restart, path, changeIndex, files } = await createFixture()
    const id = await record(1, sound(4800), { title: 'Meeting' })
    if (kind === 'M4A') {
      await storage.markTaskEnded(SCOPE, 1)
      // Waits for the archiving to end, so that the record is damaged only afterwards.
      await vi.waitFor(() => expect(files(id)).toEqual(['.json', '.m4a', '.peaks']))
    }
    changeIndex(id, { startedAt: 5 })
    if (damage === null) rmSync(path(`${id}.json`))
    else if (typeof damage === 'string') writeFileSync(path(`${id}.json`), damage)
    else changeIndex(id, damage)

    // The second start shows that what the first one made of the damage lasts.
    for (const later of [restart(), restart()]) {
      const { rows, invalidIndexCount } = await later.listWithStatus(SCOPE)
      expect([rows, invalidIndexCount]).toMatchObject([[{ id, durationMs: 300, ...expected }], 0])
      expect(await soundOf(later, id)).toEqual(sound(4800))
    }
  })
})
