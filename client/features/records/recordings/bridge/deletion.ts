/** What may be deleted after a review, and what came of it. */
import type { RecordingDeleteResult, RecordingListRow } from '@shared/desktop/recordings'

export function canReviewRecordingDelete(
  row: Pick<RecordingListRow, 'taskEndedAt' | 'state' | 'deleting' | 'bytes'>,
): boolean {
  const { taskEndedAt = 0, state, bytes } = row
  const hasEnded = Number.isFinite(taskEndedAt) && taskEndedAt > 0
  const isClosed = state === 'ready' || state === 'interrupted'
  return hasEnded && isClosed && !row.deleting && Number.isSafeInteger(bytes) && bytes >= 0
}

export const deletedAllReviewedRecordings = (result: RecordingDeleteResult, requested: number): boolean =>
  requested > 0 && result.deletedCount === requested && !leftRecordingsBehind(result)

export const leftRecordingsBehind = (result: RecordingDeleteResult): boolean =>
  result.failedCount > 0 || result.skippedCount > 0

export const recordingDeleteResultParams = (result: RecordingDeleteResult) => ({
  deleted: result.deletedCount,
  failed: result.failedCount,
  skipped: result.skippedCount,
})
