/** Speaker edits go to the service one after another; the speaker state of a task is loaded with retries. */
import { sleep } from '@shared/util/time'

/** The task changed while speakers were loaded or edited. Callers drop such results silently. */
export class RealtimeSpeakerTaskChangedError extends Error {
  override readonly name = 'RealtimeSpeakerTaskChangedError'

  constructor() {
    super('The current task changed')
  }
}

type TaskId = number | string

export interface RealtimeSpeakerMutationQueue {
  /** Answers with the operation's own outcome; `apply` runs only while the task is still the same. */
  run<T>(taskId: TaskId, operation: () => Promise<T>, apply: (result: T) => void): Promise<T>
}

export function createRealtimeSpeakerMutationQueue(
  getCurrentTaskId: () => TaskId | null | undefined,
): RealtimeSpeakerMutationQueue {
  let last: Promise<unknown> = Promise.resolve()
  return {
    run(taskId, operation, apply) {
      const edit = last.then(operation).then((result) => {
        if (getCurrentTaskId() === taskId) apply(result)
        return result
      })
      // A failed edit is its caller's; the next one starts all the same.
      last = edit.catch(() => undefined)
      return edit
    },
  }
}

interface RequestFailure {
  readonly status?: unknown
  readonly code?: unknown
  readonly request?: unknown
  readonly response?: { readonly status?: unknown } | null
}

const RETRYABLE_CODES: ReadonlySet<unknown> = new Set(['ERR_NETWORK', 'ECONNABORTED', 'ETIMEDOUT'])

export function isRetryableRealtimeSpeakerLoadError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false
  const failure: RequestFailure = error
  const status = failure.response?.status ?? failure.status
  if (typeof status === 'number') return status === 429 || status >= 500
  return RETRYABLE_CODES.has(failure.code) || Boolean(failure.request && !failure.response)
}

const RETRY_STEP_MS = 250

export interface SpeakerStateLoad<T> {
  readonly taskId: TaskId
  getCurrentTaskId(): TaskId | null | undefined
  load(): Promise<T>
  readonly maxAttempts?: number
  shouldRetry?(error: unknown): boolean
  delay?(ms: number): Promise<void>
}

export async function loadRealtimeSpeakerStateWithRetry<T>(options: SpeakerStateLoad<T>): Promise<T> {
  const {
    taskId,
    maxAttempts = 3,
    shouldRetry = isRetryableRealtimeSpeakerLoadError,
    delay = sleep,
  } = options
  const checkTask = (): void => {
    if (options.getCurrentTaskId() !== taskId) throw new RealtimeSpeakerTaskChangedError()
  }
  for (let attempt = 1; ; attempt++) {
    checkTask()
    try {
      const state = await options.load()
      checkTask()
      return state
    } catch (error) {
      const final = error instanceof RealtimeSpeakerTaskChangedError || attempt >= maxAttempts
      if (final || !shouldRetry(error)) throw error
      await delay(attempt * RETRY_STEP_MS)
    }
  }
}
