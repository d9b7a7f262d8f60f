/** The records library, for the areas that list or name records. */
export type { SharedRecord, TaskFolder, TransTask, TransTaskParagraph } from '@shared/service/records'
export { sharedRecordApi } from './api/sharedRecordApi'
export { transTaskApi } from './api/transTaskApi'
export { listRecordings, recordingStorageBridge } from './recordings/bridge/bridge'
export { deletedAllReviewedRecordings, recordingDeleteResultParams } from './recordings/bridge/deletion'
export { useLocalRecordingsStore } from './recordings/store'
export { formatRecordDateLine, formatRecordDuration, parseRecordTime } from './stores/recordTime'
export { useTransTaskStore } from './stores/transTaskStore'
