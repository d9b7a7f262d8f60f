/** The months in which a seat's allowance is counted. */
import type { Seat } from './model'

/** What a seat includes in each period. */
export const SEAT_ALLOWANCE_SECONDS = 40 * 3600

export interface SeatPeriod {
  /** From 0. */
  index: number
  from: number
  /** No longer belongs to it. */
  to: number
}

/** The 31st becomes the last day of a shorter month. */
export function addMonths(time: number, months: number): number {
  const date = new Date(time)
  const day = date.getUTCDate()
  date.setUTCMonth(date.getUTCMonth() + months)
  if (date.getUTCDate() !== day) date.setUTCDate(0)
  return date.getTime()
}

/** The oldest first; the last one is running. */
export function seatPeriods({ startedAt }: Pick<Seat, 'startedAt'>, now = Date.now()): SeatPeriod[] {
  const periods: SeatPeriod[] = []
  do {
    const index = periods.length
    periods.push({ index, from: addMonths(startedAt, index), to: addMonths(startedAt, index + 1) })
  } while (periods.at(-1)!.to <= now)
  return periods
}

export const currentPeriod = (seat: Pick<Seat, 'startedAt'>): SeatPeriod => seatPeriods(seat).at(-1)!
