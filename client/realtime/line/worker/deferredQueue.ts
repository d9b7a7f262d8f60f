import type { Timers } from '@shared/util/timers'

/** Long enough for a sent frame to have left the machine. */
const DELAY_MS = 20

/**
 * Work that live sound must not wait for, done in order. Right behind a frame would be too early: the
 * browser's network thread often wakes on the core that handed it the frame, and would wait for that core.
 */
export function createDeferredQueue(timers: Timers) {
  let waiting: (() => void)[] = []
  let callOff: (() => void) | null = null

  function flush(): void {
    callOff?.()
    callOff = null
    const due = waiting
    waiting = []
    for (const work of due) {
      try {
        work()
      } catch (error) {
        console.debug('[AudioUplink] work behind the sound failed:', error)
      }
    }
  }

  function schedule(): void {
    if (waiting.length > 0) callOff ??= timers.after(DELAY_MS, flush)
  }

  return {
    add(work: () => void): void {
      // Even setting a timer takes longer than the sound should wait.
      if (waiting.length === 0) queueMicrotask(schedule)
      waiting.push(work)
    },
    /** Now, because something else is to come after it. */
    flush,
  }
}

export type DeferredQueue = ReturnType<typeof createDeferredQueue>
