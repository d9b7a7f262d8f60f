import { connectPort } from '@/core/port'
import { recordsPort } from '@/realtime/task'
import { useTransTaskStore } from './stores/transTaskStore'

/** Lets a live task tell the library of its end. */
export function connectRecords(): void {
  const records = useTransTaskStore()
  connectPort(recordsPort, {
    taskName: (taskId) => records.getTaskById(Number(taskId))?.name,
    triggerRefresh: () => void records.triggerRefresh(),
    startTaskAutoTitlePolling: (taskId) => records.startTaskAutoTitlePolling(Number(taskId)),
  })
}
