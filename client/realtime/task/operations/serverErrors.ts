/** The service reports an error. What it means depends on what the task was waiting for. */
import { fieldsOf, textOf } from '@shared/util/record'
import { t } from '@/locales'
import { ServiceRefusal, TransError, TransErrorType } from '../../notices/transError'
import { errorTextOf, saysNoResponse } from '../../line'
import type { TaskParts } from '../parts'
import type { Reconnection } from '../recovery/reconnect'
import type { WsStopController } from './stop'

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

/** What went wrong, in the service's own words, and its word for machines. */
function parseServerError(error: unknown): { message: string; reasonCode?: string } {
  if (typeof error === 'string') return { message: error }
  const fields = fieldsOf(error)
  return {
    message: errorTextOf(fields) || (textOf(fields.message) ?? ''),
    reasonCode: textOf(fields.reasonCode),
  }
}

export function createServerErrors(
  { session, connection, speech, ending }: TaskParts,
  reconnection: Reconnection,
  wsStop: WsStopController,
) {
  const { task, notices, dialogs } = session

  function failStart(message: string): void {
    const isUnavailable = !message || SERVICE_UNAVAILABLE.some((text) => message.includes(text))
    ending.handleError(isUnavailable ? t('transRecord.realtimeServiceUnavailable') : message)
    connection.close('server_error_during_start')
  }

  function failResume(message: string): void {
    connection.reportTaskPauseReason('resume_server_error', { error_message: message })
    task.moveTo('paused')
    connection.close('server_error_during_resume')
    notices.fail(message || t('transRecord.resumeTaskFailed'))
  }

  function failStop(message: string, reasonCode: string | undefined): void {
    if (reasonCode !== 'task_already_completed') {
      const text = message || t('transRecord.stopTaskFailed')
      return wsStop.rejectPendingWsStopRequest(new TransError(TransErrorType.UNKNOWN_ERROR, text))
    }
    connection.close(reasonCode)
    wsStop.resolvePendingWsStopRequest()
  }

  function pauseForSilence(message: string): void {
    connection.reportTaskPauseReason('server_error_no_response', { error_message: message })
    task.moveTo('paused')
    dialogs.showAutoPause(message)
  }

  return function handleServerError(error: unknown): void {
    const { message, reasonCode } = parseServerError(error)
    console.warn('[TransRecord] the service reports an error:', reasonCode ?? '', message)

    if (reasonCode === 'task_deleted') {
      return ending.endByService(reasonCode, message || t('transRecord.taskAlreadyEnded'))
    }
    if (task.taskStatus.value === 'stopping') return failStop(message, reasonCode)
    if (reasonCode === 'task_already_completed') {
      return ending.endByService(reasonCode, t('transRecord.taskAlreadyEnded'))
    }
    const refusal = new ServiceRefusal(message || t('transRecord.resumeTaskFailed'))
    if (reconnection.failAttempt(refusal, 'refused')) return
    // A voice that was being switched on takes the error for itself. But silence of the recognition has stopped
    // the sound, whoever else takes it for its own.
    if (speech.failPendingVoiceClone() && !saysNoResponse(message)) return
    const status = task.taskStatus.value
    if (status === 'starting') failStart(message)
    else if (status === 'resuming') failResume(message)
    else if (status === 'running' && saysNoResponse(message)) pauseForSilence(message)
  }
}
