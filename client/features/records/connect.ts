import { connectPort } from '@/core/port'
import { TransTaskStatus } from '@/realtime/speakers'
import { recordsPort } from '@/realtime/task'
import { transTaskApi } from './api/transTaskApi'
import { announceRunningRecord } from './stores/runningRecord'
import { useTransTaskStore } from './stores/transTaskStore'
import { removeOldTitles } from './stores/windowNotices'

/** Lets a live task tell the library of its end, or learn of it there, and the other windows of its record. */
export function connectRecords(): void {
  removeOldTitles()
  announceRunningRecord()
  const records = useTransTaskStore()
  connectPort(recordsPort, {
    taskName: (taskId) => records.getTaskById(Number(taskId))?.name,
    triggerRefresh: () => void records.triggerRefresh(),
    startTaskAutoTitlePolling: (taskId) => records.startTaskAutoTitlePolling(Number(taskId)),
    async hasEnded(taskId, accountContextSnapshot) {
      const options = { showError: false, accountContextSnapshot }
      const { status } = await transTaskApi.getTaskTitleStatus(Number(taskId), options)
      return status === TransTaskStatus.COMPLETED
    },
  })
}
