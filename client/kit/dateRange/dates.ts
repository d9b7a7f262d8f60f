export type DateRange = [start: number, end: number]

/** Both ends are texts of epoch milliseconds; with one missing or unreadable there is no range. */
export function parseRange(start?: string | null, end?: string | null): DateRange | undefined {
  if (!start?.trim() || !end?.trim()) return undefined
  const range: DateRange = [Number(start), Number(end)]
  return range.every(Number.isFinite) ? range : undefined
}

const padded = (value: number, digits: number): string => String(value).padStart(digits, '0')

export function formatDay(time: number): string {
  const day = new Date(time)
  return [padded(day.getFullYear(), 4), padded(day.getMonth() + 1, 2), padded(day.getDate(), 2)].join('.')
}

/** By the calendar: the day on which the clocks change is not 24 hours long. */
export const endOfDay = (time: number): number => new Date(time).setHours(23, 59, 59, 999)
