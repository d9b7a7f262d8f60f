/** How the savings are written. */
import { formatDate, formatNumber, t } from '@/locales'
import { roundMoney } from '../../money/formatMoney'
import { DAY_MS } from '../../report/calendar'
import { formatCurrency, formatLongDate, formatUnit, RANGE_DASH } from '../../report/format'
import type { SavingsDay, SavingsSummary } from './savings'

/**
 * Rounding -0.4 gives negative zero, which would be written with a minus sign. Adding 0 makes it a
 * plain zero.
 */
export const wholeMoney = (amount: number): string =>
  formatCurrency(Math.round(amount) + 0, { minimumFractionDigits: 0, maximumFractionDigits: 0 })

/**
 * Whole amounts go without decimals, others get at least two, so 12.5 ends in 50. The test is on
 * the rounded amount, as that is what gets written.
 */
export function exactMoney(amount: number): string {
  const rounded = roundMoney(amount)
  return formatCurrency(rounded, { minimumFractionDigits: Number.isInteger(rounded) ? 0 : 2 })
}

/**
 * Seconds are dropped, not rounded: 3,725 seconds are 62 full minutes, hence 1 hour and 2 minutes.
 * Hours never turn into days.
 */
export function durationText(seconds: number): string {
  const minutes = Math.floor(seconds / 60)
  return t('dashboard.savings.durationValue', {
    hours: formatNumber(Math.floor(minutes / 60)),
    minutes: minutes % 60,
  })
}

export const daysText = (days: number, unitDisplay: 'narrow' | 'long' = 'narrow'): string =>
  formatUnit(days, 'day', { unitDisplay })

export const periodText = (summary: SavingsSummary | null): string =>
  summary
    ? [summary.chartStartDate, summary.chartEndDate].map(formatLongDate).join(RANGE_DASH)
    : t('dashboard.savings.period')

/** A loss has a label of its own, and no sign. */
export const savedLine = (moneySaved: number, label: string) => ({
  label: moneySaved < 0 ? t('dashboard.savings.status.aboveHuman') : label,
  value: exactMoney(Math.abs(moneySaved)),
})

export const describeDay = (day: SavingsDay) => ({
  title: t('dashboard.savings.cumulativeThrough', { date: formatLongDate(day.date) }),
  rows: [
    { label: t('dashboard.savings.tooltip.duration'), value: durationText(day.durationSeconds) },
    { label: t('dashboard.savings.tooltip.rovuze'), value: exactMoney(day.rovuzeCost) },
    savedLine(day.moneySaved, t('dashboard.savings.tooltip.saved')),
    { label: t('dashboard.savings.tooltip.human'), value: exactMoney(day.humanCost) },
  ],
})

/**
 * Labels stand at equal steps of time with both ends included, one more than there are intervals.
 * 30 days make three intervals and four labels, ten days apart; 180 days make seven labels, 30
 * days apart.
 */
export function dateAxisLabels({ chartStartDate, chartEndDate }: SavingsSummary): string[] {
  const span = chartEndDate - chartStartDate
  const days = span / DAY_MS
  const intervals = days >= 45 ? 6 : days >= 7 ? 3 : 2
  // Under two days, neighbouring labels can fall on the same date, and the hour tells them apart.
  const hour = days < 2 ? 'numeric' : undefined
  return Array.from({ length: intervals + 1 }, (_, at) =>
    formatDate(chartStartDate + (span * at) / intervals, { month: 'numeric', day: 'numeric', hour }),
  )
}
