/**
 * The service answers no ping here, and says nothing to somebody who is silent. So when nothing has come for a
 * while, an ordinary question tells whether it can still be reached: silence alone is never taken for a dead line.
 */
import { createLatest } from '@shared/util/latest'
import { sleep } from '@shared/util/time'
import { plainTimers } from '@shared/util/timers'

const QUIET_MS = 4000
const ANSWER_WITHIN_MS = 6000
const ASK_AGAIN_MS = 1000

export interface QuietLineOptions {
  /** Whether anything answers within the time. */
  ask(withinMs: number): Promise<boolean>
  onLost(): void
}

export function watchQuietLine({ ask, onLost }: QuietLineOptions) {
  const words = createLatest()
  let callOff: () => void = () => undefined

  function stop(): void {
    callOff()
    words.cancel()
  }

  function hear(): void {
    stop()
    callOff = plainTimers.after(QUIET_MS, () => void doubt())
  }

  async function doubt(): Promise<void> {
    const isQuiet = words.hold()
    const giveUpAt = performance.now() + ANSWER_WITHIN_MS
    while (isQuiet()) {
      const isAnswered = await ask(giveUpAt - performance.now())
      if (!isQuiet()) return
      if (isAnswered) return hear()
      // A question may fail at once while the network changes.
      if (performance.now() + ASK_AGAIN_MS >= giveUpAt) return onLost()
      await sleep(ASK_AGAIN_MS)
    }
  }

  return { hear, stop }
}
