/** Everything that brings a task back after its connection went: unplanned, or announced by the service. */
import { ref, type Ref } from 'vue'
import type { TaskCapture } from '../sound/capture'
import { createAutoReconnect, type AutoReconnect, type AutoReconnectOptions } from './autoReconnect'
import { createDrain, type Drain, type DrainOptions } from './drain'

type Shared = 'task' | 'timers' | 'connection' | 'pauseSpeech'

export interface ReconnectOptions
  extends
    Omit<AutoReconnectOptions, 'giveUpTry' | 'releaseMicrophone' | 'closeConnection'>,
    Omit<
      DrainOptions,
      Shared | 'cancelAutoReconnect' | 'attemptAutoReconnect' | 'pauseRuntimeForResumeFailure' | 'onDrain'
    >,
    Pick<DrainOptions, Shared> {
  capture: TaskCapture
  /** Neither microphone nor speech. */
  quiet(): void
}

export interface ReconnectController extends Omit<AutoReconnect, 'cancel'>, Omit<Drain, 'cancel'> {
  /** The next resume is not the user's doing and says nothing. */
  suppressResumeToast: Ref<boolean>
  pauseRuntimeForResumeFailure(reason?: string, properties?: Record<string, unknown>): void
  /** The connection is being replaced without the user, planned or not. */
  isReconnecting(): boolean
  /** Speech stops. So does the microphone, unless a reconnection will deliver what it hears. */
  quietForPause(): void
  cancelAutoReconnect(): void
  /** Answers a test that stays true until a cancel: whoever cancels wants no task to begin by itself. */
  holdUncancelled(): () => boolean
  abortAutoReconnect(): void
}

export function createReconnectController(options: ReconnectOptions): ReconnectController {
  const { task, capture, connection } = options
  const suppressResumeToast = ref(false)
  let cancels = 0

  const isReconnecting = (): boolean => auto.isAutoReconnecting.value || drain.isDrainingReconnecting.value

  function quietForPause(): void {
    if (isReconnecting() && options.waitsForResponse()) options.pauseSpeech()
    else options.quiet()
  }

  function pauseRuntimeForResumeFailure(reason?: string, properties: Record<string, unknown> = {}): void {
    if (reason) options.reportPauseReason(reason, properties)
    if (task.taskStatus.value === 'resuming') task.moveTo('paused')
    quietForPause()
    suppressResumeToast.value = false
  }

  const auto = createAutoReconnect({
    ...options,
    giveUpTry(reason) {
      pauseRuntimeForResumeFailure()
      connection.close(reason)
    },
    releaseMicrophone: capture.stop,
    closeConnection: connection.close,
  })

  const drain = createDrain({
    ...options,
    cancelAutoReconnect: auto.cancel,
    attemptAutoReconnect,
    pauseRuntimeForResumeFailure,
    onDrain: () => {
      suppressResumeToast.value = true
    },
  })

  function attemptAutoReconnect(...lost: Parameters<AutoReconnect['attemptAutoReconnect']>): void {
    drain.clearSoftDrainReconnect()
    auto.attemptAutoReconnect(...lost)
  }

  function cancelAutoReconnect(): void {
    cancels += 1
    auto.cancel()
    drain.cancel()
  }

  function abortAutoReconnect(): void {
    console.log('[TransRecord] the user gave up the reconnection')
    cancelAutoReconnect()
    options.showFailure()
  }

  return {
    ...auto,
    ...drain,
    suppressResumeToast,
    isReconnecting,
    quietForPause,
    pauseRuntimeForResumeFailure,
    attemptAutoReconnect,
    cancelAutoReconnect,
    holdUncancelled() {
      const held = cancels
      return () => cancels === held
    },
    abortAutoReconnect,
  }
}
