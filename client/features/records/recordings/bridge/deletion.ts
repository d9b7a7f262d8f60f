/** What came of a deletion. */
import type { RecordingDeleteResult } from '@shared/desktop/recordings'

/**
 * An empty request is no success. With 3 requested and 3 deleted, a single skipped recording still
 * makes this false.
 */
export const deletedAllReviewedRecordings = (result: RecordingDeleteResult, requested: number): boolean =>
  requested > 0 && result.deletedCount === requested && !leftRecordingsBehind(result)

/**
 * Skipped recordings count as well as failed ones.
 */
export const leftRecordingsBehind = (result: RecordingDeleteResult): boolean =>
  result.failedCount > 0 || result.skippedCount > 0

export const recordingDeleteResultParams = (result: RecordingDeleteResult) => ({
  deleted: result.deletedCount,
  failed: result.failedCount,
  skipped: result.skippedCount,
})
