/** The Live Activity's buttons. A press may be old or meant for another task, so each one is checked. */
import { watch } from 'vue'
import type { TaskId, TaskStatus } from '@/realtime/task'
import { noteFailure, type TranslationActivityControl } from './plugin'

const LONGEST_LIFE_MS = 10_000
const CONFIRM_TIMEOUT_MS = 12_000
const REMEMBERED_REQUESTS = 64

const STATUSES = {
  pause: { from: 'running', through: 'pausing', to: 'paused' },
  resume: { from: 'paused', through: 'resuming', to: 'running' },
} as const

export interface ControlledTask {
  sessionID: string
  taskID: TaskId | null
  status: TaskStatus
  authenticated: boolean
}

export interface ActivityControlOptions {
  read(): ControlledTask
  pause(): Promise<boolean>
  resume(): Promise<boolean>
  confirm(request: TranslationActivityControl): Promise<boolean>
  now?(): number
}

/**
 * The IDs are compared as text. Without the null check, a request for the text 'null' would match
 * when no task exists, and an empty session ID matches nothing.
 */
const isMeantFor = (task: ControlledTask, request: TranslationActivityControl): boolean =>
  task.authenticated &&
  Boolean(request.sessionID) &&
  request.sessionID === task.sessionID &&
  task.taskID !== null &&
  request.taskID === String(task.taskID)

/**
 * With `now` at 50,000, an expiry above that and up to 60,000 passes; 50,000 is over and 60,001
 * lies too far ahead.
 */
const isFresh = ({ expiresAt }: TranslationActivityControl, now: number): boolean =>
  Number.isFinite(expiresAt) && expiresAt > now && expiresAt <= now + LONGEST_LIFE_MS

/**
 * An action outside the table gives false here; reading `.from` of it would throw.
 */
const fitsStatus = ({ action }: TranslationActivityControl, status: TaskStatus): boolean =>
  Object.hasOwn(STATUSES, action) && STATUSES[action].from === status

/** The handler resolves with whether the request was carried out, and never rejects. */
export function createTranslationActivityControlHandler(options: ActivityControlOptions) {
  const { read, confirm, now = Date.now } = options
  let seen: string[] = []
  let isBusy = false

  return async (request?: TranslationActivityControl | null): Promise<boolean> => {
    if (!request || isBusy || seen.includes(request.requestID)) return false
    const task = read()
    if (!isMeantFor(task, request) || !isFresh(request, now())) return false
    if (!fitsStatus(request, task.status)) return false
    // Noted before acting, so a repeated delivery is refused even if the first one failed.
    // Requests turned away above are not noted.
    seen = [...seen, request.requestID].slice(-REMEMBERED_REQUESTS)
    // Nothing is awaited between the check of `isBusy` and this line, so two presses cannot both
    // get through.
    isBusy = true
    try {
      return (await options[request.action]()) && (await confirm(request))
    } catch (error) {
      noteFailure(error)
      return false
    } finally {
      isBusy = false
    }
  }
}

/** Null while the task is still on its way. */
function outcomeOf(task: ControlledTask, request: TranslationActivityControl): boolean | null {
  // For a pause, `pausing` gives null, `paused` true and any other status false.
  const { through, to } = STATUSES[request.action]
  if (!isMeantFor(task, request)) return false
  return task.status === through ? null : task.status === to
}

/** Whether the task reaches the status that the request asked for. */
export function waitForTranslationActivityControl(
  read: () => ControlledTask,
  request: TranslationActivityControl,
  timeoutMs = CONFIRM_TIMEOUT_MS,
): Promise<boolean> {
  const outcome = (): boolean | null => outcomeOf(read(), request)
  // The watch below reacts to changes only, so an outcome that is already settled would wait for
  // the timeout.
  const atOnce = outcome()
  if (atOnce !== null) return Promise.resolve(atOnce)
  return new Promise((resolve) => {
    const timer = setTimeout(() => finish(false), timeoutMs)
    // With `sync` each status is judged as it is set; a batched watch could miss a short `paused`.
    const stopWatching = watch(outcome, (reached) => finish(reached === true), { flush: 'sync' })
    function finish(isReached: boolean): void {
      clearTimeout(timer)
      stopWatching()
      resolve(isReached)
    }
  })
}
