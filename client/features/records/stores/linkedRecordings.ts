/*
 * Passes a record's new title or its deletion on to the recordings store, under the owner at that
 * moment.
 */
import { useLocalRecordingsStore } from '../recordings/store'
import type { LinkedRecordings } from './changes'
import type { RecordOwner } from './owner'

export function useLinkedRecordings(owner: RecordOwner): LinkedRecordings {
  const recordings = useLocalRecordingsStore()
  return {
    retitle: (taskId, name) =>
      void recordings.updateTaskTitle(taskId, name, owner.workspaceId(), owner.userId()),
    prepareCleanup() {
      // The owner is read once, here; the returned function uses it however much later it runs,
      // and queues nothing without one.
      const cleanupOwner = recordings.snapshotCleanupOwner()
      return (taskIds) => {
        if (cleanupOwner) recordings.enqueueDeletedTasks(cleanupOwner, taskIds)
      }
    },
  }
}
