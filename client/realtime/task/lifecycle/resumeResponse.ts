/** The service's answer to `resume`, the person's own or that of a reconnection. */
import type { Ref } from 'vue'
import { TransError, TransErrorType, taskError, userMessage } from '../feedback/errors'
import type { TaskNotices } from '../feedback/notices'
import type { KeywordAssistantPort } from '../ports'
import { FAILURE_WORDS } from '../reconnect/attemptFailures'
import type { ReconnectController } from '../reconnect/reconnectController'
import { parseTaskResponse } from '../requests/response'
import type { TaskState } from '../state'
import type { TaskId, TaskResponse } from '../types'
import type { TaskConnection } from './connection'
import type { RunTask } from './taskRun'

/**
 * Serves both as the reported pause reason and as the reason given for closing the connection.
 */
const SOUND_FAILED = FAILURE_WORDS.sound.resuming

export interface ResumeResponseOptions {
  task: TaskState
  activeDiarizationEnabled: Ref<boolean | null>
  runTask: RunTask
  connection: TaskConnection
  reconnect: Pick<ReconnectController, 'noteAnswer' | 'confirmRunning' | 'failAttempt'>
  keywords: Pick<KeywordAssistantPort, 'confirmRuntimeKeywords' | 'prepareActivation' | 'activate'>
  notices: TaskNotices
  startVoiceClone(failureLog: string): void
  handleError(message: string): void
  reportPauseReason(reason: string): void
}

export function createResumeResponse(options: ResumeResponseOptions) {
  const { task, connection, reconnect, keywords, notices } = options
  /** The phase whose answer is being worked on, so that a second copy changes nothing. */
  let isAnswered: () => boolean = () => false

  // Called only while the resuming phase still holds; the move to `running` ends that phase.
  function finishRunning(response: TaskResponse, taskId: TaskId): void {
    task.moveTo('running')
    keywords.activate(taskId, response.keywordAssistant)
    reconnect.confirmRunning(response)
    options.startVoiceClone('[TransRecord] Voice clone enable action send failed after resume')
  }

  function failForSound(cause: unknown): void {
    console.error('[TransRecord] the sound did not come back:', cause)
    const error = new TransError(
      TransErrorType.DEVICE_ERROR,
      userMessage(cause, 'transRecord.audioInitFailed'),
    )
    // True means that the reconnection has taken charge of the failure, so nothing is shown or
    // closed here. Otherwise the task falls back to `paused`, before the connection is closed, and
    // the user is told.
    if (reconnect.failAttempt(error, 'sound')) return
    options.reportPauseReason(SOUND_FAILED)
    task.moveTo('paused')
    notices.fail(error.message)
    connection.close(SOUND_FAILED)
  }

  // The reconnection is offered the failure first here too; only when it declines is the error
  // shown and the connection closed.
  function failForState(): void {
    const error = taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeFailedInvalidState')
    if (reconnect.failAttempt(error, 'state')) return
    options.handleError(error.message)
    connection.close('resume_failed_invalid_state')
  }

  return async function handleResumeResponse(data: unknown): Promise<void> {
    const response = parseTaskResponse(data)
    const { taskId } = response
    if (taskId === null || taskId !== task.currentTaskId.value) return
    if (task.taskStatus.value !== 'resuming' || isAnswered()) return
    // Noted before the status is judged, so a refusal also counts as an answer.
    reconnect.noteAnswer()
    if (response.status !== 'running') return failForState()

    const isStillResuming = task.holdPhase()
    // Set before the first wait, so a repeated answer is dropped while `runTask` works. Once the
    // phase ends this turns false by itself, and the answer to a later resume is accepted.
    isAnswered = isStillResuming
    keywords.confirmRuntimeKeywords(taskId)
    keywords.prepareActivation(taskId)
    // A response that leaves the field out keeps the present setting, while an explicit false is
    // taken over.
    if (response.speakerDiarizationEnabled !== undefined) {
      options.activeDiarizationEnabled.value = response.speakerDiarizationEnabled
    }
    try {
      await options.runTask('resume', response)
    } catch (error) {
      // An attempt that was overtaken while `runTask` was working fails silently, because the
      // status now belongs to someone else.
      if (isStillResuming()) failForSound(error)
      return
    }
    // Success needs the same check: a task that was paused during the wait must not be pushed back
    // to `running`.
    if (isStillResuming()) finishRunning(response, taskId)
  }
}
