/** The three tables of seat periods. */
import { type MessageKey, t } from '@/locales'
import type { MemberPeriodUsage } from '@shared/service/organisationCosts'
import type { ReportColumn } from '../../report/columns'
import type { Figure } from '../../report/figures'
import {
  formatDay,
  formatHoursText,
  formatLastActive,
  formatMoneyText,
  formatPeriodRange,
  NO_VALUE,
  periodTotalCost,
  RANGE_DASH,
} from '../../report/format'

/**
 * Rows on one page of the period records.
 */
export const PERIOD_RECORDS_PAGE_SIZE = 20

/** An earlier period lacks only what the current one says about its neighbours. */
type Period = MemberPeriodUsage
type Column = ReportColumn<Period>

/**
 * The message key serves as the column's key too, so two columns of one table with the same title
 * would share a key.
 */
const column = (title: MessageKey, width: number, leastPx: number, text: Column['text']): Column => ({
  key: title,
  title: t(title),
  width,
  leastPx,
  text,
})
/**
 * Takes the same arguments as `column` and only adds the number mark, so the two helpers can't
 * drift apart.
 */
const figure = (...given: Parameters<typeof column>): Column => ({ ...column(...given), isNumber: true })
/**
 * It has no `text`, unlike the columns made by `column`.
 */
const account = (width: number): Column => ({
  key: 'account',
  title: t('organization.account'),
  width,
  leastPx: 105,
})
const action = (width: number, leastPx: number): Column => ({
  key: 'action',
  title: t('costTable.operation'),
  width,
  leastPx,
  isNumber: true,
})

const dates = (row: Period): string => formatPeriodRange(row.periodStartTime, row.periodEndTime, RANGE_DASH)
const usage = (row: Period): string => formatHoursText(row.usageTime)
/**
 * The workbooks take their total from `periodTotalCost` as well, so a change there reaches both
 * the tables and the exports.
 */
const cost = (row: Period): string => formatMoneyText(periodTotalCost(row))
const lastActive = (row: Period): string => formatLastActive(row.lastActiveTime)
/**
 * Null or undefined means there is no earlier figure and gives `NO_VALUE`; 0 seconds is a real
 * figure and is still written as hours.
 */
const earlierUsage = (seconds: Figure): string => (seconds == null ? NO_VALUE : formatHoursText(seconds))

/** In a narrow table the button gives up room, or the hours would part from their unit. */
export function currentPeriodColumns(isNarrow: boolean): Column[] {
  // The widths add up to 100 either way. Wide: 19 + 15 + 3 × 10 + 9 + 12 + 15. Narrow: each of the
  // three usage columns gains 2 and the action column loses 3 × 2, which leaves it 9.
  const lent = isNarrow ? 2 : 0
  return [
    account(19),
    column('costTable.currentPeriod', 15, 96, dates),
    figure('costTable.currentPeriodUsage', 10 + lent, 68, usage),
    figure('costTable.previousPeriodUsage', 10 + lent, 68, (row) =>
      earlierUsage(row.previousPeriodUsageTime),
    ),
    figure('costTable.twoPeriodsAgoUsage', 10 + lent, 68, (row) => earlierUsage(row.twoPeriodsAgoUsageTime)),
    figure('costTable.fullPeriodCost', 9, 72, cost),
    figure('costTable.lastActive', 12, 90, lastActive),
    action(15 - 3 * lent, 70),
  ]
}

/**
 * The widths add up to 100, so widening one column means narrowing another.
 */
export const periodRecordColumns = (): Column[] => [
  account(20),
  column('costTable.periodStart', 12, 88, (row) => formatDay(row.periodStartTime)),
  column('costTable.periodEnd', 12, 88, (row) => formatDay(row.periodEndTime)),
  figure('costTable.planDuration', 11, 72, (row) => formatHoursText(row.creditTime)),
  figure('costTable.periodUsage', 13, 68, usage),
  figure('costTable.cost', 10, 72, cost),
  figure('costTable.lastActive', 12, 90, lastActive),
  action(10, 66),
]

/**
 * Here too the widths add up to 100. There is no account column and no action column.
 */
export const periodDetailColumns = (): Column[] => [
  column('costTable.subscriptionPeriod', 22, 110, dates),
  figure('costTable.totalUsage', 13, 72, usage),
  figure('costTable.membershipUsage', 14, 72, (row) => formatHoursText(row.memberSubscriptionUsageTime)),
  figure('costTable.paygUsage', 14, 72, (row) => formatHoursText(row.paygUsageTime)),
  figure('costTable.totalCost', 11, 72, cost),
  figure('costTable.paygCost', 12, 72, (row) => formatMoneyText(row.paygCost)),
  figure('costTable.lastActive', 14, 92, lastActive),
]
