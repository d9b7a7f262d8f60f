/**
 * The live task: its status, its id, and what is being recovered. Every change of status goes through `moveTo`,
 * and every change of the recovery through `recover`.
 */
import { computed, ref, shallowRef, watch, type Ref } from 'vue'
import type { SpeechGate } from '../uplink/gate'
import { follow, isReplacing, type Recovery, type RecoveryEvent } from './reconnect/recovery'
import { chooseSpeechGate } from './sound/speechGate'
import { canTransition } from './status'
import type { TaskId, TaskStatus } from './types'

export interface TaskState {
  readonly taskStatus: Ref<TaskStatus>
  readonly currentTaskId: Ref<TaskId | null>
  readonly recovery: Readonly<Ref<Recovery>>
  /** What becomes of what is said now. */
  readonly speechGate: Readonly<Ref<SpeechGate>>
  /** The connection is being replaced without the user, planned or not. */
  isReconnecting(): boolean
  recover(event: RecoveryEvent): void
  /** Changes the status when the table of phases allows it. */
  moveTo(next: TaskStatus): void
  /**
   * Marks the current phase and answers a test whether it still lasts. A phase ends when the status
   * changes or the task is replaced; a task that gets its id goes on in the same phase.
   */
  holdPhase(): () => boolean
  /** Also where no status changes: a start that is still being prepared is no longer wanted. */
  endPhase(): void
}

export function createTaskState(): TaskState {
  const taskStatus = ref<TaskStatus>('idle')
  const currentTaskId = ref<TaskId | null>(null)
  const recovery = shallowRef<Recovery>(null)
  const speechGate = computed(() => chooseSpeechGate(taskStatus.value, recovery.value))
  const phase = ref(0)

  watch(
    [taskStatus, currentTaskId] as const,
    ([status, taskId], [lastStatus, lastTaskId]) => {
      if (status !== lastStatus || (lastTaskId !== null && taskId !== lastTaskId)) phase.value += 1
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
    const held = phase.value
    return () => phase.value === held
  }

  return {
    taskStatus,
    currentTaskId,
    recovery,
    speechGate,
    isReconnecting: () => isReplacing(recovery.value),
    recover(event) {
      recovery.value = follow(recovery.value, event)
    },
    moveTo,
    holdPhase,
    endPhase() {
      phase.value += 1
    },
  }
}
