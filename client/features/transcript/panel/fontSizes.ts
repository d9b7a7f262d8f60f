/** Text sizes that a panel can be set to, in px. */
export const DESKTOP_FONT_SIZES: readonly number[] = [
  16, 20, 24, 28, 32, 36, 40, 44, 48, 52, 64, 80, 96, 128, 160,
]
export const MOBILE_FONT_SIZES: readonly number[] = [16, 18, 20, 22, 24, 26, 28, 30, 32, 34]

export const DEFAULT_FONT_SIZE = { desktop: 24, mobile: 20 } as const

/** The transcript is drawn a little smaller than the size says. */
export const SHOWN_SMALLER_BY_PX = 4

/** The neighbour of a size, or undefined at the end of the list and for sizes that aren't in it. */
export function neighbourSize(sizes: readonly number[], size: number, step: -1 | 1): number | undefined {
  const at = sizes.indexOf(size)
  return at < 0 ? undefined : sizes[at + step]
}
