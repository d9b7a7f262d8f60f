/** The names and rules of local recordings that the shell, the bridge and the client share. */
import type { RecordingIndexEntry } from './desktop/recordings.ts'

export const RECORDING_STORAGE_CHANNEL = 'RECORDING_STORAGE'
export const RECORDING_FLUSH_REQUEST = 'RECORDING_FLUSH_REQUEST'
export const RECORDING_FLUSH_COMPLETE = 'RECORDING_FLUSH_COMPLETE'
export const RECORDING_STOPPED = 'RECORDING_STOPPED'
export const RECORDING_DELETE_PROGRESS = 'RECORDING_DELETE_PROGRESS'

/** The private scheme of playback addresses. */
export const RECORDING_SCHEME = 'rovuze-recording'

/** Why a recording was stopped. The first is also the one cause that the text of a failed call contains. */
export const RECORDING_LOW_SPACE = 'RECORDING_LOW_SPACE'
export const RECORDING_WRITE_FAILED = 'RECORDING_WRITE_FAILED'

/** The most sound that one `append` takes, and the most that may wait to be written. */
export const RECORDING_MAX_CHUNK_BYTES = 65_536
export const RECORDING_QUEUE_LIMIT_BYTES = 2 * 1024 * 1024

/** Only a recording that can't grow any more may be deleted on the strength of an earlier look at it. */
export const canReviewRecordingDelete = ({
  taskEndedAt = 0,
  state,
  deleting,
  bytes,
}: Pick<RecordingIndexEntry, 'taskEndedAt' | 'state' | 'deleting' | 'bytes'>): boolean =>
  Number.isFinite(taskEndedAt) &&
  taskEndedAt > 0 &&
  (state === 'ready' || state === 'interrupted') &&
  !deleting &&
  Number.isSafeInteger(bytes) &&
  bytes >= 0
