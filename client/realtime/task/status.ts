/** The phases of a live task: which may follow which, and what the person may ask for in each. */
import type { MessageKey } from '@/locales'
import type { TaskStatus } from '@/realtime/task/taskStatus'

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

export function canTransition(from: TaskStatus, to: TaskStatus): boolean {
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
