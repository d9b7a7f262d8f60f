/** The phases of a live task, and which may follow which. Nothing moves the status past this table. */
import type { TaskStatus } from '@/realtime/task/taskStatus'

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
