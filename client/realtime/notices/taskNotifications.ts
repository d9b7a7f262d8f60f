import type { TaskStatus } from '../task/status'

export type NoticeType = 'success' | 'info' | 'warning' | 'error'

export interface TaskNotice {
  key: string
  message: string
  type: NoticeType
  /** The last word of this phase: empties the waiting list, and ordinary notices after it are dropped. */
  terminal?: boolean
  /** The answer to something the user did: shown again even when its key was shown before. */
  manual?: boolean
  /** Waits until the task runs. */
  afterRunning?: boolean
  /** Asked when queued and again just before showing. */
  valid?: () => boolean
  duration?: number
  showClose?: boolean
  customClass?: string
}

/** Puts a notice on screen; `onClosed` must be called once when it has left. */
export type ShowNotice = (notice: TaskNotice, onClosed: () => void) => { close: () => void }

/** What a task has to say belongs to its phase: entering one of these forgets what the last one said. */
const FRESH_PHASES: ReadonlySet<TaskStatus> = new Set<TaskStatus>([
  'idle',
  'starting',
  'pausing',
  'paused',
  'resuming',
  'stopping',
])

function priorityOf(notice: TaskNotice): number {
  if (notice.terminal) return 3
  if (notice.type === 'warning' || notice.type === 'error') return 2
  return notice.type === 'success' ? 1 : 0
}

/** The notices of the running task, one at a time, the most important first. */
export function createTaskNotifications(show: ShowNotice) {
  let generation = 0
  let scope: string | null = null
  let task: number | string | null = null
  let status: TaskStatus = 'idle'

  let waiting: TaskNotice[] = []
  let onScreen: { notice: TaskNotice; close: () => void } | null = null
  let keysOfGeneration = new Set<string>()
  let warned = false
  let ended = false

  function startGeneration(): void {
    generation += 1
    waiting = []
    keysOfGeneration = new Set()
    warned = false
    ended = false
    // Forgotten at once: a toast that never reports its end must not hold up the next phase.
    const left = onScreen
    onScreen = null
    left?.close()
  }

  function present(notice: TaskNotice): void {
    const shown = { notice, close: (): void => undefined }
    onScreen = shown
    const toast = show(notice, () => {
      if (onScreen !== shown) return
      onScreen = null
      pump()
    })
    shown.close = toast.close
  }

  function pump(): void {
    while (!onScreen) {
      const next = waiting[0]
      if (!next || (next.afterRunning && status !== 'running')) return
      waiting.shift()
      if (next.valid?.() !== false) present(next)
    }
  }

  function isQueuedOrShown(key: string): boolean {
    return onScreen?.notice.key === key || waiting.some((notice) => notice.key === key)
  }

  function isWelcome(notice: TaskNotice): boolean {
    if (notice.manual || notice.terminal) {
      if (isQueuedOrShown(notice.key)) return false
    } else if (ended || keysOfGeneration.has(notice.key)) {
      return false
    }
    if (notice.valid?.() === false) return false
    return !(notice.type === 'success' && !notice.manual && warned)
  }

  /** The current generation. Work that may end late takes it first and hands it to `notify`. */
  function token(): number {
    return generation
  }

  function sync(scopeKey: string, taskId: number | string | null, nextStatus: TaskStatus): void {
    const scopeChanged = scopeKey !== scope
    const taskChanged = task !== null && taskId !== task
    const phaseChanged = nextStatus !== status && FRESH_PHASES.has(nextStatus)
    scope = scopeKey
    task = taskId
    status = nextStatus
    if (scopeChanged || taskChanged || phaseChanged) startGeneration()
    if (nextStatus === 'running') queueMicrotask(pump)
  }

  function notify(notice: TaskNotice, ofGeneration: number = generation): void {
    if (ofGeneration !== generation || !isWelcome(notice)) return
    const priority = priorityOf(notice)
    keysOfGeneration.add(notice.key)
    if (notice.terminal) {
      waiting = []
      ended = true
    }
    if (priority >= 2) {
      warned = true
      waiting = waiting.filter((other) => other.type !== 'success' || other.manual)
    }
    waiting.push(notice)
    waiting.sort((a, b) => priorityOf(b) - priorityOf(a))
    if (onScreen && priorityOf(onScreen.notice) < priority) onScreen.close()
    pump()
  }

  function cancel(key: string): void {
    waiting = waiting.filter((notice) => notice.key !== key)
    if (onScreen?.notice.key === key) onScreen.close()
  }

  return { token, sync, notify, cancel }
}

export type TaskNotifications = ReturnType<typeof createTaskNotifications>
