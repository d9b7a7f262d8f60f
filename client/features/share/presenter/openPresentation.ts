import { holdMarkOf, isMarkHeld } from '@/core/windowMarks'
import { type TaskId, useTransRecordStore } from '@/realtime/task'

const markOf = (taskId: TaskId): string => `rovuze-presentation-${taskId}`

/** Shows the other windows that this one has its presentation open, paused or not, for as long as it lives. */
export function markOpenPresentation(): void {
  const task = useTransRecordStore()
  holdMarkOf(() => {
    const isOpen = task.speechShareModeEnabled && task.taskStatus !== 'idle'
    return isOpen && task.currentTaskId !== null ? markOf(task.currentTaskId) : null
  })
}

export const isPresentationOpen = (taskId: TaskId): Promise<boolean> => isMarkHeld(markOf(taskId))
