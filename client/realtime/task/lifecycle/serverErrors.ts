/** The service reports an error. What it means depends on what the task was waiting for. */
import { t } from '@/locales'
import { saysNoResponse } from '../../worker/serviceError'
import { ServiceRefusal, TransError, TransErrorType } from '../feedback/errors'
import type { TaskNotices } from '../feedback/notices'
import type { ReconnectController } from '../reconnect/reconnectController'
import { parseServerError } from '../requests/response'
import type { TaskState } from '../state'
import type { TaskConnection } from './connection'
import type { WsStopController } from './stopConfirmation'
import type { TaskEnd } from './taskEnd'

/** Texts of the service that mean: the interpretation itself can't be reached. */
const SERVICE_UNAVAILABLE = [
  'Soniox endpoint启动失败',
  'handshake_failed',
  'connect_timeout',
  'connection_refused',
  'proxy_connect_forbidden',
  'dns_failed',
  'auth_failed',
  'provider_unavailable',
  'upstream_unavailable',
]

export interface ServerErrorOptions {
  task: TaskState
  connection: TaskConnection
  confirmation: Pick<WsStopController, 'resolvePendingWsStopRequest' | 'rejectPendingWsStopRequest'>
  reconnect: Pick<ReconnectController, 'failAttempt'>
  taskEnd: Pick<TaskEnd, 'endByService'>
  notices: TaskNotices
  /** A voice that was being switched on takes the error for itself. */
  failPendingVoiceClone(): boolean
  handleError(message: string): void
  reportPauseReason(reason: string, properties?: Record<string, unknown>): void
  showAutoPause(message: string): void
}

/**
 * The returned handler sorts an error by reason code first, then offers it to a reconnection and
 * to a pending voice, and only what is left is judged by the task's status in `react`.
 */
export function createServerErrors(options: ServerErrorOptions) {
  const { task, connection } = options

  // An empty message counts as unavailable. The match is a case-sensitive substring, so "error:
  // dns_failed" gives the translated text, while "quota reached" matches nothing and is shown as
  // it came.
  function startFailure(message: string): string {
    const isUnavailable = !message || SERVICE_UNAVAILABLE.some((text) => message.includes(text))
    return isUnavailable ? t('transRecord.realtimeServiceUnavailable') : message
  }

  // Settles the pending stop either way, so that whoever waits for the confirmation doesn't hang
  // on an error.
  function failStop(message: string, reasonCode: string | undefined): void {
    if (reasonCode !== 'task_already_completed') {
      const text = message || t('transRecord.stopTaskFailed')
      return options.confirmation.rejectPendingWsStopRequest(
        new TransError(TransErrorType.UNKNOWN_ERROR, text),
      )
    }
    // A task that is already completed is what the stop wanted, so this error counts as a
    // confirmation.
    connection.close(reasonCode)
    options.confirmation.resolvePendingWsStopRequest()
  }

  // Falls back to `paused` and leaves the task id alone, so the task can be resumed or stopped
  // later.
  function failResume(message: string): void {
    options.reportPauseReason('resume_server_error', { error_message: message })
    task.moveTo('paused')
    connection.close('server_error_during_resume')
    options.notices.fail(message || t('transRecord.resumeTaskFailed'))
  }

  // Unlike a failed resume, this leaves the connection open.
  function pauseForSilence(message: string): void {
    options.reportPauseReason('server_error_no_response', { error_message: message })
    task.moveTo('paused')
    options.showAutoPause(message)
  }

  // In any other status nothing happens here, and a running task goes on unless the message says
  // there was no response.
  function react(message: string): void {
    const status = task.taskStatus.value
    if (status === 'starting') {
      options.handleError(startFailure(message))
      connection.close('server_error_during_start')
    } else if (status === 'resuming') {
      failResume(message)
    } else if (status === 'running' && saysNoResponse(message)) {
      pauseForSilence(message)
    }
  }

  return function handleServerError(error: unknown): void {
    const { message, reasonCode } = parseServerError(error)
    console.warn('[TransRecord] the service reports an error:', reasonCode ?? '', message)

    // Comes before the check of the status, so a deleted task ends this way even in the middle of
    // a stop.
    if (reasonCode === 'task_deleted') {
      return options.taskEnd.endByService(reasonCode, message || t('transRecord.taskAlreadyEnded'))
    }
    // Has to precede the next check: during a stop, `task_already_completed` must settle the
    // pending request and not end the task from outside.
    if (task.taskStatus.value === 'stopping') return failStop(message, reasonCode)
    if (reasonCode === 'task_already_completed') {
      return options.taskEnd.endByService(reasonCode, t('transRecord.taskAlreadyEnded'))
    }
    const refusal = new ServiceRefusal(message || t('transRecord.resumeTaskFailed'))
    // True means the reconnection has taken the error; going on would let `failResume` handle the
    // same error a second time.
    if (options.reconnect.failAttempt(refusal, 'refused')) return
    // Silence of the recognition has stopped the sound, whoever else takes the error for its own.
    if (!options.failPendingVoiceClone() || saysNoResponse(message)) react(message)
  }
}
