/** The status and the id of the live task. Every change of status goes through `moveTo`. */
import { ref, watch, type Ref } from 'vue'
import { canTransition } from './status'
import type { TaskId, TaskStatus } from './types'

export interface TaskState {
  readonly taskStatus: Ref<TaskStatus>
  readonly currentTaskId: Ref<TaskId | null>
  /** Changes the status when the table of phases allows it. */
  moveTo(next: TaskStatus): void
  /**
   * Marks the current phase and answers a test whether it still lasts. A phase ends when the status
   * changes or the task is replaced; a task that gets its id goes on in the same phase.
   */
  holdPhase(): () => boolean
}

export function createTaskState(): TaskState {
  const taskStatus = ref<TaskStatus>('idle')
  const currentTaskId = ref<TaskId | null>(null)
  let phase = 0

  watch(
    [taskStatus, currentTaskId] as const,
    ([status, taskId], [lastStatus, lastTaskId]) => {
      if (status !== lastStatus || (lastTaskId !== null && taskId !== lastTaskId)) phase += 1
    },
    { flush: 'sync' },
  )

  function moveTo(next: TaskStatus): void {
    const from = taskStatus.value
    if (from === next) return
    if (canTransition(from, next)) taskStatus.value = next
    else console.error(`[TransRecord] refused to go from ${from} to ${next}`)
  }

  function holdPhase(): () => boolean {
    const held = phase
    return () => phase === held
  }

  return { taskStatus, currentTaskId, moveTo, holdPhase }
}
