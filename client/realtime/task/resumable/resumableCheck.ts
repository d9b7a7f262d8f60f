/**
 * Looks for a presentation that this client left open, when nothing runs. The user decides whether it
 * goes on or ends.
 */
import type { Ref } from 'vue'
import type { Timers } from '@shared/util/timers'
import type { ResumableTaskInfo } from '../ports'
import type { TaskState } from '../state'
import type { KeywordResumeMode } from '../types'

/**
 * Each poll that finds nothing is followed by a pause, the last one too. A search without success
 * thus takes 20 times 500 ms, or 10 seconds, plus the time of the requests.
 */
const RESUMABLE_CHECK_POLLS = 20
const RESUMABLE_CHECK_INTERVAL_MS = 500

export interface ResumableCheckOptions {
  task: TaskState
  timers: Timers
  speechShareModeEnabled: Readonly<Ref<boolean>>
  getLatestResumable(signal: AbortSignal): Promise<ResumableTaskInfo | null | undefined>
  /** Resolves for "continue"; rejects with "cancel" to end it, with "close" for neither. */
  confirmResumableTask(): Promise<unknown>
  confirmStopTask(): void
  applyResumableTaskContext(info: ResumableTaskInfo): void
  hydrateResumableTaskHistory(info: ResumableTaskInfo): Promise<void>
  resumeTransTask(mode: KeywordResumeMode): Promise<unknown>
  refreshTaskList(): void
  onResumeFailure(error: unknown): void
}

type Answer = 'continue' | 'cancel' | 'close'

export function createResumableSpeechShareCheck(options: ResumableCheckOptions) {
  const { task } = options
  let work: AbortController | null = null
  let running: Promise<boolean> | null = null
  // Set once a search has run to its end or the user has answered. From then on `checkOnOpen` does
  // nothing until `cancel` clears it.
  let isFinished = false

  const mayCheck = (): boolean =>
    options.speechShareModeEnabled.value &&
    task.currentTaskId.value === null &&
    task.taskStatus.value === 'idle'

  // An abort clears the timer and resolves at once, without an error. The loop in `find` then
  // wakes up, sees that it is no longer wanted and ends.
  function pause(signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const cancel = options.timers.after(RESUMABLE_CHECK_INTERVAL_MS, resolve)
      signal.addEventListener('abort', () => {
        cancel()
        resolve()
      })
    })
  }

  async function find(signal: AbortSignal): Promise<ResumableTaskInfo | null> {
    const isWanted = (): boolean => !signal.aborted && mayCheck()
    for (let poll = 0; poll < RESUMABLE_CHECK_POLLS && isWanted(); poll += 1) {
      const found = await options.getLatestResumable(signal)
      // The user may have started a task during the request, so what was found may no longer be
      // offered.
      if (!isWanted()) return null
      if (found?.taskId && found.speechShareMode) return found
      await pause(signal)
    }
    // Only a search that used up its polls counts as done. One that was aborted, or overtaken by a
    // new task, may be repeated later.
    if (isWanted()) isFinished = true
    return null
  }

  async function ask(): Promise<Answer> {
    try {
      await options.confirmResumableTask()
      return 'continue'
    } catch (answer) {
      // Any rejection other than "cancel" counts as "close", so a dialog that fails never ends the
      // task.
      return answer === 'cancel' ? 'cancel' : 'close'
    }
  }

  async function takeUp(info: ResumableTaskInfo, resumes: boolean): Promise<void> {
    options.applyResumableTaskContext(info)
    task.moveTo('paused')
    void options.hydrateResumableTaskHistory(info)
    if (!resumes) return options.confirmStopTask()
    try {
      // After a pause by the user the knowledge is refreshed; after any other suspension it is
      // kept as it was.
      await options.resumeTransTask(info.suspendReason === 'user_pause' ? 'refresh' : 'preserve')
    } catch (error) {
      options.onResumeFailure(error)
      options.refreshTaskList()
      // Thrown on so that `check` stops before it sets `isFinished`; a failed resume doesn't use
      // up the check.
      throw error
    }
  }

  async function check(signal: AbortSignal): Promise<boolean> {
    const found = await find(signal)
    if (!found) return false
    const answer = await ask()
    // The user may have begun another task while the question was open.
    if (signal.aborted || (answer !== 'close' && !mayCheck())) return false
    if (answer !== 'close') await takeUp(found, answer === 'continue')
    // `cancel` may have come during the resume and cleared `isFinished`. An outdated check must
    // not set it again.
    if (signal.aborted) return false
    isFinished = true
    return true
  }

  // Calls made while a check runs share its promise, so the user isn't asked twice. True means
  // that a presentation was found and answered, even with "close".
  function checkOnOpen(): Promise<boolean> {
    if (running) return running
    if (isFinished || !mayCheck()) return Promise.resolve(false)
    const own = new AbortController()
    work = own
    const checking = check(own.signal).finally(() => {
      // After a `cancel` a newer check may be running; the old one must not clear its entry.
      if (running === checking) running = null
    })
    running = checking
    return checking
  }

  // Doesn't wait for the check to stop. An answer that still comes from an open dialog is ignored
  // because of the aborted signal.
  function cancel(): void {
    work?.abort()
    work = null
    running = null
    isFinished = false
  }

  return { checkOnOpen, cancel }
}
