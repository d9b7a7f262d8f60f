/** Keeps observation events rare: whole clock minutes and hours, priority events counted apart. */

const MINUTE_MS = 60_000
const HOUR_MS = 3_600_000
const ORDINARY = { perMinute: 2, perHour: 20 }
const PRIORITY = { perMinute: 8, perHour: 40 }

export interface ObservationRateLimiter {
  /** Whether an event may be sent now; a granted one is counted. */
  take(priority: boolean, nowMs: number): boolean
  /** Events refused so far. */
  readonly suppressed: number
}

interface Count {
  window: number
  taken: number
}

const takenIn = (count: Count, window: number): number => (count.window === window ? count.taken : 0)

export function createObservationRateLimiter(): ObservationRateLimiter {
  const newCounts = (): { minute: Count; hour: Count } => ({
    minute: { window: -1, taken: 0 },
    hour: { window: -1, taken: 0 },
  })
  const ordinary = newCounts()
  const urgent = newCounts()
  let suppressed = 0

  return {
    take(priority, nowMs) {
      const counts = priority ? urgent : ordinary
      const limits = priority ? PRIORITY : ORDINARY
      const minute = Math.floor(nowMs / MINUTE_MS)
      const hour = Math.floor(nowMs / HOUR_MS)
      const minuteTaken = takenIn(counts.minute, minute)
      const hourTaken = takenIn(counts.hour, hour)
      if (minuteTaken >= limits.perMinute || hourTaken >= limits.perHour) {
        suppressed += 1
        return false
      }
      counts.minute = { window: minute, taken: minuteTaken + 1 }
      counts.hour = { window: hour, taken: hourTaken + 1 }
      return true
    },
    get suppressed() {
      return suppressed
    },
  }
}

/** One budget for the realtime observer and the recorders of phone audio operations. */
export const realtimeObservationBudget = createObservationRateLimiter()
