/*
 * Turns lateness samples into three states and reports only changes. Slowness must last before it
 * is reported, while recovery waits on a single timer that a sample above 500 ms calls off.
 * Without a listener samples are ignored, so no timer is started.
 */
import { plainTimers } from '@shared/util/timers'
import type { Timers } from '@shared/util/timers'

export type UplinkHealthState = 'healthy' | 'slow' | 'dropped'

const SLOW_MS = 3000
const SLOW_HOLD_MS = 3000
const RECOVERED_MS = 500
const RECOVERY_DELAY_MS = 5000
const RECOVERY_AFTER_DROP_MS = 10000

/** Judges how late sound arrives: slow to complain, slower to forgive, so that the warning does not flicker. */
export function createUplinkHealth(
  onChange: ((state: UplinkHealthState) => void) | undefined,
  now: () => number,
  timers: Timers = plainTimers,
) {
  let state: UplinkHealthState = 'healthy'
  let slowSince: number | null = null
  let lastDropAt = Number.NEGATIVE_INFINITY
  let callOffRecovery: (() => void) | null = null

  function enter(next: UplinkHealthState): void {
    if (state === next) return
    state = next
    try {
      onChange?.(next)
    } catch (error) {
      console.debug('[AudioUplink] health listener failed:', error)
    }
  }

  function cancelRecovery(): void {
    callOffRecovery?.()
    callOffRecovery = null
  }

  function recover(): void {
    callOffRecovery = null
    slowSince = null
    enter('healthy')
  }

  function sample(latenessMs: number, dropped = false): void {
    if (!onChange) return
    if (dropped) {
      lastDropAt = now()
      cancelRecovery()
      enter('dropped')
    }
    if (latenessMs >= SLOW_MS) {
      slowSince ??= now()
      // Only a healthy line turns slow; `dropped` is not softened to `slow`.
      if (state === 'healthy' && now() - slowSince >= SLOW_HOLD_MS) enter('slow')
    } else {
      slowSince = null
    }
    if (latenessMs > RECOVERED_MS) {
      cancelRecovery()
    } else if (state !== 'healthy' && !callOffRecovery) {
      // After a drop at 0, a first low sample at 3000 waits 7000 ms, and one at 8000 the usual
      // 5000. Without a drop the second term is negative infinity. Low samples that follow do not
      // put the timer off.
      const delay = Math.max(RECOVERY_DELAY_MS, lastDropAt + RECOVERY_AFTER_DROP_MS - now())
      callOffRecovery = timers.after(delay, recover)
    }
  }

  function clear(): void {
    cancelRecovery()
    slowSince = null
    lastDropAt = Number.NEGATIVE_INFINITY
    enter('healthy')
  }

  return { sample, clear }
}
