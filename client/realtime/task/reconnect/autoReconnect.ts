/**
 * Replaces a lost connection by itself: a few tries with growing pauses. A try counts as won only when
 * the service has confirmed that the task runs again.
 */
import { ref } from 'vue'
import type { SocketCloseEvent } from '@/core/events'
import {
  describeWebsocketCloseEvent,
  describeWebsocketDiagnosticError,
} from '../../socket/diagnostics/reports'
import type { Timers } from '@shared/util/timers'
import { TransErrorType, taskError } from '../feedback/errors'
import type { TaskState } from '../state'
import {
  AUTO_RECONNECT_POLICY,
  DRAIN_RESUME_TIMEOUT_MS,
  TOKEN_REFUSED,
  allowedTries,
  retryDelayMs,
} from './reconnectPolicy'

export type AttemptContext = Record<string, unknown>

export interface AutoReconnectOptions {
  task: TaskState
  timers: Timers
  resumeTransTask(): Promise<boolean>
  invalidateResumeAttempt(): void
  /** Phones that hold the connection elsewhere learn of success by the resume itself. */
  waitsForResponse(): boolean
  /** Back to a paused task with a closed socket. What is said goes on being kept. */
  giveUpTry(reason: string): void
  /** No try will follow. */
  releaseMicrophone(): void
  closeConnection(reason: string): void
  androidAudio: { isRetained(): boolean; end(release: boolean): void }
  report(name: string, properties: Record<string, unknown>): void
  reportPauseReason(reason: string, properties: Record<string, unknown>): void
  showSuccess(): void
  /** Every try failed, the last one of this; or the user gave up. */
  showFailure(cause?: unknown): void
}

interface Run {
  isCurrent: () => boolean
  close: SocketCloseEvent
  isSignInGood: Promise<boolean> | undefined
  tries: number
  allowed: number
}

export function createAutoReconnect(options: AutoReconnectOptions) {
  const { task, timers, androidAudio } = options
  const isAutoReconnecting = ref(false)
  const autoReconnectInfo = ref<{ current: number; total: number } | null>(null)
  /** The service refused the token: whether the network is to blame is not known yet. */
  const isSignInInDoubt = ref(false)
  let generation = 0
  let cancelRetry: (() => void) | null = null
  let cancelDeadline: (() => void) | null = null
  let waiting: { resolve: () => void; reject: (error: Error) => void } | null = null
  let context: AttemptContext | null = null
  let failureStage = ''
  /** A resume of ours is on its way. */
  let isTrying = false

  const isPaused = (): boolean => task.taskStatus.value === 'paused'
  const isSounding = (): boolean => ['running', 'resuming'].includes(task.taskStatus.value)
  const overtaken = () => taskError(TransErrorType.STATE_ERROR, 'transRecord.resumeTaskFailed')

  function clearAutoResumeAttemptDeadline(): void {
    cancelDeadline?.()
    cancelDeadline = null
  }

  /** Whatever an earlier run still waits for means nothing any more. */
  function startGeneration(): number {
    generation += 1
    cancelRetry?.()
    cancelRetry = null
    clearAutoResumeAttemptDeadline()
    waiting?.reject(overtaken())
    waiting = null
    context = null
    isTrying = false
    isSignInInDoubt.value = false
    return generation
  }

  /** Ends the reconnection without a word and without touching the task. */
  function end(): void {
    startGeneration()
    isAutoReconnecting.value = false
    autoReconnectInfo.value = null
    androidAudio.end(!isSounding())
  }

  function resolveAutoResume(): void {
    const answered = waiting
    waiting = null
    answered?.resolve()
    // Resumed by hand while the next try was due: nothing is left to do.
    if (!isTrying && isAutoReconnecting.value) end()
  }

  function failAutoResume(error: Error, stage = 'resume_response_socket_closed'): boolean {
    const failed = waiting
    if (!failed) return false
    waiting = null
    failureStage = stage
    failed.reject(error)
    return true
  }

  function startDeadline(): void {
    if (!waiting || !androidAudio.isRetained()) return
    cancelDeadline = timers.after(DRAIN_RESUME_TIMEOUT_MS, () => {
      cancelDeadline = null
      options.invalidateResumeAttempt()
      options.closeConnection('auto_resume_attempt_timeout')
      failAutoResume(
        taskError(TransErrorType.NETWORK_ERROR, 'transRecord.resumeTaskFailed'),
        'resume_attempt_timeout',
      )
    })
  }

  async function resume(): Promise<void> {
    const isSent = await options.resumeTransTask()
    if (!isSent) throw overtaken()
    startDeadline()
  }

  function waitForResponse(): Promise<void> {
    if (!options.waitsForResponse()) return Promise.resolve()
    return new Promise((resolve, reject) => {
      waiting = { resolve, reject }
    })
  }

  function describe(run: Run): AttemptContext {
    return {
      ...describeWebsocketCloseEvent(run.close, 'trigger_close'),
      task_id: task.currentTaskId.value,
      task_status: task.taskStatus.value,
      retry_count: run.tries,
      retry_total: run.allowed,
    }
  }

  function schedule(run: Run, delayMs: number): void {
    cancelRetry = timers.after(delayMs, () => {
      cancelRetry = null
      void tryOnce(run)
    })
  }

  /** The sign-in is asked about once. False when this run is over. */
  async function mayTry(run: Run): Promise<boolean> {
    if (run.tries === 0 && run.isSignInGood) {
      const isGood = await run.isSignInGood
      if (!run.isCurrent()) return false
      if (!isGood) {
        end()
        return false
      }
    }
    // Resumed or ended another way.
    if (isPaused()) return true
    end()
    return false
  }

  async function tryOnce(run: Run): Promise<void> {
    if (!(await mayTry(run))) return
    run.tries += 1
    autoReconnectInfo.value = { current: run.tries, total: run.allowed }
    console.warn(`[TransRecord] reconnecting, try ${run.tries} of ${run.allowed}`)
    const attempt = describe(run)
    context = attempt
    failureStage = 'resume_request'
    isTrying = true
    try {
      await Promise.all([waitForResponse(), resume()])
      if (!run.isCurrent()) return
      // Where nobody waited for the service's answer, that answer is still to be reported with this try.
      const unreported = options.waitsForResponse() ? null : context
      end()
      context = unreported && { ...unreported, result: 'resume_request_sent' }
      options.showSuccess()
    } catch (error) {
      if (run.isCurrent()) handleFailure(run, attempt, error)
    }
  }

  function handleFailure(run: Run, attempt: AttemptContext, error: unknown): void {
    clearAutoResumeAttemptDeadline()
    waiting = null
    context = null
    isTrying = false
    if (options.waitsForResponse()) options.giveUpTry('auto_resume_failed')
    const delayMs = retryDelayMs(run.tries, run.allowed)
    const cause = describeWebsocketDiagnosticError(error)
    options.report('websocket_auto_reconnect_fail', {
      ...attempt,
      failure_stage: failureStage,
      has_more_retries: delayMs !== null,
      next_retry_delay_ms: delayMs,
      final_failure: delayMs === null,
      ...cause,
    })
    if (delayMs !== null) return schedule(run, delayMs)
    options.reportPauseReason('auto_reconnect_exhausted', { ...attempt, ...cause })
    end()
    if (options.waitsForResponse()) options.releaseMicrophone()
    options.showFailure(error)
  }

  function attemptAutoReconnect(close: SocketCloseEvent, isSignInGood?: Promise<boolean>): void {
    const ownGeneration = startGeneration()
    const run: Run = {
      isCurrent: () => ownGeneration === generation,
      close,
      isSignInGood: isSignInGood?.catch(() => false),
      tries: 0,
      allowed: allowedTries(close.code),
    }
    isAutoReconnecting.value = true
    autoReconnectInfo.value = { current: 0, total: run.allowed }
    schedule(run, AUTO_RECONNECT_POLICY.baseDelayMs)
    if (close.code !== TOKEN_REFUSED || !run.isSignInGood) return
    isSignInInDoubt.value = true
    void run.isSignInGood.then((isGood) => {
      if (isGood && run.isCurrent()) isSignInInDoubt.value = false
    })
  }

  /** The task goes another way. A try that is under way is taken back, its socket included. */
  function cancel(): void {
    const wasTrying = isTrying
    end()
    if (!wasTrying) return
    options.invalidateResumeAttempt()
    options.giveUpTry('auto_reconnect_cancelled')
    options.releaseMicrophone()
  }

  return {
    isAutoReconnecting,
    autoReconnectInfo,
    isSignInInDoubt,
    attemptAutoReconnect,
    cancel,
    resolveAutoResume,
    failAutoResume,
    clearAutoResumeAttemptDeadline,
    getAutoReconnectDiagnosticContext: (): AttemptContext | null => context,
    clearAutoReconnectDiagnosticContext: (): void => {
      context = null
    },
  }
}

export type AutoReconnect = ReturnType<typeof createAutoReconnect>
