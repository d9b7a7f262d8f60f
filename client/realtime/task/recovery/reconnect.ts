/**
 * Does what each phase of a recovery needs: waits, tries, moves, and tells how it went. A try counts as won only
 * when the service has confirmed that the task runs again.
 */
import { watch } from 'vue'
import type { SocketCloseEvent } from '@/core/events'
import { ServiceRefusal, taskError, TransError, TransErrorType } from '../../notices/transError'
import { CLOSE_TOKEN_REJECTED, describeWebsocketDiagnosticError } from '../../line'
import type { RequestStep } from '../connection/request'
import type { TaskParts } from '../parts'
import { phoneTaskAudioPort as phone } from '../phonePort'
import { createReconnectReports, FAILURE_WORDS, type AttemptFailure } from './reconnectReports'
import { isReplacing, type LostLine, type Recovery } from './recovery'

/** Also of one automatic try while a phone keeps the microphone for it. */
const DRAIN_RESUME_TIMEOUT_MS = 12_000

type ResumeReason = 'auto_reconnect' | 'system_notification'

const resumeFailed = (type: TransErrorType) => taskError(type, 'transRecord.resumeTaskFailed')

export function createReconnectController(
  { session, connection, sound, speech, request }: TaskParts,
  resume: (mode: 'preserve', operation: 'automatic_resume', reason: ResumeReason) => Promise<boolean>,
) {
  const { task, timers, audio, notices } = session
  const { recovery } = task
  const reports = createReconnectReports(task, connection)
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
  function pauseRuntimeForResumeFailure(reason: string): void {
    if (isSounding()) task.moveTo('paused')
    connection.close(reason)
    phone.closeSession()
  }

  /** Every try failed, the last one of this; or the user gave up. */
  function showReconnectFailedPauseModal(cause?: unknown): void {
    // The line may be back, and only the microphone gone, or the service unwilling.
    const isDeviceGone = cause instanceof TransError && cause.type === TransErrorType.DEVICE_ERROR
    const isLineGood = isDeviceGone || cause instanceof ServiceRefusal
    session.dialogs.showAutoPause(
      isLineGood ? cause.message : notices.text('transRecord.reconnectFailedReason'),
    )
  }

  function failTry(line: LostLine, error: unknown, stage: string): void {
    pauseRuntimeForResumeFailure('auto_resume_failed')
    task.recover({ type: 'failed' })
    reports.tryFailed(line, error, stage, recovery.value)
    if (recovery.value) return
    sound.capture.stop()
    void phone.rollBack()
    showReconnectFailedPauseModal(error)
  }

  /** The quick way failed; the patient one takes over. */
  function failMove(error: unknown, reason: string): void {
    console.warn(`[TransRecord] moving to another server failed: ${reason}`)
    const cause = describeWebsocketDiagnosticError(error)
    connection.reportTaskPauseReason('drain_resume_failed', { drain_failure_reason: reason, ...cause })
    pauseRuntimeForResumeFailure(reason)
    connection.reportTaskPauseReason('server_draining_fast_reconnect_failed', cause)
    task.recover({ type: 'failed' })
  }

  function failRepetition(error: unknown, reason: string): void {
    connection.reportTaskPauseReason(reason, describeWebsocketDiagnosticError(error))
    pauseRuntimeForResumeFailure(reason)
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

  async function resumeTask(reason: ResumeReason): Promise<void> {
    const isCurrent = hold()
    try {
      const isSent = await resume('preserve', 'automatic_resume', reason)
      if (!isCurrent()) return
      if (!isSent) failAttempt(resumeFailed(TransErrorType.STATE_ERROR), 'request')
      else if (audio.isAndroidReconnectAudioRetained()) limitAttempt('auto_resume_attempt_timeout')
    } catch (error) {
      if (isCurrent()) failAttempt(error, 'request')
    }
  }

  /** A new launch, a new connection, and `resume` on it, while the sound goes on. */
  async function reachNewServer(owns: () => boolean, onStep: (step: RequestStep) => void): Promise<void> {
    await sound.validateAudio({ isWanted: owns })
    if (!owns()) return
    session.workspace.ensureCurrentTaskAccountContextLocked()
    const launch = await request.resolveLaunch(owns)
    if (!owns()) return
    await request.ask({ action: 'resume', data: () => request.messages.drainResume(launch), owns, onStep })
  }

  async function moveTask(): Promise<void> {
    const isSameMove = hold()
    const isSamePhase = task.holdPhase()
    let step: RequestStep | 'request' = 'request'
    try {
      await reachNewServer(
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
        speech.pauseAll()
        // What was said just before still leaves on a line that works.
        sound.uplink.flushShort()
        connection.close('server_draining')
        // At once, so that the next frame waits for the new line.
        task.moveTo('resuming')
        return after(0, () => void moveTask())
      case 'repeating':
        // What the old connection was still to bring about means nothing any more.
        pauseRuntimeForResumeFailure('model_fallback_reconnect')
        return after(0, () => void resumeTask('system_notification'))
    }
  }

  watch(
    recovery,
    (now, before) => {
      // A phone keeps the microphone for as long as the line is being replaced.
      if (isReplacing(before) && !isReplacing(now)) audio.endAndroidReconnectAudioRetention(!isSounding())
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

  /** The task goes another way. An attempt that is under way is taken back, its socket included. */
  function cancelAutoReconnect(): void {
    const phase = recovery.value?.phase
    const isResuming = phase === 'trying' || phase === 'repeating'
    if (phase === 'moving') {
      connection.reportTaskPauseReason('drain_resume_cancelled')
      pauseRuntimeForResumeFailure('drain_resume_cancelled')
    }
    if (isResuming) pauseRuntimeForResumeFailure('auto_reconnect_cancelled')
    task.recover({ type: 'cancelled' })
    if (isResuming) sound.capture.stop()
  }

  return {
    tryNow,
    triggerDrainingReconnect,
    cancelAutoReconnect,
    failAttempt,
    /** The line of a running task is lost. Told before the task pauses, so that nobody takes the pause for one that lasts. */
    attemptAutoReconnect(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): void {
      const signIn = close.code === CLOSE_TOKEN_REJECTED ? 'doubted' : 'asked'
      task.recover({ type: 'lost', close, signIn: isSignInGood ? signIn : 'good' })
      void isSignInGood
        ?.catch(() => false)
        .then((isGood) => task.recover({ type: 'signInKnown', close, isGood }))
    },
    abortAutoReconnect(): void {
      console.log('[TransRecord] the user gave up the reconnection')
      cancelAutoReconnect()
      showReconnectFailedPauseModal()
    },
    /** The service has answered; opening the microphone may take longer than an answer. */
    noteAnswer: (): void => callOff(),
    /** The task runs again, whoever resumed it. */
    confirmRunning(answer: { status: string | null }): void {
      const done = recovery.value
      task.recover({ type: 'running' })
      // Nobody has noticed that the task moved.
      if (done?.phase === 'moving') return
      if (done?.phase !== 'trying') return notices.success('transRecord.resumeRecording')
      reports.trySucceeded(done.line, answer.status)
      if (!sound.loss.tell()) notices.success('transRecord.autoReconnectSuccess')
    },
  }
}

export type Reconnection = ReturnType<typeof createReconnectController>
