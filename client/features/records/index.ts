/** The records library, for the areas that list or name records. */

export { transTaskApi } from './api/transTaskApi'
export { listRecordings, recordingStorageBridge } from './recordings/bridge/bridge'
export { deletedAllReviewedRecordings, recordingDeleteResultParams } from './recordings/bridge/deletion'
export { accountRecordings } from './recordings/library/accountRecordings'
export { useLocalRecordingsStore } from './recordings/store'
export { useTransTaskStore } from './stores/transTaskStore'
