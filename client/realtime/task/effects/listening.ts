/**
 * Sound is kept for the service only while the task runs or is on its way there. However that ends,
 * what waits is forgotten and nothing more gets in.
 */
import { watch } from 'vue'
import type { TaskState } from '../state'
import { ACTIVE_TASK_STATUSES } from '../status'

export interface ListeningOptions {
  task: TaskState
  isReconnecting(): boolean
  shutUplink(): void
  pauseCapture(): void
}

export function watchListening({ task, isReconnecting, shutUplink, pauseCapture }: ListeningOptions): void {
  watch(
    () => ACTIVE_TASK_STATUSES.has(task.taskStatus.value) || isReconnecting(),
    (isListening) => {
      if (isListening) return
      shutUplink()
      if (task.taskStatus.value === 'paused') pauseCapture()
    },
  )
}
