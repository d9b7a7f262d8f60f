import { watch } from 'vue'
import { type TaskId, useTransRecordStore } from '@/realtime/task'

const lockOf = (taskId: TaskId): string => `rovuze-presentation-${taskId}`

/** Missing in some phone shells, which have one window only. */
const crossWindowLocks = (): LockManager | undefined => (navigator as { locks?: LockManager }).locks

/** Shows the other windows that this one has its presentation open, paused or not, for as long as it lives. */
export function markOpenPresentation(): void {
  const task = useTransRecordStore()
  watch(
    () => (task.speechShareModeEnabled && task.taskStatus !== 'idle' ? task.currentTaskId : null),
    (taskId, _before, onCleanup) => {
      if (taskId === null) return
      const isOver = new Promise<void>((resolve) => onCleanup(resolve))
      void crossWindowLocks()?.request(lockOf(taskId), { mode: 'shared' }, () => isOver)
    },
    { immediate: true },
  )
}

export async function isPresentationOpen(taskId: TaskId): Promise<boolean> {
  const { held = [] } = (await crossWindowLocks()?.query()) ?? {}
  return held.some(({ name }) => name === lockOf(taskId))
}
