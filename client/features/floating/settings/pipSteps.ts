/** The sizes and opacities that the settings step through. */
export const DESKTOP_FONT_SIZES = [14, 16, 18, 20, 24, 28, 32]
export const PHONE_FONT_SIZES = [14, 16, 18, 20]
export const OPACITY_STEPS = [40, 50, 60, 70, 80, 90, 100]

export type Step = -1 | 1

function stepThrough(values: readonly number[], current: number, by: Step, placeOfOthers: number): number {
  const from = values.includes(current) ? values.indexOf(current) : placeOfOthers
  return values[Math.min(values.length - 1, Math.max(0, from + by))]!
}

/** A size that the list lacks counts as the usual one, its second. */
export const stepFontSize = (sizes: readonly number[], current: number, by: Step): number =>
  stepThrough(sizes, current, by, 1)

/** An opacity between the steps counts as the last. */
export const stepOpacity = (current: number, by: Step): number =>
  stepThrough(OPACITY_STEPS, current, by, OPACITY_STEPS.length - 1)
