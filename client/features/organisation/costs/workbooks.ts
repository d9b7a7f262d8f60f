/** The six workbooks of the cost reports. Their columns have fixed names, for the programs that read them. */
import type { ServiceCallOptions } from '@/core/http'
import type {
  EnterpriseUsageRecord,
  MemberPeriodRecord,
  MemberPeriodUsage,
  MemberUsageSummaryRow,
  TrendGranularity,
  UsageTrendPoint,
} from '@shared/service/organisationCosts'
import type { UsageMemberSelection } from '../page/tabs'
import type { DateRange } from '../report/calendar'
import { costsApi } from '../report/costsApi'
import { splitUsageDeduction } from '../report/deduction'
import {
  type Figure,
  isFigure,
  isValidId,
  toCount,
  toNonNegativeNumber,
  toPositiveNumber,
} from '../report/figures'
import {
  compactDate,
  currencyCode,
  formatBilledUsage,
  formatChargeLabel,
  formatCreditSourceLabel,
  formatDay,
  formatMinute,
  formatPeriodRange,
  NO_VALUE,
  periodTotalCost,
  roundHours,
} from '../report/format'
import type { Workbook } from '../workbook/download'
import { createUniqueIdCheck, isSameId, validateReportRows } from '../workbook/reportExport'
import type { ExportRow } from '../workbook/xlsx'
import { hasTrendData } from './overview/trend'
import type { UsageReportFilters } from './workspace'

/**
 * `toFixed` gives text, and `Number` turns it back so that the cell holds a number: 12.345678
 * becomes 12.35. A missing amount counts as 0, so callers that must tell the two apart test for it
 * first.
 */
const money = (amount: Figure): number => Number((amount ?? 0).toFixed(2))
/**
 * Not rounded, unlike `roundHours`: 5000 seconds stay 1.3888… hours. A value that
 * `toNonNegativeNumber` turns down gives null instead of a number, and that test is what makes the
 * `!` sound.
 */
const rawHours = (seconds: Figure): number | null =>
  toNonNegativeNumber(seconds) === null ? null : seconds! / 3600
/**
 * The days of a range as they stand in the file names, first and last joined by a hyphen.
 */
const daysOf = ({ startDate, endDate }: DateRange): string =>
  `${compactDate(startDate)}-${compactDate(endDate)}`

/**
 * When `hasTrendData` finds nothing to show, the sheet gets no rows, not rows of zeros. The hours
 * are left unrounded here and their column is listed in `twoDecimalColumns`, while the amount is
 * already rounded by `money`.
 */
export const overviewWorkbook = (
  trend: UsageTrendPoint[],
  granularity: TrendGranularity,
  range: DateRange,
): Workbook => ({
  fileName: `enterprise-overview-${granularity}-${daysOf(range)}.xlsx`,
  sheetName: 'overview',
  twoDecimalColumns: ['billed_usage_hours', 'amount'],
  rows: (hasTrendData(trend) ? trend : []).map((point) => ({
    period: point.period,
    billed_usage_hours: (point.usageTime ?? 0) / 3600,
    active_members: toCount(point.activeMemberCount),
    amount: money(point.cost),
  })),
})

/**
 * A missing usage or cost stays null. Calling `money` without the `isFigure` test would turn an
 * unknown cost into 0.
 */
export const memberSummaryWorkbook = (members: MemberUsageSummaryRow[], range: DateRange): Workbook => ({
  fileName: `enterprise-members-${daysOf(range)}.xlsx`,
  sheetName: 'members',
  rows: members.map(({ account, usageTime, cost, lastActiveTime }) => ({
    account,
    billed_usage_hours: isFigure(usageTime) ? roundHours(usageTime) : null,
    cost: isFigure(cost) ? money(cost) : null,
    last_active: formatMinute(lastActiveTime, ''),
  })),
})

/**
 * Zero hours and no earlier period are different answers: 0 goes through `roundHours`, null or
 * undefined becomes the `NO_VALUE` text. The column can therefore hold both numbers and text.
 */
const earlierHours = (seconds: Figure): number | string => (seconds == null ? NO_VALUE : roundHours(seconds))

/**
 * `dates` is the optional usage filter. Without it the file name says `full-period` and both
 * filter columns are filled from an undefined date, with empty text as the fallback. The day of
 * the export ends the name, because the current periods depend on when they are asked for.
 */
export const currentPeriodsWorkbook = (periods: MemberPeriodUsage[], dates: DateRange | null): Workbook => ({
  fileName: `enterprise-current-member-periods-${dates ? daysOf(dates) : 'full-period'}-${compactDate(Date.now())}.xlsx`,
  sheetName: 'current-periods',
  rows: periods.map((period) => ({
    account: period.account,
    usage_filter_start: formatDay(dates?.startDate, ''),
    usage_filter_end: formatDay(dates?.endDate, ''),
    current_period: formatPeriodRange(period.periodStartTime, period.periodEndTime),
    current_period_billed_usage_hours: roundHours(period.usageTime),
    previous_period_billed_usage_hours: earlierHours(period.previousPeriodUsageTime),
    two_periods_ago_billed_usage_hours: earlierHours(period.twoPeriodsAgoUsageTime),
    full_period_cost: money(periodTotalCost(period)),
    full_period_subscription_cost: money(period.subscriptionCost),
    full_period_payg_cost: money(period.paygCost),
    last_active: formatMinute(period.lastActiveTime, ''),
  })),
})

/** The columns with which both reports of periods end. */
const periodSplit = (period: MemberPeriodRecord, totalColumn: string): ExportRow => ({
  membership_billed_usage_hours: roundHours(period.memberSubscriptionUsageTime),
  payg_billed_usage_hours: roundHours(period.paygUsageTime),
  [totalColumn]: money(periodTotalCost(period)),
  subscription_cost: money(period.subscriptionCost),
  payg_cost: money(period.paygCost),
  last_active: formatMinute(period.lastActiveTime, ''),
})

/** A period that is listed twice would be counted twice. */
function validatePeriods(
  report: Parameters<typeof validateReportRows<MemberPeriodRecord>>[0],
  belongs: (accountId: MemberPeriodRecord['enterpriseAccountId']) => boolean,
): MemberPeriodRecord[] {
  // Made anew for each report, since the check remembers the ids it has seen; a shared one would
  // reject the same periods in a second export.
  const isNew = createUniqueIdCheck()
  // Ownership is tested first, so a row that does not belong never registers its id. A row without
  // a `timeCreditId` can't be compared with others and skips the duplicate test.
  return validateReportRows(
    report,
    ({ enterpriseAccountId, timeCreditId }) =>
      belongs(enterpriseAccountId) && (timeCreditId == null || isNew(timeCreditId)),
  )
}

/**
 * The query has two uses: it is sent to the service, and its dates name the file.
 */
export async function fetchPeriodRecordsWorkbook(
  query: DateRange & { keyword?: string },
  options: ServiceCallOptions,
): Promise<Workbook> {
  const report = await costsApi.getMemberPeriodRecordsReport(query, options)
  // These rows come from many members, so a row needs only some account id. The total is headed
  // `cost` here but `total_cost` in the detail workbook, which is why `periodSplit` takes the
  // heading as an argument.
  return {
    fileName: `enterprise-period-records-${daysOf(query)}.xlsx`,
    sheetName: 'period-records',
    rows: validatePeriods(report, (id) => id != null).map((period) => ({
      account: period.account,
      period_start: formatDay(period.periodStartTime),
      period_end: formatDay(period.periodEndTime),
      plan_hours: roundHours(period.creditTime),
      billed_usage_hours: roundHours(period.usageTime),
      ...periodSplit(period, 'cost'),
    })),
  }
}

/**
 * The `account` column repeats the name from the selection, not from the rows, so all rows carry
 * the same one. Each row must still belong to the selected account id.
 */
export async function fetchPeriodDetailWorkbook(
  { accountId, account }: UsageMemberSelection,
  options: ServiceCallOptions,
): Promise<Workbook> {
  const report = await costsApi.getMemberPeriodDetailReport({ targetEnterpriseAccountId: accountId }, options)
  return {
    fileName: `enterprise-member-period-detail-${accountId}.xlsx`,
    sheetName: 'member-period-detail',
    rows: validatePeriods(report, (id) => isSameId(id, accountId)).map((period) => ({
      account,
      subscription_period: formatPeriodRange(period.periodStartTime, period.periodEndTime),
      total_billed_usage_hours: roundHours(period.usageTime),
      ...periodSplit(period, 'total_cost'),
    })),
  }
}

/**
 * An undefined filter lets every value through. Only the member and the credit source are compared
 * here; the dates and the keyword go to the service with the request.
 */
const matchesUsageFilters = (
  record: EnterpriseUsageRecord,
  { filterAccountId, creditSource }: UsageReportFilters,
) =>
  isValidId(record.id) &&
  (filterAccountId === undefined || isSameId(record.enterpriseAccountId, filterAccountId)) &&
  (creditSource === undefined || record.creditSource === creditSource)

/**
 * Durations are given twice, in hours and in seconds, so a reader can add up the seconds without
 * rounding errors. `||` lets an empty email fall back to the user name, and an empty user name to
 * `NO_VALUE`.
 */
function usageRow(record: EnterpriseUsageRecord): ExportRow {
  // The record is split once and both the hours and the seconds columns use the result, so the two
  // can't disagree.
  const { billedSeconds, planSeconds, balanceSeconds, balanceAmount } = splitUsageDeduction(record)
  return {
    account: record.email || record.userName || NO_VALUE,
    created: formatMinute(record.createTime, ''),
    billed_usage: formatBilledUsage(record),
    deduction_account: formatCreditSourceLabel(record.creditSource),
    cost: formatChargeLabel(record),
    record_id: record.id,
    task_started_at: formatMinute(record.taskStartTime, ''),
    raw_duration_hours: rawHours(record.rawDuration),
    raw_duration_seconds: record.rawDuration,
    billing_multiplier: toPositiveNumber(record.billingMultiplier),
    billed_duration_hours: rawHours(billedSeconds),
    billed_duration_seconds: billedSeconds,
    membership_deduct_hours: rawHours(planSeconds),
    membership_deduct_seconds: planSeconds,
    balance_deduct_hours: rawHours(balanceSeconds),
    balance_deduct_seconds: balanceSeconds,
    balance_charge_amount: balanceAmount,
    currency: currencyCode(),
  }
}

/**
 * The same filters shape the request, name the file and check the rows that come back.
 */
export async function fetchUsageWorkbook(
  filters: UsageReportFilters,
  options: ServiceCallOptions,
): Promise<Workbook> {
  // `includeRows` comes after the spread, so nothing in the filters can switch it off.
  const report = await costsApi.getMemberUsageReport({ ...filters, includeRows: true }, options)
  // Lives for this one export. It runs after `matchesUsageFilters`, so only the id of a matching
  // record is remembered.
  const isNew = createUniqueIdCheck()
  return {
    fileName: `enterprise-usage-${daysOf(filters)}.xlsx`,
    sheetName: 'usage',
    twoDecimalColumns: [
      'raw_duration_hours',
      'billed_duration_hours',
      'membership_deduct_hours',
      'balance_deduct_hours',
    ],
    rows: validateReportRows(
      report,
      (record) => matchesUsageFilters(record, filters) && isNew(record.id),
    ).map(usageRow),
  }
}
