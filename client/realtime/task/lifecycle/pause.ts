/**
 * Pausing: the service is asked, answers, and closes the connection itself; only the close completes
 * the pause. If it stays silent, the pause is completed here after a few seconds.
 */
import { fieldsOf } from '@shared/util/record'
import { t } from '@/locales'
import type { Timers } from '@shared/util/timers'
import { TransError, TransErrorType, taskError } from '../feedback/errors'
import { createPhaseLimit } from './phaseLimit'
import type { PhoneTaskAudioPort } from '../phone'
import type { KeywordAssistantPort } from '../ports'
import { taskIdOf } from '../requests/response'
import type { AudioEvidence } from '../sound/audioEvidence'
import type { TaskState } from '../state'
import { answerTo } from '../status'
import type { PauseTaskOptions } from '../types'
import type { TaskConnection } from './connection'

const PAUSE_TIMEOUT_MS = 5000
/**
 * With this reason a pause leaves a pending phone start alone and suspends the keyword assistant,
 * where other pauses end its interaction.
 */
const SOURCE_SWITCH = 'ios_audio_source_switch'

export interface PauseOptions {
  task: TaskState
  connection: TaskConnection
  sendPause(): boolean
  startPauseTimeout(): void
  /** Neither microphone nor speech. */
  quiet(): void
  /** What was said just before the press still leaves. */
  sendWaitingSound(): void
  evidence: AudioEvidence
  phone: PhoneTaskAudioPort
  keywords: Pick<KeywordAssistantPort, 'suspend' | 'endInteraction'>
  cancelAutoReconnect(): void
  reportPauseReason(reason: string, properties?: Record<string, unknown>): void
  handleError(message: string): void
}

/**
 * The limit is dropped at every change of status, so `startPauseTimeout` has to be called after
 * the move to `pausing`; called before it, the limit would be cancelled by that very move.
 */
export function createPauseTimeout(options: {
  timers: Timers
  task: TaskState
  noteUnconfirmedSound(): void
  reportPauseReason(reason: string): void
}) {
  const { task, reportPauseReason } = options
  const limit = createPhaseLimit(task, options.timers)

  function startPauseTimeout(): void {
    limit.set(PAUSE_TIMEOUT_MS, () => {
      if (task.taskStatus.value !== 'pausing') return
      console.warn('[TransRecord] the service did not complete the pause')
      reportPauseReason('pause_request_timeout')
      options.noteUnconfirmedSound()
      task.moveTo('paused')
    })
  }

  return { startPauseTimeout, clearPauseTimeout: limit.clear }
}

export function createPause(options: PauseOptions) {
  const { task, phone, connection, evidence } = options

  async function pauseOnPhone(): Promise<true> {
    task.moveTo('pausing')
    options.startPauseTimeout()
    try {
      await phone.pause()
    } catch (error) {
      // The timeout or an answer may have completed the pause while the phone was working. Only a
      // task that is still `pausing` goes back to `running`, which also drops the limit.
      if (task.taskStatus.value === 'pausing') task.moveTo('running')
      throw error
    }
    return true
  }

  // With no connection there is neither an answer nor a close to wait for, so the task skips
  // `pausing`.
  function pauseWithoutConnection(): true {
    console.warn('[TransRecord] pausing without a connection')
    evidence.end('pause_without_websocket')
    task.moveTo('paused')
    return true
  }

  async function pause(request: PauseTaskOptions): Promise<true> {
    if (request.reason !== SOURCE_SWITCH) await phone.abortPendingStart()
    options.cancelAutoReconnect()
    // The status is read after the wait above, since it may have changed in the meantime.
    const answer = answerTo('pause', task.taskStatus.value)
    // A pause with nothing left to do counts as a success, though a planned reconnection has been
    // called off by then.
    if (answer === 'done') return true
    if (answer !== 'go') throw taskError(TransErrorType.STATE_ERROR, answer)
    if (request.reason === SOURCE_SWITCH) options.keywords.suspend()
    else options.keywords.endInteraction()
    if (request.reason) options.reportPauseReason(request.reason, request.properties)
    if (phone.isActive()) return await pauseOnPhone()
    if (!connection.isConnected()) return pauseWithoutConnection()

    // Waiting sound goes out ahead of the request, so that it reaches the service before the pause
    // does.
    options.sendWaitingSound()
    task.moveTo('pausing')
    // False means that the request did not leave. No answer would follow, so the task returns to
    // `running` and the caller gets an error.
    if (!options.sendPause()) {
      task.moveTo('running')
      throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.pauseTaskFailed')
    }
    options.startPauseTimeout()
    return true
  }

  // Errors that already carry a message for the user pass unchanged; others are logged and
  // replaced by a general one.
  async function pauseTransTask(request: PauseTaskOptions = {}): Promise<true> {
    try {
      return await pause(request)
    } catch (error) {
      if (error instanceof TransError) throw error
      console.error('[TransRecord] pause failed:', error instanceof Error ? error.stack : typeof error)
      throw taskError(TransErrorType.UNKNOWN_ERROR, 'transRecord.pauseTaskFailed')
    }
  }

  function handlePauseResponse(data: unknown): void {
    const { taskId, status } = fieldsOf(data)
    // The null check comes first because an id that reads as null would otherwise match when there
    // is no current task.
    if (task.currentTaskId.value === null || taskIdOf(taskId) !== task.currentTaskId.value) return
    if (task.taskStatus.value !== 'pausing') return
    if (status !== 'paused') {
      options.handleError(t('transRecord.pauseFailedInvalidState'))
      connection.close('pause_failed_invalid_state')
      return
    }
    evidence.end('pause')
    options.quiet()
    // On the phone the answer completes the pause. Elsewhere the limit starts over to wait for the
    // close: an answer after 4000 ms moves the end of waiting to 9000 ms.
    if (phone.isActive()) task.moveTo('paused')
    else options.startPauseTimeout()
  }

  return { pauseTransTask, handlePauseResponse }
}
