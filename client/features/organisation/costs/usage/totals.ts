/** The totals of all usage records that match the filters. */
import type { UsageReport } from '@shared/service/organisationCosts'
import type { UsageDeductionSplit } from '../../report/deduction'
import { toCount, toFiniteNumber, toNonNegativeNumber } from '../../report/figures'

export interface DailyBalanceCharge {
  dayStart: number
  balanceAmount: number | null
}

export interface UsageTotals extends UsageDeductionSplit {
  recordCount: number
  /** Null when the report has no such list. */
  dailyBalance: DailyBalanceCharge[] | null
}

export function parseUsageTotalsReport(report: UsageReport | null | undefined): UsageTotals {
  const recordCount = toCount(report?.recordCount)
  if (!report?.totals || recordCount === null) throw new Error('Invalid usage report')
  const { totals, dailyBalance } = report
  return {
    recordCount,
    billedSeconds: toNonNegativeNumber(totals.billedSeconds),
    planSeconds: toNonNegativeNumber(totals.planSeconds),
    balanceSeconds: toNonNegativeNumber(totals.balanceSeconds),
    balanceAmount: toFiniteNumber(totals.balanceAmount),
    splitComplete: totals.splitComplete === true,
    dailyBalance:
      dailyBalance?.map(({ dayStart, balanceAmount }) => ({
        dayStart,
        balanceAmount: toFiniteNumber(balanceAmount),
      })) ?? null,
  }
}

/** The plans' part of the billed time, where the parts are known to make up the whole. */
export const planShare = ({ splitComplete, billedSeconds, planSeconds }: UsageTotals): number | null =>
  splitComplete && billedSeconds && planSeconds !== null ? planSeconds / billedSeconds : null
