/** Everything that brings a task back after its connection went: unplanned, or announced by the service. */
import { ref, type Ref } from 'vue'
import type { TaskCapture } from '../sound/capture'
import { createAutoReconnect, type AutoReconnect, type AutoReconnectOptions } from './autoReconnect'
import { createDrain, type Drain, type DrainOptions } from './drain'

type Shared = 'task' | 'timers' | 'connection' | 'pauseSpeech'

export interface ReconnectOptions
  extends
    Omit<AutoReconnectOptions, 'giveUpTry'>,
    Omit<
      DrainOptions,
      Shared | 'cancelAutoReconnect' | 'attemptAutoReconnect' | 'pauseRuntimeForResumeFailure' | 'onDrain'
    >,
    Pick<DrainOptions, Shared> {
  capture: TaskCapture
  /** Neither microphone nor speech. */
  quiet(): void
  /** Sound that waits in the queues belongs to the try that failed. */
  clearQueues(): void
}

export interface ReconnectController extends Omit<AutoReconnect, 'cancel'>, Omit<Drain, 'cancel'> {
  /** The next resume is not the user's doing and says nothing. */
  suppressResumeToast: Ref<boolean>
  pauseRuntimeForResumeFailure(reason?: string, properties?: Record<string, unknown>): void
  cancelAutoReconnect(): void
  abortAutoReconnect(): void
}

export function createReconnectController(options: ReconnectOptions): ReconnectController {
  const { task, capture, connection } = options
  const suppressResumeToast = ref(false)

  function pauseRuntimeForResumeFailure(reason?: string, properties: Record<string, unknown> = {}): void {
    if (reason) options.reportPauseReason(reason, properties)
    if (task.taskStatus.value === 'resuming') task.moveTo('paused')
    options.quiet()
    suppressResumeToast.value = false
  }

  const auto = createAutoReconnect({
    ...options,
    giveUpTry(reason) {
      pauseRuntimeForResumeFailure()
      capture.stop()
      options.clearQueues()
      connection.close(reason)
    },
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
    pauseRuntimeForResumeFailure,
    attemptAutoReconnect,
    cancelAutoReconnect,
    abortAutoReconnect,
  }
}
