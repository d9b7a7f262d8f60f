/** The two reports of the main range that several views show. */
import type { MemberUsageSummaryRow, UsageOverview, UsageTrendPoint } from '@shared/service/organisationCosts'
import { costsApi, reportOptions } from '../report/costsApi'
import { isFigure } from '../report/figures'
import type { MemberSortKey } from '../report/format'
import { useReport } from '../report/useReport'
import type { CostWorkspace } from './workspace'

export type OverviewTotals = Record<'totalCost' | 'totalUsageTime' | 'activeMemberCount', number>

/**
 * Unlike the service's answer, the trend is certain to be there. `requestedAt` goes with the data
 * it belongs to.
 */
export interface LoadedOverview extends OverviewTotals {
  trend: UsageTrendPoint[]
  requestedAt: number
}

/**
 * A missing answer gives three undefined values, which are tested like any others. Passing narrows
 * the type, so callers can read the totals without null checks.
 */
export const hasTotals = (
  answer: UsageOverview | null | undefined,
): answer is UsageOverview & OverviewTotals =>
  [answer?.totalCost, answer?.totalUsageTime, answer?.activeMemberCount].every(isFigure)

/**
 * The active member count of a point is not tested, so readers must still allow for its absence.
 */
const isSoundPoint = ({ period, cost, usageTime }: UsageTrendPoint): boolean =>
  typeof period === 'string' && isFigure(cost) && isFigure(usageTime)

export const useUsageOverview = ({ range, granularity, accountId }: CostWorkspace) =>
  useReport('Failed to load usage overview:', async (signal): Promise<LoadedOverview> => {
    // Taken before the call, so it tells when the figures were asked for, not when they arrived.
    const requestedAt = Date.now()
    const query = { ...range.value, granularity: granularity.value }
    const answer = await costsApi.getUsageOverview(query, reportOptions(accountId.value, signal))
    // A missing trend is refused, since `!undefined` is true, but an empty one passes, because
    // `every` holds for an empty list.
    if (!hasTotals(answer) || !answer.trend?.every(isSoundPoint))
      throw new Error('Invalid enterprise usage overview')
    // `trend` is named again because the spread alone would keep its optional type.
    return { ...answer, trend: answer.trend, requestedAt }
  })

export const useMemberUsageSummary = (
  { range, accountId }: CostWorkspace,
  limit: number,
  keyword?: () => string | undefined,
) =>
  useReport('Failed to load member usage summary:', async (signal) => {
    const query = { ...range.value, limit, keyword: keyword?.() }
    const rows = await costsApi.getMemberUsageSummary(query, reportOptions(accountId.value, signal))
    // An empty list is a valid answer and passes; only a missing one fails.
    if (!rows) throw new Error('Invalid member usage summary')
    return rows
  })

/** The largest first, and last those without the figure. Equals keep the service's order. */
export function sortMembers(
  rows: MemberUsageSummaryRow[] | null,
  key: MemberSortKey,
): MemberUsageSummaryRow[] {
  // With -Infinity, two rows without the figure would subtract to NaN; with this finite number
  // they give 0 and count as equal.
  const valueOf = (row: MemberUsageSummaryRow): number => row[key] ?? -Number.MAX_VALUE
  // `toSorted` returns a copy, so the loaded rows keep their order for other views. Null rows give
  // an empty list.
  return (rows ?? []).toSorted((a, b) => valueOf(b) - valueOf(a))
}
