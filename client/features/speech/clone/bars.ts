/** The strips of bars that show a recording and a preview: how many fit, how high they are, which are lit. */

export const VOICE_CLONE_BAR_COUNT = 32
export const VOICE_CLONE_BAR_EMPTY_HEIGHT = 8
const VOICE_CLONE_BAR_MIN_HEIGHT = 8
const VOICE_CLONE_BAR_MAX_HEIGHT = 25
export const VOICE_CLONE_BAR_WIDTH = 3
export const VOICE_CLONE_BAR_GAP = 4

export const flatBars = (): number[] =>
  Array.from({ length: VOICE_CLONE_BAR_COUNT }, () => VOICE_CLONE_BAR_EMPTY_HEIGHT)

/** In px, for a level from 0 to 1. */
export const barHeight = (level: number): number =>
  Math.round(VOICE_CLONE_BAR_MIN_HEIGHT + level * (VOICE_CLONE_BAR_MAX_HEIGHT - VOICE_CLONE_BAR_MIN_HEIGHT))

export const countFittingBars = (widthPx: number): number =>
  Math.max(1, Math.floor((widthPx + VOICE_CLONE_BAR_GAP) / (VOICE_CLONE_BAR_WIDTH + VOICE_CLONE_BAR_GAP)))

/** The same outline with another number of bars. Where several become one, the highest counts. */
export function resampleBars(heights: readonly number[], count: number): number[] {
  return Array.from({ length: count }, (_, bar) => {
    const from = Math.floor((bar * heights.length) / count)
    const to = Math.max(from + 1, Math.floor(((bar + 1) * heights.length) / count))
    return Math.max(...heights.slice(from, to))
  })
}

/** A bar is lit as soon as its share has begun. */
export const countLitBars = (fraction: number, count: number): number =>
  Math.min(count, Math.max(0, Math.ceil(fraction * count)))

/** Milliseconds as 1:05. */
export function formatSampleTime(milliseconds: number): string {
  const seconds = Math.max(0, Math.floor(milliseconds / 1000))
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`
}
