/** Which of the service's figures count. Null is "not known", never 0. */

export type Figure = number | null | undefined

export const isFigure = (value: unknown): value is number => Number.isFinite(value)

export const toFiniteNumber = (value: unknown): number | null => (isFigure(value) ? value : null)

export const toNonNegativeNumber = (value: unknown): number | null =>
  isFigure(value) && value >= 0 ? value : null

export const toPositiveNumber = (value: unknown): number | null =>
  isFigure(value) && value > 0 ? value : null

export const toCount = (value: unknown): number | null =>
  Number.isSafeInteger(value) ? toNonNegativeNumber(value) : null

/** A whole number above 0, also when it came as text. */
export const isValidId = (id: number | string | null | undefined): id is number | string =>
  Boolean(toCount(Number(id)))

/** Bars that run from zero to their value, in percent of a scale that holds them all. */
export function scaleBars(values: readonly number[]) {
  const low = Math.min(0, ...values)
  const span = Math.max(0, ...values) - low
  const percent = (length: number): number => (span > 0 ? (length / span) * 100 : 0)
  return {
    zero: percent(0 - low),
    barOf: (value: number) => ({ start: percent(Math.min(0, value) - low), width: percent(Math.abs(value)) }),
  }
}
