/**
 * A deletion is first written into the record, so that the next load finishes one that a crash cut short. On a
 * full disk it goes on without that: it needs no space, and makes some.
 */
import type { RecordingDeleteResult } from '@shared/desktop/recordings'
import { canReviewRecordingDelete } from '@shared/recordingStorage'
import { deleteFile } from '../disk/files'
import { FILE_ENDINGS, type FileEnding } from '../disk/layout'
import { isHeld, logFailure, nullWhenMissing } from '../errors'
import type { Library } from './library'
import { size } from './size'

export type DeleteProgress = (result: RecordingDeleteResult) => void

interface DeleteOptions {
  onProgress?: DeleteProgress
  /** The length that the user has seen; a recording that has changed since then stays. */
  reviewedBytes?: number
}

async function removeFiles(library: Library, id: string): Promise<void> {
  const remove = (ending: FileEnding) => deleteFile(library.path(id, ending)).catch(nullWhenMissing)
  await library.readers.waitForReaders(id)
  for (const ending of FILE_ENDINGS) if (ending !== '.json') await remove(ending)
  const taskId = library.rows.get(id)?.taskId
  if (taskId) {
    await library
      .changePreferences((stored) => {
        if (stored.deletedTasks?.includes(taskId)) return
        stored.deletedTasks = [...(stored.deletedTasks ?? []), taskId]
        delete stored.taskDecisions?.[taskId]
      })
      .catch(logFailure('A deletion was not noted'))
  }
  await remove('.json')
  library.forget(id)
}

/** Removes what is marked. When that fails, the recording is listed again, with the reason. */
export async function finishDeletion(library: Library, id: string): Promise<void> {
  try {
    await removeFiles(library, id)
  } catch (error) {
    const row = library.rows.get(id)
    if (row) {
      const { deleting: _marked, ...kept } = row
      library.rows.set(id, kept)
    }
    library.deleteFailures.set(id, isHeld(error) ? 'held' : 'failed')
    throw error
  }
}

/** Gives the bytes that will be freed. */
async function mark(
  library: Library,
  id: string,
  reviewedBytes: number | undefined,
): Promise<number | 'skipped' | 'unknown'> {
  const row = library.rows.get(id)
  const isReviewed = reviewedBytes !== undefined
  if (!row && !library.invalidIds.has(id)) return isReviewed ? 'skipped' : 'unknown'
  if (library.active(id)) return 'skipped'
  if (row && isReviewed && !(canReviewRecordingDelete(row) && row.bytes === reviewedBytes)) return 'skipped'
  const bytes = await size(library, id, { tolerant: true })
  if (row) await library.keep({ ...row, deleting: true })
  return bytes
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
        await library.coordinate(id, () => finishDeletion(library, id))
        result.deletedCount++
        result.freedBytes += marked
      }
    } catch (error) {
      result.failedCount++
      library.fail('A recording could not be deleted', error)
    }
    onProgress?.({ ...result })
  }
  return result
}

export const clear = (library: Library, onProgress?: DeleteProgress): Promise<RecordingDeleteResult> =>
  deleteRecordings(library, [...library.rows.keys(), ...library.invalidIds], { onProgress })
