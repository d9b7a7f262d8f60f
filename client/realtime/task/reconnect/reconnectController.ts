/**
 * Does what each phase of a recovery needs: waits, tries, moves, and tells how it went. A try counts as won only
 * when the service has confirmed that the task runs again.
 */
import { watch } from 'vue'
import type { SocketCloseEvent } from '@/core/events'
import type { Timers } from '@shared/util/timers'
import {
  describeWebsocketCloseEvent,
  describeWebsocketDiagnosticError,
} from '../../socket/diagnostics/reports'
import { TransErrorType, taskError } from '../feedback/errors'
import type { TaskConnection } from '../lifecycle/connection'
import type { LinkStep } from '../lifecycle/serviceLink'
import type { PhoneTaskAudioPort } from '../phone'
import type { TaskState } from '../state'
import { FAILURE_WORDS, type AttemptFailure } from './attemptFailures'
import { DRAIN_RESUME_TIMEOUT_MS, TOKEN_REFUSED, softDrainWaitMs } from './reconnectPolicy'
import { isReplacing, type LostLine, type Recovery } from './recovery'
import type { ServerMove } from './serverMove'

export interface ReconnectOptions {
  task: TaskState
  timers: Timers
  connection: TaskConnection
  resumeAutomatically(reason: 'auto_reconnect' | 'system_notification'): Promise<boolean>
  moveToNewServer: ServerMove
  /** What was said just before still leaves on a line that works. */
  sendWaitingSound(): void
  pauseSpeech(): void
  releaseMicrophone(): void
  /** A phone keeps the microphone for as long as the line is being replaced. */
  androidAudio: { isRetained(): boolean; end(release: boolean): void }
  phone: Pick<PhoneTaskAudioPort, 'closeSession' | 'rollBack'>
  report(name: string, properties: Record<string, unknown>): void
  reportPauseReason(reason: string, properties?: Record<string, unknown>): void
  /** The task runs again: by the person's own resume, or by itself. */
  showSuccess(isByItself: boolean): void
  /** Every try failed, the last one of this; or the user gave up. */
  showFailure(cause?: unknown): void
}

const resumeFailed = (type: TransErrorType) => taskError(type, 'transRecord.resumeTaskFailed')

export function createReconnectController(options: ReconnectOptions) {
  const { task, timers, connection, phone, androidAudio } = options
  const { recovery } = task
  /** Each phase has one timer at a time, and takes it along when it ends. */
  let callOff = (): void => {}

  function after(ms: number, run: () => void): void {
    callOff()
    callOff = timers.after(ms, run)
  }

  function hold(): () => boolean {
    const held = recovery.value
    return () => recovery.value === held
  }

  const isSounding = (): boolean => ['running', 'resuming'].includes(task.taskStatus.value)

  /** Back to a paused task without a connection. What is said goes on being kept while a try will follow. */
  function takeBack(reason: string): void {
    if (isSounding()) task.moveTo('paused')
    connection.close(reason)
    phone.closeSession()
  }

  const describeTry = (line: LostLine) => ({
    ...describeWebsocketCloseEvent(line.close, 'trigger_close'),
    task_id: task.currentTaskId.value,
    task_status: 'paused',
    retry_count: line.tries,
    retry_total: line.allowed,
  })

  function failTry(line: LostLine, error: unknown, stage: string): void {
    takeBack('auto_resume_failed')
    task.recover({ type: 'failed' })
    const next = recovery.value
    const cause = describeWebsocketDiagnosticError(error)
    options.report('websocket_auto_reconnect_fail', {
      ...describeTry(line),
      failure_stage: stage,
      has_more_retries: next !== null,
      next_retry_delay_ms: next?.phase === 'waiting' ? next.delayMs : null,
      final_failure: next === null,
      ...cause,
    })
    if (next) return
    options.reportPauseReason('auto_reconnect_exhausted', { ...describeTry(line), ...cause })
    options.releaseMicrophone()
    void phone.rollBack()
    options.showFailure(error)
  }

  /** The quick way failed; the patient one takes over. */
  function failMove(error: unknown, reason: string): void {
    console.warn(`[TransRecord] moving to another server failed: ${reason}`)
    const cause = describeWebsocketDiagnosticError(error)
    options.reportPauseReason('drain_resume_failed', { drain_failure_reason: reason, ...cause })
    takeBack(reason)
    options.reportPauseReason('server_draining_fast_reconnect_failed', cause)
    task.recover({ type: 'failed' })
  }

  function failRepetition(error: unknown, reason: string): void {
    options.reportPauseReason(reason, describeWebsocketDiagnosticError(error))
    takeBack(reason)
    task.recover({ type: 'failed' })
  }

  /**
   * False when no attempt of ours is under way: then the failure belongs to somebody else. `detail` says more
   * about a move that failed.
   */
  function failAttempt(error: unknown, failure: AttemptFailure, detail = ''): boolean {
    const failed = recovery.value
    const { resuming, moving } = FAILURE_WORDS[failure]
    if (failed?.phase === 'trying') failTry(failed.line, error, resuming)
    else if (failed?.phase === 'repeating') failRepetition(error, resuming)
    else if (failed?.phase === 'moving') failMove(error, moving + detail)
    else return false
    return true
  }

  function limitAttempt(reason: string): void {
    after(DRAIN_RESUME_TIMEOUT_MS, () => {
      connection.close(reason)
      failAttempt(resumeFailed(TransErrorType.NETWORK_ERROR), 'noAnswer')
    })
  }

  async function resumeTask(reason: 'auto_reconnect' | 'system_notification'): Promise<void> {
    const isCurrent = hold()
    try {
      const isSent = await options.resumeAutomatically(reason)
      if (!isCurrent()) return
      if (!isSent) failAttempt(resumeFailed(TransErrorType.STATE_ERROR), 'request')
      else if (androidAudio.isRetained()) limitAttempt('auto_resume_attempt_timeout')
    } catch (error) {
      if (isCurrent()) failAttempt(error, 'request')
    }
  }

  async function moveTask(): Promise<void> {
    const isSameMove = hold()
    task.moveTo('resuming')
    const isSamePhase = task.holdPhase()
    let step: LinkStep | 'request' = 'request'
    try {
      await options.moveToNewServer(
        () => isSameMove() && isSamePhase(),
        (next) => {
          if (step === 'request') limitAttempt('drain_resume_response_timeout')
          step = next
        },
      )
    } catch (error) {
      if (isSameMove()) failAttempt(error, step)
    }
  }

  function begin(now: Recovery): void {
    switch (now?.phase) {
      case 'waiting':
        return after(now.delayMs, tryNow)
      case 'trying':
        console.warn(`[TransRecord] reconnecting, try ${now.line.tries} of ${now.line.allowed}`)
        return void resumeTask('auto_reconnect')
      case 'sentence':
        console.log(`[TransRecord] moving to another server within ${Math.round(now.waitMs / 1000)} s`)
        return after(now.waitMs, triggerDrainingReconnect)
      case 'moving':
        options.pauseSpeech()
        options.sendWaitingSound()
        connection.close('server_draining')
        return after(0, () => void moveTask())
      case 'repeating':
        // What the old connection was still to bring about means nothing any more.
        takeBack('model_fallback_reconnect')
        return after(0, () => void resumeTask('system_notification'))
    }
  }

  watch(
    recovery,
    (now, before) => {
      if (isReplacing(before) && !isReplacing(now)) androidAudio.end(!isSounding())
      // The wait for a try goes on when the sign-in turns out to be good meanwhile.
      if (now?.phase === 'waiting' && before?.phase === 'waiting' && now.line === before.line) return
      callOff()
      begin(now)
    },
    { flush: 'sync' },
  )
  watch(
    task.taskStatus,
    () => {
      if (recovery.value?.phase === 'sentence') task.recover({ type: 'cancelled' })
    },
    { flush: 'sync' },
  )

  /** Whoever can't wait for the next try hastens it. */
  function tryNow(): void {
    task.recover({ type: 'due' })
  }

  function triggerDrainingReconnect(): void {
    if (task.taskStatus.value !== 'running' || task.isReconnecting()) return
    task.recover({ type: 'move' })
  }

  /** The line of a running task is lost. Told before the task pauses, so that nobody takes the pause for one that lasts. */
  function attemptAutoReconnect(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): void {
    const signIn = close.code === TOKEN_REFUSED ? 'doubted' : 'asked'
    task.recover({ type: 'lost', close, signIn: isSignInGood ? signIn : 'good' })
    void isSignInGood
      ?.catch(() => false)
      .then((isGood) => task.recover({ type: 'signInKnown', close, isGood }))
  }

  /** The task goes another way. An attempt that is under way is taken back, its socket included. */
  function cancelAutoReconnect(): void {
    const phase = recovery.value?.phase
    const isResuming = phase === 'trying' || phase === 'repeating'
    if (phase === 'moving') {
      options.reportPauseReason('drain_resume_cancelled')
      takeBack('drain_resume_cancelled')
    }
    if (isResuming) takeBack('auto_reconnect_cancelled')
    task.recover({ type: 'cancelled' })
    if (isResuming) options.releaseMicrophone()
  }

  return {
    tryNow,
    triggerDrainingReconnect,
    attemptAutoReconnect,
    cancelAutoReconnect,
    failAttempt,
    /** The next finished sentence moves the task, at the latest the end of the wait does. */
    armSoftDrainReconnect(notification: unknown): void {
      if (task.taskStatus.value !== 'running') return
      task.recover({ type: 'moveSoon', waitMs: softDrainWaitMs(notification) })
    },
    abortAutoReconnect(): void {
      console.log('[TransRecord] the user gave up the reconnection')
      cancelAutoReconnect()
      options.showFailure()
    },
    /** The service has answered; opening the microphone may take longer than an answer. */
    noteAnswer: (): void => callOff(),
    /** The task runs again, whoever resumed it. */
    confirmRunning(answer: { status: string | null }): void {
      const done = recovery.value
      task.recover({ type: 'running' })
      // Nobody has noticed that the task moved.
      if (done?.phase === 'moving') return
      const isByItself = done?.phase === 'trying'
      if (isByItself) {
        options.report('websocket_auto_reconnect_success', {
          ...describeTry(done.line),
          resume_response_status: answer.status,
          result: 'resume_response_running',
        })
      }
      options.showSuccess(isByItself)
    },
  }
}

export type ReconnectController = ReturnType<typeof createReconnectController>
