/** What a library holds. A listing is also the occasion to take up archiving that is still owed. */
import type {
  RecordingIndexEntry,
  RecordingLibraryInfo,
  RecordingListRow,
  RecordingListStatus,
} from '@shared/desktop/recordings'
import { releaseArchivedWav } from '../archive/commit'
import type { Archiver } from '../archive/archiver'
import { eachWithWorkers } from '../chains'
import { safeStat } from '../disk/files'
import { createIndexRecord } from '../disk/indexRecord'
import { FILE_ENDINGS } from '../disk/layout'
import { isMissing, logFailure } from '../errors'
import type { Library } from './library'
import { retryInvalidRecordings } from './loading'
import { size } from './size'

const MEASURERS = 32

/** Waits only for repairs without which a recording would be listed as missing. */
async function resumeArchiving(library: Library, archiver: Archiver, names: ReadonlySet<string>) {
  // A failed repair ends as a fulfilled promise here, so it can't make the whole listing fail.
  const awaited: Promise<void>[] = []
  for (const { id, audioFile, deleting } of library.rows.values()) {
    if (deleting) continue
    const repair = archiver.reconcileArchive(library, id)
    if (repair) {
      const followed = repair.then(
        () => void archiver.scheduleArchive(library, id),
        () => undefined, // it has set the library's error flag
      )
      // names was read before the repair began. A row that names x.m4a while names has only x.wav
      // would be measured as missing, so this one is waited for; the others go on in the
      // background.
      if (!names.has(audioFile)) awaited.push(followed)
    } else {
      void archiver.scheduleArchive(library, id)
      // delete is true only for an id that was in the set, so one mark leads to one release.
      if (library.retryCleanup.delete(id)) releaseArchivedWav(library, id)
    }
  }
  await Promise.all(awaited)
}

async function measure(
  library: Library,
  row: RecordingIndexEntry,
  names: ReadonlySet<string>,
): Promise<RecordingListRow> {
  // A copy, so that the figures don't end up in the library's own row.
  const listed: RecordingListRow = { ...row, deleteFailure: library.deleteFailures.get(row.id) }
  try {
    // size passes over missing files in silence. The sound is therefore left out here and measured
    // by itself below, where its absence raises an error.
    const otherBytes = await size(library, row.id, { names, except: row.audioFile })
    listed.totalBytes = otherBytes
    listed.fileBytes = (await safeStat(library.audioPath(row))).size
    listed.totalBytes += listed.fileBytes
  } catch (error) {
    // It may have been archived this very moment.
    const now = library.current(row.id)
    // The row now names another file, so the measuring starts again with that one. It ends once
    // the name holds still.
    if (now && now.audioFile !== row.audioFile) return measure(library, now, names)
    if (isMissing(error)) listed.missing = true
    else {
      listed.unreadable = true
      // Without the sound, the sum would cover only the small files beside it. A missing sound
      // keeps that sum: with 300 and 500 bytes beside it, totalBytes is 800.
      delete listed.totalBytes
    }
  }
  return listed
}

/** Can't be played, but deleted: it has ended, and has no sound that could grow. */
async function describeInvalid(
  library: Library,
  id: string,
  names: ReadonlySet<string>,
): Promise<RecordingListRow> {
  // The first ending found in names dates the recording. If that file can't be measured, the
  // current time stands in.
  const ending = FILE_ENDINGS.find((one) => names.has(id + one)) ?? '.json'
  const changedAt = await safeStat(library.path(id, ending)).then(
    ({ mtimeMs }) => Math.round(mtimeMs),
    Date.now,
  )
  const bytes = await size(library, id, { names, tolerant: true })
  return {
    ...createIndexRecord(0, {}, id),
    startedAt: changedAt,
    taskEndedAt: changedAt,
    state: 'interrupted',
    empty: false,
    unreadable: true,
    totalBytes: bytes,
    fileBytes: bytes,
    deleteFailure: library.deleteFailures.get(id),
  }
}

export async function listWithStatus(
  library: Library,
  archiver: Archiver,
  retryInvalid: boolean,
): Promise<RecordingListStatus> {
  const names = await library.names()
  await resumeArchiving(library, archiver, names)
  if (retryInvalid) await retryInvalidRecordings(library, names)
  // Taken after the retry, so that recordings it has just made usable are included. An empty one
  // is shown only while it is active.
  const shown = [...library.rows.values()].filter(
    (row) => !row.deleting && (!row.empty || library.active(row.id)),
  )
  const rows: RecordingListRow[] = []
  // Rows arrive in the order in which their measuring ends; the sort below makes the order stable.
  await eachWithWorkers(MEASURERS, shown, async (row) => void rows.push(await measure(library, row, names)))
  for (const id of library.invalidIds) rows.push(await describeInvalid(library, id, names))
  // What was deleted during the measuring is dropped. The newest come first, and equal times go by
  // task: starts 100, 300, 100 of tasks 7, 2, 3 give tasks 2, 3, 7.
  return {
    rows: rows
      .filter(({ id }) => library.current(id) ?? library.invalidIds.has(id))
      .sort((one, other) => other.startedAt - one.startedAt || one.taskId - other.taskId),
    invalidIndexCount: library.invalidIds.size,
  }
}

export async function info(library: Library): Promise<RecordingLibraryInfo> {
  const names = await library.names()
  const counts = { usedBytes: 0, completedBytes: 0, fileCount: 0, activeCount: 0 }
  await eachWithWorkers(MEASURERS, [...library.rows.values()], async ({ id, empty, deleting }) => {
    // One planted link must not hide the figures, and with them the switch, of the whole library.
    const bytes = await size(library, id, { names, tolerant: true })
    const isActive = library.active(id)
    // Added only after the wait. Written as += await, each worker would read the old total first,
    // and parallel ones would overwrite each other's sums.
    counts.usedBytes += bytes
    if (isActive) counts.activeCount++
    else counts.completedBytes += bytes
    // An active recording counts even while empty, a resting one only if it has sound and isn't
    // being deleted. The bytes of both kinds are in usedBytes all the same.
    if (isActive || !(empty || deleting)) counts.fileCount++
  })
  // One after the other, so += await loses nothing here.
  for (const id of library.invalidIds) counts.usedBytes += await size(library, id, { names, tolerant: true })
  let preferencesReset: true | undefined
  // The mark is read and removed in one change, so that a stored change tells of a reset just
  // once.
  const { autoSaveEnabled } = await library.changePreferences((stored) => {
    preferencesReset = stored.wasReset
    delete stored.wasReset
  }, logFailure('The reset preferences will be told again'))
  return {
    ...counts,
    invalidIndexCount: library.invalidIds.size,
    autoSaveEnabled,
    lastError: library.hasError,
    ...(preferencesReset && { preferencesReset }),
  }
}
