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
import type { TaskState } from '../state'
import { DRAIN_RESUME_TIMEOUT_MS, TOKEN_REFUSED, softDrainWaitMs } from './reconnectPolicy'
import { lostLine, type LostLine, type Recovery } from './recovery'
import type { ServerMove } from './serverMove'

export interface ReconnectOptions {
  task: TaskState
  timers: Timers
  connection: TaskConnection
  resumeAutomatically(): Promise<boolean>
  moveToNewServer: ServerMove
  pauseSpeech(): void
  releaseMicrophone(): void
  /** A phone keeps the microphone for the next try. */
  androidAudio: { isRetained(): boolean; end(release: boolean): void }
  report(name: string, properties: Record<string, unknown>): void
  reportPauseReason(reason: string, properties?: Record<string, unknown>): void
  /** The task runs again: by the person's own resume, or by itself. */
  showSuccess(isByItself: boolean): void
  /** Every try failed, the last one of this; or the user gave up. */
  showFailure(cause?: unknown): void
}

const resumeFailed = (type: TransErrorType) => taskError(type, 'transRecord.resumeTaskFailed')

export function createReconnectController(options: ReconnectOptions) {
  const { task, timers, connection, androidAudio } = options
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
    androidAudio.end(true)
    options.showFailure(error)
  }

  /** The quick way failed; the patient one takes over. */
  function failMove(error: unknown, stage: string): void {
    console.warn(`[TransRecord] moving to another server failed: ${stage}`)
    const cause = describeWebsocketDiagnosticError(error)
    options.reportPauseReason('drain_resume_failed', { drain_failure_reason: stage, ...cause })
    takeBack('server_draining_failed')
    options.reportPauseReason('server_draining_fast_reconnect_failed', cause)
    task.recover({ type: 'failed' })
  }

  /** False when no try of ours is under way: then the failure belongs to somebody else. */
  function failAttempt(error: unknown, stage: string): boolean {
    const failed = recovery.value
    if (failed?.phase === 'trying') failTry(failed.line, error, stage)
    else if (failed?.phase === 'moving') failMove(error, stage)
    else return false
    return true
  }

  function limitAttempt(stage: string): void {
    after(DRAIN_RESUME_TIMEOUT_MS, () => {
      connection.close(stage)
      failAttempt(resumeFailed(TransErrorType.NETWORK_ERROR), stage)
    })
  }

  async function attempt(resume: () => Promise<boolean>): Promise<boolean> {
    const isCurrent = hold()
    try {
      const isSent = await resume()
      if (!isCurrent()) return isSent
      if (!isSent) failAttempt(resumeFailed(TransErrorType.STATE_ERROR), 'resume_request')
      else if (androidAudio.isRetained()) limitAttempt('auto_resume_attempt_timeout')
      return isSent
    } catch (error) {
      if (isCurrent()) failAttempt(error, 'resume_request')
      throw error
    }
  }

  async function moveTask(): Promise<void> {
    const isSameMove = hold()
    task.moveTo('resuming')
    const isSamePhase = task.holdPhase()
    let stage = ''
    try {
      await options.moveToNewServer(
        () => isSameMove() && isSamePhase(),
        (next) => {
          if (!stage) limitAttempt('drain_resume_response_timeout')
          stage = next
        },
      )
    } catch (error) {
      if (isSameMove()) failAttempt(error, stage || 'drain_resume_flow_failed')
    }
  }

  function begin(now: Recovery): void {
    switch (now?.phase) {
      case 'waiting':
        return after(now.delayMs, () => task.recover({ type: 'due' }))
      case 'trying':
        console.warn(`[TransRecord] reconnecting, try ${now.line.tries} of ${now.line.allowed}`)
        // Whoever resumes by hand makes the try, and hears how it went.
        if (!now.isByHand) attempt(options.resumeAutomatically).catch(() => undefined)
        return
      case 'sentence':
        console.log(`[TransRecord] moving to another server within ${Math.round(now.waitMs / 1000)} s`)
        return after(now.waitMs, triggerDrainingReconnect)
      case 'moving':
        options.pauseSpeech()
        connection.close('server_draining')
        // What the old connection was still to bring about means nothing any more.
        if (task.taskStatus.value === 'resuming') task.moveTo('paused')
        return after(0, () => void moveTask())
    }
  }

  watch(
    recovery,
    (now, before) => {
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

  function triggerDrainingReconnect(): void {
    if (task.taskStatus.value !== 'running' || task.isReconnecting()) return
    task.recover({ type: 'move', wasRunning: true })
  }

  /** The line of a running task is lost. Told before the task pauses, so that nobody takes the pause for one that lasts. */
  function attemptAutoReconnect(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): void {
    const signIn = close.code === TOKEN_REFUSED ? 'doubted' : 'asked'
    task.recover({ type: 'lost', close, signIn: isSignInGood ? signIn : 'good' })
    void isSignInGood
      ?.catch(() => false)
      .then((isGood) => task.recover({ type: 'signInKnown', close, isGood }))
  }

  /** The task goes another way. A try that is under way is taken back, its socket included. */
  function cancelAutoReconnect(): void {
    const given = recovery.value
    if (given?.phase === 'moving') {
      options.reportPauseReason('drain_resume_cancelled')
      takeBack('drain_resume_cancelled')
    }
    if (given?.phase === 'trying') takeBack('auto_reconnect_cancelled')
    task.recover({ type: 'cancelled' })
    if (given?.phase === 'trying') options.releaseMicrophone()
    if (lostLine(given)) androidAudio.end(!isSounding())
  }

  return {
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
    /** The person's own resume takes the place of the next try. */
    resumeByHand(resume: () => Promise<boolean>): Promise<boolean> {
      task.recover({ type: 'takenOver' })
      const now = recovery.value
      return now?.phase === 'trying' && now.isByHand ? attempt(resume) : resume()
    },
    /** The service has answered; opening the microphone may take longer than an answer. */
    noteAnswer: (): void => callOff(),
    /** The task runs again, whoever resumed it. */
    confirmRunning(answer: { status: string | null }): void {
      const done = recovery.value
      task.recover({ type: 'running' })
      if (lostLine(done)) androidAudio.end(false)
      if (done?.phase === 'moving' && done.isSilent) return
      const isByItself = done?.phase === 'trying' && !done.isByHand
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
