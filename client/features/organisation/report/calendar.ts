/** Local days, counted by the calendar: the day on which the clocks change is not 24 hours long. */

export const DAY_MS = 86_400_000

/** Both ends belong to it. */
export interface DateRange {
  startDate: number
  endDate: number
}

export function toLocalDayNumber(time: number): number {
  const date = new Date(time)
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS
}

/** Of the day so many days later. */
export function startOfDay(time: number, daysLater = 0): number {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + daysLater).getTime()
}

export const endOfDay = (time: number): number => startOfDay(time, 1) - 1

export function startOfMonth(time: number, monthsLater = 0): number {
  const date = new Date(time)
  return new Date(date.getFullYear(), date.getMonth() + monthsLater).getTime()
}

/** The first and the last are both counted. */
export const countDays = (start: number, end: number): number =>
  toLocalDayNumber(end) - toLocalDayNumber(start) + 1
