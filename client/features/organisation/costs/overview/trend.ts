/** The rules of the overview: what is charted, on which scale, and what it is compared with. */
import { formatDate } from '@/locales'
import type { UsageTrendPoint } from '@shared/service/organisationCosts'
import { countDays, type DateRange } from '../../report/calendar'
import { isFigure, toCount, toFiniteNumber } from '../../report/figures'
import { formatUnit, LONG_DATE } from '../../report/format'

export type OverviewMetric = 'duration' | 'active' | 'amount'

export interface ComparisonRange extends DateRange {
  days: number
  /** The chosen range reaches into the future, so both are compared up to this time of day. */
  partial: boolean
}

const LABEL_ROOM_PX = 86

export function previousComparableRange(
  { startDate, endDate }: DateRange,
  now: number,
): ComparisonRange | null {
  const end = Math.min(endDate, now)
  if (!isFigure(startDate) || !isFigure(end) || startDate > end) return null
  const days = countDays(startDate, end)
  const earlier = (time: number): number => new Date(time).setDate(new Date(time).getDate() - days)
  return { startDate: earlier(startDate), endDate: earlier(end), days, partial: end < endDate }
}

export function clipTrendPeriodToRange(point: UsageTrendPoint, range: DateRange): DateRange | null {
  if (!isFigure(point.periodStartTime) || !isFigure(point.periodEndTime)) return null
  const startDate = Math.max(range.startDate, point.periodStartTime)
  const endDate = Math.min(range.endDate, point.periodEndTime)
  return startDate <= endDate ? { startDate, endDate } : null
}

export function trendMetricValue(point: UsageTrendPoint, metric: OverviewMetric): number | null {
  if (metric === 'active') return toCount(point.activeMemberCount)
  if (metric === 'amount') return toFiniteNumber(point.cost)
  return isFigure(point.usageTime) ? point.usageTime / 3600 : null
}

export const hasTrendData = (trend: readonly UsageTrendPoint[]): boolean =>
  trend.some(({ cost, usageTime, activeMemberCount }) => cost || usageTime || toCount(activeMemberCount))

/** About four round steps that hold every value, and zero. People are counted in whole numbers. */
export function buildTrendAxisTicks(values: readonly (number | null)[], metric: OverviewMetric): number[] {
  const present = values.filter(isFigure)
  if (present.length === 0) return []
  const [low, high] = [Math.min(0, ...present), Math.max(0, ...present)]
  if (low === high) return [0]
  const rawStep = (high - low) / 4
  const magnitude = 10 ** Math.floor(Math.log10(rawStep))
  const multipliers = metric === 'active' ? [1, 2, 5] : [1, 2, 2.5, 5]
  const roundStep = magnitude * (multipliers.find((one) => one * magnitude >= rawStep) ?? 10)
  const step = metric === 'active' ? Math.max(1, roundStep) : roundStep
  const first = Math.floor(low / step)
  return Array.from({ length: Math.ceil(high / step) - first + 1 }, (_, at) =>
    Number(((first + at) * step).toPrecision(12)),
  )
}

/** A missing value is a gap in the line, not a zero. */
export function splitTrendSegments(values: readonly (number | null)[]): { index: number; value: number }[][] {
  const runs: { index: number; value: number }[][] = []
  values.forEach((value, index) => {
    if (value === null) return
    if (values[index - 1] == null) runs.push([])
    runs.at(-1)!.push({ index, value })
  })
  return runs
}

/** The points that have their period written below them. */
export function labelledIndices(pointCount: number, widthPx: number): number[] {
  const count = Math.min(pointCount, Math.max(2, Math.floor(widthPx / LABEL_ROOM_PX)))
  return Array.from({ length: count }, (_, at) =>
    Math.round((at * (pointCount - 1)) / Math.max(1, count - 1)),
  )
}

const PERIOD_FORMS = {
  day: { long: LONG_DATE, short: { month: 'numeric', day: 'numeric' } },
  month: { long: { year: 'numeric', month: 'short' }, short: { year: '2-digit', month: 'numeric' } },
} as const

/** A period is a name, not a moment: read and written in UTC, it is the same day in every zone. */
export function formatPeriod({ period }: UsageTrendPoint, form: 'long' | 'short'): string {
  const isMonth = period?.length === 7
  const date = new Date(`${period}${isMonth ? '-01' : ''}T12:00:00Z`)
  if (Number.isNaN(date.getTime())) return period ?? ''
  return formatDate(date, {
    ...PERIOD_FORMS[isMonth ? 'month' : 'day'][form],
    timeZone: 'UTC',
  })
}

/** As "1 hr 2 min 5 sec", without the parts that are zero. */
export function formatSpokenDuration(seconds: number): string {
  const whole = Math.round(Math.abs(seconds))
  const parts = { hour: Math.floor(whole / 3600), minute: Math.floor(whole / 60) % 60, second: whole % 60 }
  const texts = Object.entries(parts).flatMap(([unit, count]) => (count > 0 ? formatUnit(count, unit) : []))
  return (seconds < 0 ? '−' : '') + (texts.join(' ') || formatUnit(0, 'second'))
}
