/** A deletion is first written into the record, so that the next load finishes one that a crash cut short. */
import { unlink } from 'node:fs/promises'
import type { RecordingDeleteResult, RecordingIndexEntry } from '@shared/desktop/recordings'
import { canReviewRecordingDelete } from '@shared/recordingStorage'
import { safeStat } from '../disk/files'
import { FILE_ENDINGS } from '../disk/layout'
import { nullWhenMissing } from '../errors'
import type { Library } from './library'
import { size } from './size'

export type DeleteProgress = (result: RecordingDeleteResult) => void

interface DeleteOptions {
  onProgress?: DeleteProgress
  /** The length that the user has seen; a recording that has changed since then stays. */
  reviewedBytes?: number
}

export async function removeFiles(library: Library, { id, taskId }: RecordingIndexEntry): Promise<void> {
  await library.readers.waitForReaders(id)
  await library.changePreferences((stored) => {
    if (stored.deletedTasks?.includes(taskId)) return
    stored.deletedTasks = [...(stored.deletedTasks ?? []), taskId]
    delete stored.taskDecisions?.[taskId]
  })
  for (const ending of FILE_ENDINGS) {
    const path = library.path(id, ending)
    await safeStat(path)
      .then(() => unlink(path))
      .catch(nullWhenMissing)
  }
  library.rows.delete(id)
}

type Marked = { row: RecordingIndexEntry; bytes: number } | 'skipped' | 'unknown'

async function mark(library: Library, id: string, reviewedBytes: number | undefined): Promise<Marked> {
  const row = library.rows.get(id)
  const isReviewed = reviewedBytes !== undefined
  if (!row) return isReviewed || library.invalidIds.has(id) ? 'skipped' : 'unknown'
  if (library.active(id)) return 'skipped'
  if (isReviewed && (!canReviewRecordingDelete(row) || row.bytes !== reviewedBytes)) return 'skipped'
  const bytes = await size(library, id)
  await library.save({ ...row, deleting: true })
  return { row, bytes }
}

async function stopArchiving(library: Library, id: string): Promise<void> {
  const jobs = [library.archives.get(id), library.restorations.get(id)]
  library.needsRecovery.delete(id)
  library.retryCleanup.delete(id)
  for (const job of jobs) job?.controller.abort()
  await Promise.allSettled(jobs.map((job) => job?.done))
}

/** Never fails as a whole: each recording counts as deleted, skipped or failed. */
export async function deleteRecordings(
  library: Library,
  ids: readonly string[],
  { onProgress, reviewedBytes }: DeleteOptions = {},
): Promise<RecordingDeleteResult> {
  const result = { deletedCount: 0, freedBytes: 0, failedCount: 0, skippedCount: 0 }
  for (const id of new Set(ids)) {
    try {
      const marked = await library.coordinate(id, () => mark(library, id, reviewedBytes))
      if (marked === 'skipped') result.skippedCount++
      else if (marked !== 'unknown') {
        await stopArchiving(library, id)
        await library.coordinate(id, () => removeFiles(library, marked.row))
        result.deletedCount++
        result.freedBytes += marked.bytes
      }
    } catch (error) {
      result.failedCount++
      library.fail('A recording could not be deleted', error)
    }
    onProgress?.({ ...result })
  }
  return result
}

/** The files of invalid records stay: nobody knows what they are. */
export async function clear(library: Library, onProgress?: DeleteProgress): Promise<RecordingDeleteResult> {
  const result = await deleteRecordings(library, [...library.rows.keys()], { onProgress })
  return { ...result, skippedCount: result.skippedCount + library.invalidIds.size }
}
