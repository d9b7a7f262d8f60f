/** The connection of the task is gone, and nobody here asked for it. What that means depends on the status. */
import type { SocketCloseEvent } from '@/core/events'
import { t } from '@/locales'
import { taskError, TransErrorType } from '../../notices/transError'
import {
  CLOSE_TOKEN_REJECTED,
  describeWebsocketCloseEvent,
  type MessageHandler,
  WsCloseEventCode,
} from '../../line'
import type { TaskParts } from '../parts'
import { keywordAssistantPort as keywords } from '../ports'
import { ACTIVE_TASK_STATUSES } from '../status'
import type { Reconnection } from './reconnect'
import { lostLine } from './recovery'

/** Made up here: the service has stopped the task, and may still send its last results. */
const HALTED: SocketCloseEvent = {
  code: WsCloseEventCode.NORMAL_CLOSURE,
  reason: 'halted_by_service',
  wasClean: true,
}

export function createConnectionLost(parts: TaskParts, reconnection: Reconnection) {
  const { session, connection, sound, speech, request, ending } = parts
  const { task, account, audio, dialogs, notices } = session

  function reportClose(close: SocketCloseEvent): void {
    const recovery = task.recovery.value
    const line = lostLine(recovery)
    connection.report('websocket_close', {
      ...describeWebsocketCloseEvent(close),
      task_status: task.taskStatus.value,
      task_id: task.currentTaskId.value,
      ...speech.describeVoiceClone(),
      is_auto_reconnecting: line !== null,
      auto_reconnect_current: line?.tries ?? null,
      auto_reconnect_total: line?.allowed ?? null,
      is_draining_reconnecting: recovery?.phase === 'moving',
      is_soft_drain_pending: recovery?.phase === 'sentence',
    })
  }

  /** After a refused token the words wait: the sign-in may be gone, and then the connection is not to blame. */
  function tellFailure(message: string, signInCheck?: Promise<boolean>): void {
    if (!signInCheck) return notices.fail(message)
    const isCurrent = notices.holdGeneration()
    // A task that is still there says so itself when it ends with the sign-in.
    const isOver = task.taskStatus.value === 'idle'
    void signInCheck.then(() => {
      if (isOver && !account.auth.isAuthenticated) dialogs.askToSignInAgain()
      else if (isCurrent()) notices.fail(message)
    })
  }

  function failStart(close: SocketCloseEvent, signInCheck?: Promise<boolean>): void {
    // The service may have confirmed the task already, with the microphone still opening.
    ending.giveUp(ending.endTask)
    const reason = close.reason || t('header.unknown')
    tellFailure(
      close.code === WsCloseEventCode.NORMAL_CLOSURE
        ? t('transRecord.startTaskFailed')
        : t('transRecord.connectionFailedDuringStart', { code: close.code, reason }),
      signInCheck,
    )
  }

  /** Nobody else would ever hear of this resume again. */
  function failResume(signInCheck?: Promise<boolean>): void {
    connection.reportTaskPauseReason('resume_socket_closed')
    task.moveTo('paused')
    tellFailure(t('transRecord.resumeTaskFailed'), signInCheck)
  }

  function loseRunningTask(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): void {
    const isClean = close.code === WsCloseEventCode.NORMAL_CLOSURE
    console.warn(`[TransRecord] connection closed while running: ${close.code}`)
    if (isClean) {
      connection.reportTaskPauseReason(
        'websocket_normal_close_during_running',
        describeWebsocketCloseEvent(close),
      )
    } else {
      // A phone keeps the microphone for the reconnection.
      audio.retainAndroidTaskAudioForReconnect()
      reconnection.attemptAutoReconnect(close, isSignInGood)
    }
    task.moveTo('paused')
    if (isClean) notices.warn('transRecord.pauseRecording')
  }

  /** Answers whether the close meant something to the task. */
  function handleClose(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): boolean {
    keywords.suspend()
    reportClose(close)
    speech.failPendingVoiceClone()
    const status = task.taskStatus.value
    const isBroken = close.code !== WsCloseEventCode.NORMAL_CLOSURE
    if (isBroken && (status === 'running' || status === 'pausing')) sound.loss.noteUnconfirmed()
    // Whatever the code: a reconnection would open the microphone of somebody who asked for a pause.
    if (status === 'pausing') {
      task.moveTo('paused')
      return true
    }
    if (status === 'running') {
      loseRunningTask(close, isSignInGood)
      return true
    }
    // A start or resume that is on its way to the service will tell by itself how that went.
    if (request.isAsking() || (status !== 'starting' && status !== 'resuming')) return false
    const resumeFailed = taskError(TransErrorType.NETWORK_ERROR, 'transRecord.resumeTaskFailed')
    const detail = `:${close.code}:${close.reason || 'unknown'}`
    const signInCheck = close.code === CLOSE_TOKEN_REJECTED ? isSignInGood : undefined
    if (status === 'starting') failStart(close, signInCheck)
    else if (!reconnection.failAttempt(resumeFailed, 'closed', detail)) failResume(signInCheck)
    return true
  }

  /**
   * Guards the handler of a confirmed pause or stop: it gets only those that were asked for here. At any other
   * the worker has stopped the sound, so the task can't be said to run any more.
   */
  const unlessUnasked =
    (handle: MessageHandler): MessageHandler =>
    (data) => {
      const status = task.taskStatus.value
      if (!ACTIVE_TASK_STATUSES.has(status)) return handle(data)
      if (status !== 'running') connection.close(HALTED.reason)
      handleClose(HALTED)
    }

  return { handleClose, unlessUnasked }
}
