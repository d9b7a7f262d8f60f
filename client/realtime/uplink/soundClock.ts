/** The most that one frame may set the clock forward: a burst after a stall is no live sound. */
const MAX_JUMP_MS = 64
/** Share of a frame's lateness that is taken for lasting. Sound that was never captured won't be made up for. */
const SETTLING = 0.01
/** Fractions of a millisecond must not hold a frame back. */
const MARGIN_MS = 1

/**
 * The clock by which live sound is paced: the computer's, but never behind the sound itself.
 *
 * A sound card delivers some milliseconds at once and counts a little faster or slower than the
 * computer, and the first frame of a task is late because everything is still cold. A queue that paces
 * by the computer's clock alone holds every later frame back by the same time, and by more each hour.
 */
export function createSoundClock(plainNow: () => number = () => performance.now()) {
  let lead = 0
  /** What this clock shows, at least, at the sound card's time 0. */
  let origin: number | null = null

  const now = (): number => plainNow() + lead

  return {
    now,
    /** Queues a frame that was complete at this time of the sound card, at the right time of the clock. */
    pass(soundMs: number, enqueue: () => void): void {
      if (origin !== null) {
        const lateness = now() - origin - soundMs
        if (lateness < 0) lead += Math.min(MAX_JUMP_MS, -lateness)
        else origin += lateness * SETTLING
      }
      enqueue()
      origin ??= now() - soundMs + MARGIN_MS
    },
    /** The next frame begins a new count: the queue is empty, or another sound card is heard. */
    restart(): void {
      origin = null
    },
  }
}
