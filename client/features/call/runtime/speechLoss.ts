/** Whether the line is too slow for what this side says. What can't be sent at once is lost in a call. */
import { steadyTimers } from '@/core/timers'
import { createUplinkHealth } from '@/realtime/line'
import type { CallState } from './state'

const SAMPLES_PER_MS = 16
/** A pause of the line that costs less is over before anybody could read of it. */
const NOTICEABLE_MS = 500

export function createSpeechLoss(state: CallState) {
  const health = createUplinkHealth(
    (judged) => (state.isLosingSpeech = judged === 'dropped'),
    () => performance.now(),
    steadyTimers,
  )
  let lostMs = 0

  return {
    /** Of every frame that is meant to be heard. `delayMs` is what the next one will have to wait. */
    note(samples: number, wasSent: boolean, delayMs: number): void {
      lostMs = wasSent ? 0 : lostMs + samples / SAMPLES_PER_MS
      health.sample(delayMs, lostMs > NOTICEABLE_MS)
    },
    /** No line is no slow line. The warning runs out meanwhile, unless the next one is soon as slow. */
    pause(): void {
      lostMs = 0
      health.sample(0)
    },
    forget(): void {
      lostMs = 0
      health.clear()
    },
  }
}
