import type { Timers } from '../uplink/timers'

/** Long enough for a sent frame to have left the machine. */
const DELAY_MS = 20

/**
 * Work that live sound must not wait for. Done right behind a frame, it would also hold up the frame
 * itself: the processor that worked for the sender has to carry it on. It is done in order.
 */
export function createAfterwards(timers: Timers) {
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

export type Afterwards = ReturnType<typeof createAfterwards>
