/** The platform's timers, as far as we use them. Given in, so that a test or a worker can supply its own. */
export interface Timers {
  /** Calls back once after the delay; the returned function calls it off. */
  after: (delayMs: number, run: () => void) => () => void
  /** Calls back again and again; ticks that were missed are not made up for. */
  every: (intervalMs: number, run: () => void) => () => void
}

/** Timers of this thread. In a hidden page the browser slows them down to one tick a minute. */
export const plainTimers: Timers = {
  after(delayMs, run) {
    const id = setTimeout(run, delayMs)
    return () => clearTimeout(id)
  },
  every(intervalMs, run) {
    const id = setInterval(run, intervalMs)
    return () => clearInterval(id)
  },
}
