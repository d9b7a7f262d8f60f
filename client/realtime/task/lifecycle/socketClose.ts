/** The connection of the task is gone, and nobody here asked for it. What that means depends on the status. */
import { t } from '@/locales'
import type { SocketCloseEvent } from '@/core/events'
import { describeWebsocketCloseEvent } from '../../socket/diagnostics/reports'
import { CLOSE_TOKEN_REJECTED, WsCloseEventCode } from '../../socket/protocol'
import { TransErrorType, taskError } from '../feedback/errors'
import type { TaskNotices } from '../feedback/notices'
import type { ReconnectController } from '../reconnect/reconnectController'
import { lostLine } from '../reconnect/recovery'
import type { TaskState } from '../state'

export interface SocketCloseOptions {
  task: TaskState
  reconnect: Pick<ReconnectController, 'attemptAutoReconnect' | 'failAttempt'>
  /** A start or resume is on its way to the service, and will tell by itself how that went. */
  isAsking(): boolean
  isSignedIn(): boolean
  askToSignInAgain(): void
  noteUnconfirmedSound(): void
  /** A phone keeps the microphone for the reconnection. */
  retainAudioForReconnect(): void
  endTask(): void
  suspendKeywords(): void
  failPendingVoiceClone(): boolean
  describeVoiceClone(): Record<string, unknown>
  notices: TaskNotices
  report(name: string, properties: Record<string, unknown>): void
  reportPauseReason(reason: string, properties?: Record<string, unknown>): void
}

export function createSocketClose(options: SocketCloseOptions) {
  const { task, reconnect, notices } = options

  function reportClose(close: SocketCloseEvent): void {
    const recovery = task.recovery.value
    const line = lostLine(recovery)
    options.report('websocket_close', {
      ...describeWebsocketCloseEvent(close),
      task_status: task.taskStatus.value,
      task_id: task.currentTaskId.value,
      ...options.describeVoiceClone(),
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
      if (isOver && !options.isSignedIn()) options.askToSignInAgain()
      else if (isCurrent()) notices.fail(message)
    })
  }

  function failStart(close: SocketCloseEvent, signInCheck?: Promise<boolean>): void {
    // The service may have confirmed the task already, with the microphone still opening.
    options.endTask()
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
    options.reportPauseReason('resume_socket_closed')
    task.moveTo('paused')
    tellFailure(t('transRecord.resumeTaskFailed'), signInCheck)
  }

  function loseRunningTask(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): void {
    const isClean = close.code === WsCloseEventCode.NORMAL_CLOSURE
    console.warn(`[TransRecord] connection closed while running: ${close.code}`)
    if (isClean) {
      options.reportPauseReason('websocket_normal_close_during_running', describeWebsocketCloseEvent(close))
    } else {
      options.retainAudioForReconnect()
      reconnect.attemptAutoReconnect(close, isSignInGood)
    }
    task.moveTo('paused')
    if (isClean) notices.warn('transRecord.pauseRecording')
  }

  /** Answers whether the close meant something to the task. */
  return function checkAutoPauseOnWebsocketClose(
    close: SocketCloseEvent,
    isSignInGood?: Promise<boolean>,
  ): boolean {
    options.suspendKeywords()
    reportClose(close)
    options.failPendingVoiceClone()
    const status = task.taskStatus.value
    const isBroken = close.code !== WsCloseEventCode.NORMAL_CLOSURE
    if (isBroken && (status === 'running' || status === 'pausing')) options.noteUnconfirmedSound()
    // Whatever the code: a reconnection would open the microphone of somebody who asked for a pause.
    if (status === 'pausing') {
      task.moveTo('paused')
      return true
    }
    if (status === 'running') {
      loseRunningTask(close, isSignInGood)
      return true
    }
    if (options.isAsking() || (status !== 'starting' && status !== 'resuming')) return false
    const resumeFailed = taskError(TransErrorType.NETWORK_ERROR, 'transRecord.resumeTaskFailed')
    const detail = `:${close.code}:${close.reason || 'unknown'}`
    const signInCheck = close.code === CLOSE_TOKEN_REJECTED ? isSignInGood : undefined
    if (status === 'starting') failStart(close, signInCheck)
    else if (!reconnect.failAttempt(resumeFailed, 'closed', detail)) failResume(signInCheck)
    return true
  }
}
