/** From the peaks of a recording to the bars that are drawn. */

export const BAR_PITCH_PX = 4
export const MAX_BAR_PX = 20
const FLOOR_DB = -54

function barHeight(peak: number): number {
  const level = Math.max(FLOOR_DB, 20 * Math.log10(peak / 255))
  return 1 + (1 - level / FLOOR_DB) * (MAX_BAR_PX - 1)
}

/** Each bar shows the loudest of its peaks, so that a single word in a long silence is seen. */
export function barHeights(peaks: readonly number[], count: number): number[] {
  return Array.from({ length: peaks.length > 0 ? count : 0 }, (_, bar) => {
    const first = Math.floor((bar * peaks.length) / count)
    const end = Math.max(first + 1, Math.floor(((bar + 1) * peaks.length) / count))
    return barHeight(peaks.slice(first, end).reduce((most, peak) => Math.max(most, peak), 0))
  })
}
