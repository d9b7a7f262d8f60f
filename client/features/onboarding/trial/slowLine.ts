/**
 * The buffers on the way take sound long before the service gets it. It answers no ping here, so an ordinary
 * question, which has to wait like the sound, tells how late that arrives.
 */
import { createLatest } from '@shared/util/latest'
import { plainTimers } from '@shared/util/timers'

const ASK_EVERY_MS = 5000
const LATEST_MS = 5000

export interface SlowLineOptions {
  /** Whether anything answers within the time. */
  ask(withinMs: number): Promise<boolean>
  onSlow(): void
}

export function watchSlowLine({ ask, onSlow }: SlowLineOptions) {
  const watches = createLatest()
  let callOff: () => void = () => undefined
  let wasHeard = false

  async function check(isWatched: () => boolean): Promise<void> {
    wasHeard = false
    const askedAt = performance.now()
    const isAnswered = await ask(LATEST_MS)
    if (!isWatched()) return
    // A line that brings nothing at all is lost, and one that refuses at once is changing.
    const isSlow = !isAnswered && wasHeard && performance.now() - askedAt >= LATEST_MS
    if (isSlow) onSlow()
    else checkLater(isWatched)
  }

  function checkLater(isWatched: () => boolean): void {
    callOff()
    callOff = plainTimers.after(ASK_EVERY_MS, () => void check(isWatched))
  }

  return {
    /** From now on sound goes out. */
    start: (): void => checkLater(watches.begin()),
    hear(): void {
      wasHeard = true
    },
    stop(): void {
      callOff()
      watches.cancel()
    },
  }
}
