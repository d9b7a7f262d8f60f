import { steadyTimers } from '@/core/timers'

const RING_MS = 120_000

/** Ends a ring that nobody answers. A sleeping page holds its timers back, so waking up checks too. */
export function createCallRingTimeout(onExpired: () => void) {
  let deadline = 0
  let callOff: (() => void) | undefined

  function stop(): void {
    deadline = 0
    callOff?.()
    document.removeEventListener('visibilitychange', check)
    window.removeEventListener('focus', check)
  }

  function expire(): void {
    stop()
    onExpired()
  }

  /** Whether the time was up. */
  function check(): boolean {
    const isDue = deadline > 0 && Date.now() >= deadline
    if (isDue) expire()
    return isDue
  }

  function start(): void {
    if (deadline > 0) return
    deadline = Date.now() + RING_MS
    callOff = steadyTimers.after(RING_MS, expire)
    document.addEventListener('visibilitychange', check)
    window.addEventListener('focus', check)
  }

  return { start, stop, check }
}
