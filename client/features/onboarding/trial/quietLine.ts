/**
 * The service answers no ping here, and says nothing to somebody who is silent. So after a while without a word an
 * ordinary question tells whether it can still be reached.
 */
import { createLatest } from '@shared/util/latest'
import { sleep } from '@shared/util/time'
import { plainTimers } from '@shared/util/timers'

const ASK_AFTER_MS = 5000
/** A word does as well as the answer. */
const LOST_AFTER_MS = 5000
const ASK_AGAIN_AFTER_MS = 1000

export interface QuietLineOptions {
  /** Whether anything answers within the time. */
  ask(withinMs: number): Promise<boolean>
  onLost(): void
}

export function watchQuietLine({ ask, onLost }: QuietLineOptions) {
  const silences = createLatest()
  let callOff: () => void = () => undefined

  function stop(): void {
    callOff()
    silences.cancel()
  }

  function hear(): void {
    stop()
    const isQuiet = silences.hold()
    callOff = plainTimers.after(ASK_AFTER_MS, async () => {
      callOff = plainTimers.after(LOST_AFTER_MS, onLost)
      // While the network changes, a question may fail at once.
      while (isQuiet() && !(await ask(LOST_AFTER_MS))) await sleep(ASK_AGAIN_AFTER_MS)
      if (isQuiet()) hear()
    })
  }

  return { hear, stop }
}
