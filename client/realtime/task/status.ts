/**
 * The phases of a live task: which may follow which, and what the person may ask for in each. Every change of
 * status goes through `moveTo`, and every change of what is being recovered through `recover`.
 */
import { computed, ref, shallowReactive, shallowRef, watch, type Ref } from 'vue'
import type { Timers } from '@shared/util/timers'
import type { UnsentEnd } from '@/core/ending'
import type { MessageKey } from '@/locales'
import type { SpeechGate } from '../line'
import { follow, isReplacing, type Recovery, type RecoveryEvent } from './recovery/recovery'
import type { TaskId } from './types'

export type TaskStatus = 'idle' | 'starting' | 'running' | 'pausing' | 'paused' | 'resuming' | 'stopping'

/** Nothing moves the status past this table. */
const NEXT: Readonly<Record<TaskStatus, readonly TaskStatus[]>> = {
  /** A presentation left open on the service is taken up as `paused`. */
  idle: ['starting', 'paused'],
  starting: ['running', 'paused', 'stopping', 'idle'],
  running: ['pausing', 'paused', 'resuming', 'stopping', 'idle'],
  pausing: ['running', 'paused', 'resuming', 'stopping', 'idle'],
  paused: ['resuming', 'stopping', 'idle'],
  resuming: ['running', 'paused', 'stopping', 'idle'],
  /** A stop that failed leaves the task alive, without a connection. */
  stopping: ['paused', 'idle'],
}

function canTransition(from: TaskStatus, to: TaskStatus): boolean {
  return NEXT[from].includes(to)
}

/** Carried out, without effect since it is so already, or refused with these words. */
type Answer = 'go' | 'done' | MessageKey

const RUNNING = 'transRecord.taskAlreadyRunning'
const NOT_RUNNING = 'transRecord.pauseOnlyInRunningState'
const NOT_PAUSED = 'transRecord.resumeOnlyInPausedState'

/** A task can be ended at any time. */
const ANSWERS: Readonly<Record<TaskStatus, Readonly<Record<'start' | 'pause' | 'resume', Answer>>>> = {
  idle: { start: 'go', pause: NOT_RUNNING, resume: NOT_PAUSED },
  starting: { start: RUNNING, pause: NOT_RUNNING, resume: NOT_PAUSED },
  running: { start: RUNNING, pause: 'go', resume: 'done' },
  pausing: { start: RUNNING, pause: NOT_RUNNING, resume: 'transRecord.operationTooFast' },
  paused: { start: RUNNING, pause: 'done', resume: 'go' },
  resuming: { start: RUNNING, pause: NOT_RUNNING, resume: NOT_PAUSED },
  stopping: { start: RUNNING, pause: NOT_RUNNING, resume: NOT_PAUSED },
}

export function answerTo(operation: 'start' | 'pause' | 'resume', status: TaskStatus): Answer {
  return ANSWERS[status][operation]
}

/** The task waits for the service; its buttons are disabled meanwhile. */
export function isActioning(status: TaskStatus): boolean {
  return status === 'starting' || status === 'pausing' || status === 'resuming' || status === 'stopping'
}

/** Statuses in which sound is captured for the task. */
export const ACTIVE_TASK_STATUSES: ReadonlySet<TaskStatus> = new Set<TaskStatus>([
  'starting',
  'running',
  'resuming',
])

/** What becomes of what is said now. Capture, queues, worker, recording and notices all go by it. */
function chooseSpeechGate(status: TaskStatus, recovery: Recovery): SpeechGate {
  if (status === 'running') return 'open'
  if (status === 'starting') return 'expecting'
  if (status !== 'paused' && status !== 'resuming') return 'shut'
  if (isReplacing(recovery)) return recovery.keepsSpeech ? 'holding' : 'expecting'
  return status === 'resuming' ? 'expecting' : 'shut'
}

export interface TaskState {
  readonly taskStatus: Ref<TaskStatus>
  readonly currentTaskId: Ref<TaskId | null>
  readonly recovery: Readonly<Ref<Recovery>>
  /** Tasks that were ended here while the service could not be reached to hear of it. */
  readonly delayedEnds: Set<UnsentEnd>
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
    delayedEnds: shallowReactive(new Set<UnsentEnd>()),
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

/** A time limit for the phase that the task is in. Whatever changes the status takes it back. */
export function createPhaseLimit({ taskStatus }: Pick<TaskState, 'taskStatus'>, timers: Timers) {
  let cancel: (() => void) | null = null

  function clear(): void {
    cancel?.()
    cancel = null
  }
  watch(taskStatus, clear, { flush: 'sync' })

  return {
    clear,
    set(ms: number, onEnd: () => void): void {
      clear()
      cancel = timers.after(ms, () => {
        cancel = null
        onEnd()
      })
    },
  }
}
