/** How the figures of the cost reports are written, on the screen and in their workbooks. */
import { formatDateTime, formatDurationClock } from '@/core/platform'
import { getCurrentRegion, REGION_CURRENCY } from '@/core/region'
import { formatDate, formatMoney, formatNumber, getCurrentLocale, t } from '@/locales'
import { EnterpriseCreditSource } from '@shared/service/organisation'
import type {
  EnterpriseUsageRecord,
  MemberPeriodRecord,
  MemberUsageSummaryRow,
} from '@shared/service/organisationCosts'
import { toLocalDayNumber } from './calendar'
import { splitUsageDeduction } from './deduction'
import { type Figure, isFigure, toNonNegativeNumber, toPositiveNumber } from './figures'

export const NO_FIGURE = '—'
const NO_DATE = '/'
export const NO_VALUE = '-'
export const RANGE_DASH = ' – '
const LAST_RELATIVE_DAY = 5

export type MemberSortKey = 'usageTime' | 'cost'

export const currencyCode = (): string => REGION_CURRENCY[getCurrentRegion()]

export const formatUnit = (value: number, unit: string, options: Intl.NumberFormatOptions = {}): string =>
  formatNumber(value, { style: 'unit', unit, maximumFractionDigits: 2, ...options })

export const formatCurrency = (amount: number, options: Intl.NumberFormatOptions = {}): string =>
  formatMoney(amount, currencyCode(), options)

/**
 * An unknown amount reads as zero money. Where the two must differ, check for null first, as
 * `formatChargeLabel` does.
 */
export const formatMoneyText = (amount: Figure): string => formatCurrency(amount ?? 0)

/** Rounded in one place, so that a screen and its workbook agree. */
export const roundHours = (seconds: Figure): number => Number(((seconds ?? 0) / 3600).toFixed(2))

/**
 * The rounding is done by `roundHours`; the format then only pads to two digits, so 1.5 becomes
 * 1.50.
 */
export const formatHoursNumber = (seconds: Figure): string =>
  formatNumber(roundHours(seconds), { minimumFractionDigits: 2, maximumFractionDigits: 2 })

export const formatHoursText = (seconds: Figure): string =>
  `${formatHoursNumber(seconds)} ${t('organization.hoursUnit')}`

/** With the locale's short unit. A little time never reads as none. */
export function formatShortHours(seconds: number): string {
  // 20 seconds are about 0.0056 hours and read as less than 0.01; 36 seconds are exactly 0.01 and
  // are written plainly, as is 0.
  const hours = seconds / 3600
  return hours > 0 && hours < 0.01 ? `< ${formatUnit(0.01, 'hour')}` : formatUnit(hours, 'hour')
}

/**
 * The row's `usageTime` is in seconds. A missing value has to be caught before the formatters,
 * which would write it as zero.
 */
export function formatMetricValue(
  row: Pick<MemberUsageSummaryRow, MemberSortKey>,
  key: MemberSortKey,
): string {
  const value = row[key]
  if (!isFigure(value)) return NO_FIGURE
  return key === 'cost' ? formatCurrency(value) : formatHoursText(value)
}

/**
 * The sum applies only where `totalCost` is missing; a total of 0 is kept. With no total, a plan
 * cost of 12 and a balance cost of 3 give 15, and a missing part counts as 0.
 */
export const periodTotalCost = ({ totalCost, subscriptionCost, paygCost }: MemberPeriodRecord): number =>
  totalCost ?? (subscriptionCost ?? 0) + (paygCost ?? 0)

export const formatDay = (time: Figure, missing = NO_DATE): string =>
  formatDateTime(time, 'YYYY.MM.DD') || missing

export const formatMinute = (time: Figure | string, missing = NO_DATE): string =>
  formatDateTime(time, 'YYYY.MM.DD HH:mm') || missing

export const compactDate = (time: number): string => formatDateTime(time, 'YYYYMMDD')

export const LONG_DATE = { year: 'numeric', month: 'short', day: 'numeric' } as const

export const formatLongDate = (time: number): string => formatDate(time, LONG_DATE)

/**
 * Both ends are needed; a time of 0 counts as missing too.
 */
export const formatPeriodRange = (start: Figure, end: Figure, separator = '~'): string =>
  start && end ? formatDay(start) + separator + formatDay(end) : NO_DATE

export const formatUsageClock = (seconds: Figure): string => formatDurationClock(seconds)

/** Unlike `formatUsageClock`, it tells a missing time from none. */
export const formatKnownClock = (seconds: Figure, missing = NO_FIGURE): string =>
  toNonNegativeNumber(seconds) === null ? missing : formatDurationClock(seconds)

/**
 * The way through `toFixed` and back drops trailing zeros: 1.256 becomes 1.26, and 1.50 becomes
 * 1.5.
 */
export const formatBillingMultiplier = (multiplier: Figure): string =>
  isFigure(multiplier) ? String(Number(multiplier.toFixed(2))) : '1'

export function formatBilledUsage({
  deductTime,
  rawDuration,
  billingMultiplier,
}: EnterpriseUsageRecord): string {
  if (!isFigure(deductTime)) return NO_FIGURE
  // Zero, negative and missing multipliers all count as 1, which leaves just the billed time.
  const multiplier = toPositiveNumber(billingMultiplier) ?? 1
  const billed = formatUsageClock(deductTime)
  // The sum needs a raw duration to start from: 600 seconds at 1.5 show as 00:10:00 × 1.5 =
  // 00:15:00.
  if (multiplier === 1 || rawDuration == null) return billed
  return `${formatUsageClock(rawDuration)} × ${formatBillingMultiplier(multiplier)} = ${billed}`
}

export function formatCreditSourceLabel(source: Figure): string {
  const [plan, balance] = [t('costTable.membership'), t('costTable.organization')]
  if (source === EnterpriseCreditSource.MEMBER_SUBSCRIPTION) return plan
  if (source === EnterpriseCreditSource.ENTERPRISE_POINT) return balance
  return source === EnterpriseCreditSource.MIXED ? `${plan}+${balance}` : NO_DATE
}

/**
 * Differs from the label in a table only for a mixed source, which gets a word of its own instead
 * of both names joined.
 */
export const formatCreditSourceFilterLabel = (source: EnterpriseCreditSource): string =>
  source === EnterpriseCreditSource.MIXED ? t('costTable.mixed') : formatCreditSourceLabel(source)

export function formatChargeLabel(record: EnterpriseUsageRecord): string {
  const { balanceAmount } = splitUsageDeduction(record)
  if (balanceAmount === null) return NO_FIGURE
  // The source matters as well as the amount: a task charged to the balance for nothing also has 0
  // here, and must read as money.
  const isIncluded = record.creditSource === EnterpriseCreditSource.MEMBER_SUBSCRIPTION && balanceAmount === 0
  return isIncluded ? t('costTable.includedInPlan') : formatMoneyText(balanceAmount)
}

export function formatLastActive(time: Figure, missing = NO_DATE): string {
  if (!time) return missing
  // Counts calendar days, not spans of 24 hours: ten to midnight, seen at ten past, is one day
  // ago.
  const days = toLocalDayNumber(Date.now()) - toLocalDayNumber(time)
  // A time ahead of this device's clock gives a negative count and reads as today.
  if (days <= 1) return t(days === 1 ? 'costTable.yesterday' : 'costTable.today')
  // Days 2 to 5 get a phrase; from the sixth on, the date is written.
  if (days > LAST_RELATIVE_DAY) return formatDay(time)
  // With `always`, the phrase keeps its digit even where a language has a word for two days ago.
  const phrase = new Intl.RelativeTimeFormat(getCurrentLocale(), { numeric: 'always' }).format(-days, 'day')
  // Chinese and Japanese leave no gap after a digit.
  return phrase.replace(/(\d)\s+([\u3040-\u30FF\u4E00-\u9FFF])/g, '$1$2')
}
