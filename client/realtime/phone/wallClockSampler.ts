const SECOND_MS = 1000

/** Counts whole seconds by the wall clock, for systems that stop timers while an app is in the background. */
export function createWallClockSampler(now: () => number = Date.now) {
  let last = now()
  // What the samples so far have left below a second.
  let passedMs = 0
  let runningMs = 0

  return {
    anchor(): void {
      last = now()
      passedMs = 0
    },
    clear(): void {
      last = now()
      passedMs = 0
      runningMs = 0
    },
    calibrate(): void {
      runningMs = 0
    },
    /** Seconds since the last sample: of running time, and of all time. */
    sample(running: boolean): { elapsed: number; remaining: number } {
      const sinceLast = Math.max(0, now() - last)
      last = now()
      passedMs += sinceLast
      if (running) runningMs += sinceLast
      const remaining = Math.floor(passedMs / SECOND_MS)
      const elapsed = Math.floor(runningMs / SECOND_MS)
      passedMs %= SECOND_MS
      runningMs %= SECOND_MS
      return { elapsed, remaining }
    },
  }
}
