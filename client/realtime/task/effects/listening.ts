/** A paused task neither listens nor speaks. */
import { watch } from 'vue'
import type { TaskState } from '../state'

export interface ListeningOptions {
  task: TaskState
  pauseCapture(): void
  pauseSpeech(): void
}

export function watchListening({ task, ...options }: ListeningOptions): void {
  const isPaused = (): boolean => task.taskStatus.value === 'paused'

  watch(isPaused, (isNow) => isNow && options.pauseSpeech(), { flush: 'sync' })
  // A line that is being replaced will deliver what the microphone hears meanwhile.
  watch(
    () => isPaused() && task.speechGate.value !== 'holding',
    (isResting) => isResting && options.pauseCapture(),
    { flush: 'sync' },
  )
}
