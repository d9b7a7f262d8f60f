import type { Timers } from '@shared/util/timers'

const TICK_MS = 1000
/** No busy page keeps a timer waiting for so long. */
const ASLEEP_FROM_MS = 10_000

/**
 * Tells for how long the machine slept, once it is awake. Only the wall clock goes on meanwhile on every system.
 * The answer ends the watch, and still tells of a sleep that nobody has noticed yet.
 */
export function watchSleep(timers: Timers, onWake: (asleepMs: number) => void): () => void {
  let awakeAt = Date.now()
  function look(): void {
    const asleepMs = Date.now() - awakeAt
    awakeAt = Date.now()
    if (asleepMs >= ASLEEP_FROM_MS) onWake(asleepMs)
  }
  /** The browser's question whether to leave stops the page for as long as it stands, and the sound flows on. */
  function skipQuestion(): void {
    awakeAt = Number.POSITIVE_INFINITY
  }
  window.addEventListener('beforeunload', skipQuestion)
  const stop = timers.every(TICK_MS, look)
  return () => {
    look()
    stop()
    window.removeEventListener('beforeunload', skipQuestion)
  }
}
