/**
 * Looks for a presentation that this client left open on the service, when nothing runs. The user decides
 * whether it goes on or ends. Every window that presents asks, and one that takes it up has answered for all.
 */
import type { ResumableTaskInfo } from '@shared/service/realtime'
import { getClientInstanceId } from '@/core/credentials'
import { TransError, TransErrorType, userMessage } from '../../notices/transError'
import type { TaskOperations } from '../operations/operations'
import type { TaskParts } from '../parts'
import { recordsPort, speechSharePort } from '../ports'
import { isOpenInWindow, onceTaken } from './oneWindow'
import { createResumableTaskHistory } from './takeOver'

const RESUMABLE_CHECK_POLLS = 20
const RESUMABLE_CHECK_INTERVAL_MS = 500

type Answer = 'continue' | 'cancel' | 'close'

export function createResumableSpeechShareCheck(parts: TaskParts, operations: TaskOperations) {
  const { session, choice, results, ending } = parts
  const { task, timers, dialogs } = session
  const { selection } = choice
  const { applyResumableTaskContext, hydrateResumableTaskHistory } = createResumableTaskHistory(parts)
  let work: AbortController | null = null
  let running: Promise<boolean> | null = null
  let isFinished = false

  const mayCheck = (): boolean =>
    selection.speechShareModeEnabled.value &&
    task.currentTaskId.value === null &&
    task.taskStatus.value === 'idle'

  function pause(signal: AbortSignal): Promise<void> {
    return new Promise((resolve) => {
      const cancel = timers.after(RESUMABLE_CHECK_INTERVAL_MS, resolve)
      signal.addEventListener('abort', () => {
        cancel()
        resolve()
      })
    })
  }

  async function find(signal: AbortSignal): Promise<ResumableTaskInfo | null> {
    const isWanted = (): boolean => !signal.aborted && mayCheck()
    for (let poll = 0; poll < RESUMABLE_CHECK_POLLS && isWanted(); poll += 1) {
      const found = await speechSharePort.getLatestResumable(getClientInstanceId(), signal)
      const isElsewhere = found?.taskId && (await isOpenInWindow(found.taskId))
      if (!isWanted()) return null
      // The person may have ended it already, and the service is about to hear of it.
      const isLeft = found?.taskId && !isElsewhere && !operations.unsentEnds.has(found.taskId)
      if (isLeft && found.speechShareMode) return found
      await pause(signal)
    }
    if (isWanted()) isFinished = true
    return null
  }

  async function ask(): Promise<Answer> {
    try {
      await dialogs.confirmResumableTask()
      return 'continue'
    } catch (answer) {
      return answer === 'cancel' ? 'cancel' : 'close'
    }
  }

  /** A task that can't go on is forgotten; only a missing microphone leaves it for another try. */
  function handleFailure(error: unknown): void {
    const isForMissingSound = error instanceof TransError && error.type === TransErrorType.DEVICE_ERROR
    if (!isForMissingSound) {
      ending.endTask()
      selection.setSpeechShareModeEnabled(false)
      selection.state.resolvedWsUrl.value = ''
    }
    session.notices.fail(userMessage(error, 'transRecord.resumeTaskFailed'))
    recordsPort.triggerRefresh()
  }

  async function goOn(info: ResumableTaskInfo, resumes: boolean): Promise<void> {
    applyResumableTaskContext(info)
    task.moveTo('paused')
    results.transcript.clearTranscript()
    void hydrateResumableTaskHistory(info.taskId)
    if (!resumes) return dialogs.confirmStopTask()
    try {
      const mode = info.suspendReason === 'user_pause' ? 'refresh' : 'preserve'
      await operations.resumeTransTask(mode, 'task_resume', 'speech_recovery')
    } catch (error) {
      handleFailure(error)
      throw error
    }
  }

  /** Null when nothing may come of the answer. */
  async function decide({ taskId }: ResumableTaskInfo, own: AbortController): Promise<Answer | null> {
    const stopWatching = onceTaken(taskId, () => {
      own.abort()
      dialogs.closeResumableTask()
    })
    try {
      const answer = await ask()
      // The user may have begun another task while a question was open.
      return own.signal.aborted || (answer !== 'close' && !mayCheck()) ? null : answer
    } finally {
      stopWatching()
    }
  }

  async function check(own: AbortController): Promise<boolean> {
    const { signal } = own
    const found = await find(signal)
    const answer = found && (await decide(found, own))
    if (!answer) return false
    if (answer !== 'close') await goOn(found, answer === 'continue')
    if (signal.aborted) return false
    isFinished = true
    return true
  }

  return {
    checkOnOpen(): Promise<boolean> {
      if (running) return running
      if (isFinished || !mayCheck()) return Promise.resolve(false)
      const own = new AbortController()
      work = own
      const checking = check(own).finally(() => {
        if (running === checking) running = null
      })
      running = checking
      return checking
    },
    cancel(): void {
      work?.abort()
      work = null
      running = null
      isFinished = false
    },
  }
}
