/** What the organisation's translated time would have cost with human interpreters, against what it did cost. */
import type { Region } from '@/core/region'
import type { EnterpriseUsageRecord, UsageOverview, UsageTrendPoint } from '@shared/service/organisationCosts'
import { countDays, startOfDay, toLocalDayNumber } from '../../report/calendar'
import { type Figure, isFigure, toNonNegativeNumber, toPositiveNumber } from '../../report/figures'

export const PROJECTION_DAYS = 7
const PROJECTED_DAILY_HOURS = 20
/**
 * Allows for rounding in the service's figures: days adding up to 10.004 match a total of 10, days
 * adding up to 10.006 do not.
 */
const SUM_TOLERANCE = 0.005

export interface SavingsRates {
  /** An hour of a team of two. */
  human: number
  /** An hour beyond those that a seat includes. */
  rovuze: number
  seatMonthly: number
  includedHours: number
}

/** All counted from the first day on. */
export interface SavingsFigures {
  durationSeconds: number
  humanCost: number
  rovuzeCost: number
  moneySaved: number
}

export interface SavingsDay extends SavingsFigures {
  date: number
}

export interface SavingsSummary extends SavingsFigures {
  chartStartDate: number
  chartEndDate: number
  dailyCosts: SavingsDay[]
}

export const getSavingsRates = (region: Region): SavingsRates =>
  region === 'cn'
    ? { human: 1500, rovuze: 3, seatMonthly: 99, includedHours: 40 }
    : { human: 300, rovuze: 0.7, seatMonthly: 24.99, includedHours: 40 }

/** Interpreters are paid for every hour begun. */
export const estimateHumanInterpreterCost = (seconds: number, rates: SavingsRates): number =>
  Math.ceil(seconds / 3600) * rates.human

/**
 * Expects running totals, not the amounts of one day, because the hours are rounded up inside. The
 * saving can be negative.
 */
function figuresOf(durationSeconds: number, rovuzeCost: number, rates: SavingsRates): SavingsFigures {
  const humanCost = estimateHumanInterpreterCost(durationSeconds, rates)
  return { durationSeconds, humanCost, rovuzeCost, moneySaved: humanCost - rovuzeCost }
}

/** An illustration for an organisation without usage: one seat, from day 0 on. */
export function buildSavingsProjection(rates: SavingsRates, days = PROJECTION_DAYS): SavingsFigures[] {
  if (!Number.isInteger(days) || days < 1 || days > PROJECTION_DAYS) {
    throw new RangeError('Projection days must be an integer from 1 to 7')
  }
  // Yields one more entry than `days`, as day 0 shows the seat's price before any use. Day 3 has
  // 60 hours, 20 beyond the included 40: with the global rates that is 24.99 + 20 × 0.7 = 38.99,
  // against 60 × 300 = 18000 for interpreters.
  return Array.from({ length: days + 1 }, (_, day) => {
    const hours = day * PROJECTED_DAILY_HOURS
    return figuresOf(
      hours * 3600,
      rates.seatMonthly + Math.max(0, hours - rates.includedHours) * rates.rovuze,
      rates,
    )
  })
}

/**
 * Hidden only when there is usage and it saved nothing; without a summary or usage the display
 * stays.
 */
export const shouldShowMoneySaved = (summary: SavingsSummary | null): boolean =>
  !summary || summary.durationSeconds === 0 || summary.moneySaved > 0

export const getUsageRecordTime = ({ taskStartTime, createTime }: EnterpriseUsageRecord): Figure =>
  toPositiveNumber(taskStartTime) ?? createTime

interface DayEntry {
  cost: number
  seconds: number
}

const INCONSISTENT_DATES = 'Enterprise service cost dates are inconsistent'
const COSTS_UNAVAILABLE = 'Enterprise service costs are unavailable'
/**
 * Blank days carry no information, so `readDays` tolerates them twice or outside the range.
 */
const isBlank = ({ cost, seconds }: DayEntry): boolean => cost === 0 && seconds === 0

/**
 * An unknown duration throws rather than counting as 0, which would understate the interpreters'
 * cost.
 */
function rawSeconds(value: Figure): number {
  const seconds = toNonNegativeNumber(value)
  if (seconds === null) throw new Error('Raw translation duration is unavailable')
  return seconds
}

function readPoint({ period, cost, rawUsageTime }: UsageTrendPoint, withSeconds: boolean) {
  // A period of another form leaves the array empty, and the missing year is caught on the next
  // line.
  const [, year, month, day] = /^(\d{4})-(\d\d)-(\d\d)$/.exec(period ?? '')?.map(Number) ?? []
  if (year === undefined || !isFigure(cost)) throw new Error('Daily enterprise service cost is unavailable')
  const seconds = withSeconds ? rawSeconds(rawUsageTime) : 0
  const date = new Date(year, month! - 1, day)
  // `Date` rolls impossible days over: 2025-03-32 becomes 1 April. Comparing the parts finds this
  // out.
  if (date.getFullYear() !== year || date.getMonth() + 1 !== month || date.getDate() !== day) {
    throw new Error(INCONSISTENT_DATES)
  }
  return { dayNumber: toLocalDayNumber(date.getTime()), cost, seconds }
}

/** Answers that contradict each other or themselves are refused: a wrong saving is worse than none. */
function readDays(
  overviews: (UsageOverview | null | undefined)[],
  firstDay: number,
  count: number,
  withSeconds: boolean,
): DayEntry[] {
  if (overviews.length === 0) throw new Error(COSTS_UNAVAILABLE)
  // Shared by all the overviews, so that a day reported by two of them is noticed; the sum below
  // belongs to one overview.
  const days = new Map<number, DayEntry>()
  for (const overview of overviews) {
    if (overview?.granularity !== 'day' || !overview.trend || !isFigure(overview.totalCost))
      throw new Error(COSTS_UNAVAILABLE)
    let sum = 0
    for (const point of overview.trend) {
      const { dayNumber, ...entry } = readPoint(point, withSeconds)
      const at = dayNumber - firstDay
      // Positions count from the first day. A blank day outside the range is stored under a
      // position that the final list does not read.
      if ((at < 0 || at >= count) && !isBlank(entry)) {
        throw new Error(`Enterprise service cost date ${point.period} is outside the chart range`)
      }
      const known = days.get(at)
      if (known && !(isBlank(known) && isBlank(entry))) throw new Error(INCONSISTENT_DATES)
      days.set(at, entry)
      sum += entry.cost
    }
    if (Math.abs(sum - overview.totalCost) > SUM_TOLERANCE) {
      throw new Error('Enterprise service cost total does not match its daily trend')
    }
  }
  // Days that no overview mentions become zeros, so the result has exactly `count` entries in
  // order.
  return Array.from({ length: count }, (_, at) => days.get(at) ?? { cost: 0, seconds: 0 })
}

/** Without `records`, the durations are those of the overviews. */
export function buildSavingsSummary(
  records: EnterpriseUsageRecord[] | null,
  overviews: (UsageOverview | null | undefined)[],
  start: number,
  end: number,
  rates: SavingsRates,
  now = Date.now(),
): SavingsSummary {
  // Ends the chart at the present, but not before its start, so a range in the future does not run
  // backwards.
  const chartEndDate = Math.max(start, Math.min(now, end))
  const firstDay = toLocalDayNumber(start)
  // With records given, the durations of the overviews are neither required nor added, which would
  // count the time twice.
  const days = readDays(overviews, firstDay, countDays(start, chartEndDate), records === null)
  for (const record of records ?? []) {
    const [seconds, time] = [rawSeconds(record.rawDuration), getUsageRecordTime(record)]
    if (!isFigure(time)) throw new Error('Translation date is unavailable')
    // A record dated outside the chart goes to its first or last day, so its time still enters the
    // total.
    days[Math.max(0, Math.min(days.length - 1, toLocalDayNumber(time) - firstDay))]!.seconds += seconds
  }

  let total = figuresOf(0, 0, rates)
  const dailyCosts = days.map(({ cost, seconds }, at) => {
    // Recomputed from the summed seconds each time: 59 minutes and then 2 more make 61, or 2 hours
    // begun. Adding up daily costs would round too often.
    total = figuresOf(total.durationSeconds + seconds, total.rovuzeCost + cost, rates)
    return { ...total, date: startOfDay(start, at) }
  })
  // The summary's own figures are those of the last day, since each day already includes the ones
  // before it.
  return { ...total, chartStartDate: start, chartEndDate, dailyCosts }
}
