/** Where the steps of the delay slider lie on its track. Widths are those of the fill, in px. */

export const TRACK_WIDTH = 148
const LEAST_WIDTH = 16
/** From the end of the fill to the middle of its handle. */
export const HANDLE_INSET = 6
export const DEFAULT_DELAY_STEPS: readonly number[] = [0, 1, 2, 3]
/** Not quite even, so that the number beside the handle has room. */
const DEFAULT_STOPS = [16, 57, 100, 148]

export function normalizeSteps(steps: readonly number[]): number[] {
  const whole = new Set(steps.map((step) => Math.max(0, Math.round(step))))
  return whole.size > 0 ? [...whole].toSorted((a, b) => a - b) : [0]
}

export function stopWidths(steps: readonly number[]): number[] {
  if (steps.join() === DEFAULT_DELAY_STEPS.join()) return DEFAULT_STOPS
  const gaps = Math.max(1, steps.length - 1)
  return steps.map((_, index) => Math.round(LEAST_WIDTH + ((TRACK_WIDTH - LEAST_WIDTH) * index) / gaps))
}

/** On a tie the lower one. */
export const nearestIndex = (entries: readonly number[], wanted: number): number =>
  entries.reduce(
    (best, entry, index) => (Math.abs(entry - wanted) < Math.abs(entries[best]! - wanted) ? index : best),
    0,
  )
