/** The service's answer to `resume`. Whoever waits for it, a reconnection or a drain, is told first. */
import type { Ref } from 'vue'
import { describeWebsocketDiagnosticError } from '../../socket/diagnostics/reports'
import { TransError, TransErrorType, taskError, userMessage } from '../feedback/errors'
import type { TaskNotices } from '../feedback/notices'
import type { KeywordAssistantPort } from '../ports'
import type { ReconnectController } from '../reconnect/reconnect'
import { parseTaskResponse } from '../requests/response'
import type { TaskState } from '../state'
import type { TaskId, TaskResponse } from '../types'
import type { TaskConnection } from './connection'
import type { RunTask } from './taskRun'

export interface ResumeResponseOptions {
  task: TaskState
  activeDiarizationEnabled: Ref<boolean | null>
  runTask: RunTask
  connection: TaskConnection
  reconnect: ReconnectController
  keywords: Pick<KeywordAssistantPort, 'confirmRuntimeKeywords' | 'prepareActivation' | 'activate'>
  notices: TaskNotices
  releaseUplink(): void
  startVoiceClone(failureLog: string): void
  handleError(message: string): void
  report(name: string, properties: Record<string, unknown>): void
}

export function createResumeResponse(options: ResumeResponseOptions) {
  const { task, connection, reconnect, keywords, notices } = options
  /** The phase whose answer is being worked on, so that a second copy changes nothing. */
  let isAnswered: () => boolean = () => false

  function finishRunning(response: TaskResponse, taskId: TaskId, attempt: object | null): void {
    reconnect.clearSoftDrainReconnect()
    task.moveTo('running')
    keywords.activate(taskId, response.keywordAssistant)
    // A try of the automatic reconnection tells its success itself.
    if (!attempt && !reconnect.suppressResumeToast.value) notices.success('transRecord.resumeRecording')
    options.startVoiceClone('[TransRecord] Voice clone enable action send failed after resume')
    reconnect.suppressResumeToast.value = false
    options.releaseUplink()
    reconnect.resolveDrainResumeRequest()
    reconnect.resolveAutoResume()
    if (!attempt) return
    options.report('websocket_auto_reconnect_success', {
      ...attempt,
      resume_response_status: response.status,
      result: 'resume_response_running',
    })
    reconnect.clearAutoReconnectDiagnosticContext()
  }

  function reportFinalFailure(
    attempt: object | null,
    response: TaskResponse,
    stage: string,
    error: TransError,
  ) {
    if (!attempt) return
    options.report('websocket_auto_reconnect_fail', {
      ...attempt,
      task_status: task.taskStatus.value,
      resume_response_status: response.status,
      failure_stage: stage,
      final_failure: true,
      ...describeWebsocketDiagnosticError(error),
    })
    reconnect.clearAutoReconnectDiagnosticContext()
  }

  function failForSound(cause: unknown, response: TaskResponse, attempt: object | null): void {
    const stage = 'resume_recording_failed'
    console.error('[TransRecord] the sound did not come back:', cause)
    const error = new TransError(
      TransErrorType.DEVICE_ERROR,
      userMessage(cause, 'transRecord.audioInitFailed'),
    )
    if (reconnect.failAutoResume(error, stage)) return
    reportFinalFailure(attempt, response, stage, error)
    if (!reconnect.failDrainResume(stage, error)) {
      reconnect.pauseRuntimeForResumeFailure(stage)
      notices.fail(error.message)
    }
    connection.close(stage)
  }

  function failForState(response: TaskResponse, attempt: object | null): void {
    const error = taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeFailedInvalidState')
    if (reconnect.failAutoResume(error, 'resume_response_invalid_state')) return
    reportFinalFailure(attempt, response, 'resume_response_invalid_state', error)
    if (reconnect.failDrainResume('resume_failed_invalid_state', error)) return
    reconnect.suppressResumeToast.value = false
    options.handleError(error.message)
    connection.close('resume_failed_invalid_state')
  }

  return async function handleResumeResponse(data: unknown): Promise<void> {
    const response = parseTaskResponse(data)
    const { taskId } = response
    if (taskId === null || taskId !== task.currentTaskId.value) return
    if (task.taskStatus.value !== 'resuming' || isAnswered()) return
    const attempt = reconnect.getAutoReconnectDiagnosticContext()
    reconnect.clearAutoResumeAttemptDeadline()
    if (response.status !== 'running') return failForState(response, attempt)

    const isStillResuming = task.holdPhase()
    isAnswered = isStillResuming
    keywords.confirmRuntimeKeywords(taskId)
    keywords.prepareActivation(taskId)
    if (response.speakerDiarizationEnabled !== undefined) {
      options.activeDiarizationEnabled.value = response.speakerDiarizationEnabled
    }
    try {
      await options.runTask('resume', response)
    } catch (error) {
      if (isStillResuming()) failForSound(error, response, attempt)
      return
    }
    if (isStillResuming()) finishRunning(response, taskId, attempt)
  }
}
