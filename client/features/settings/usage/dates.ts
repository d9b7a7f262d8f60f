/** Days and months of the device's calendar. None is reached by adding hours: a day may have 23 or 25. */

/** Epoch ms of two local midnights; the second no longer belongs to it. */
export type DayRange = [from: number, to: number]

const LIGHT_DAY_SECONDS = 1200

export const getMonthStart = (date: Date, offset = 0): Date =>
  new Date(date.getFullYear(), date.getMonth() + offset, 1)

export const getDayStart = (date: Date, offset = 0): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() + offset)

export const getTomorrowMidnight = (): number => getDayStart(new Date(), 1).getTime()

export const getMonthSoFar = (): DayRange => [getMonthStart(new Date()).getTime(), getTomorrowMidnight()]

/** The oldest first. */
export const getTrailingMonths = (anchor: Date, count: number): Date[] =>
  Array.from({ length: count }, (_, index) => getMonthStart(anchor, index + 1 - count))

const two = (value: number): string => String(value).padStart(2, '0')

export const toDateKey = (date: Date): string =>
  `${date.getFullYear()}-${two(date.getMonth() + 1)}-${two(date.getDate())}`

/** With a time the text is read as local; the date alone would be read as UTC. */
export const fromDateKey = (key: string): Date => new Date(`${key}T12:00`)

/** Weeks start on Monday; null stands for each weekday before the 1st. */
export function buildMonthCells(month: Date): (Date | null)[] {
  const blanks = (month.getDay() + 6) % 7
  const dayCount = getDayStart(getMonthStart(month, 1), -1).getDate()
  return Array.from({ length: blanks + dayCount }, (_, cell) =>
    cell < blanks ? null : getDayStart(month, cell - blanks),
  )
}

/** Rows that the longest of the months fills. */
export const countWeeks = (months: readonly Date[]): number =>
  Math.max(...months.map((month) => Math.ceil(buildMonthCells(month).length / 7)))

export function getUsageLevel(seconds: number): 0 | 1 | 2 {
  if (seconds <= 0) return 0
  return seconds <= LIGHT_DAY_SECONDS ? 1 : 2
}

type Picked = number | string | null | undefined

/** The whole days from the first to the last one picked, which is today at the latest. */
export function getUsageDayRange(startDate: Picked, endDate: Picked): DayRange | null {
  if ((startDate ?? '') === '' || (endDate ?? '') === '') return null
  const from = getDayStart(new Date(Number(startDate))).getTime()
  const to = getDayStart(new Date(Number(endDate)), 1).getTime()
  return from < to && to <= getTomorrowMidnight() ? [from, to] : null
}
