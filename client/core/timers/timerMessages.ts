export interface TimerRequest {
  /** From 1 on. */
  id: number
  /** Null calls the timer off. */
  delayMs: number | null
}

/** The number of the timer that is due, or `TIMERS_READY` once the script has loaded. */
export type TimerAnswer = number

export const TIMERS_READY: TimerAnswer = 0
