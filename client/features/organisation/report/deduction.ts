/** How a task's billed time is split between the member's plan and the organisation's balance. */
import { EnterpriseCreditSource } from '@shared/service/organisation'
import type { EnterpriseUsageRecord } from '@shared/service/organisationCosts'
import { toFiniteNumber, toNonNegativeNumber } from './figures'

const { MEMBER_SUBSCRIPTION, ENTERPRISE_POINT, MIXED } = EnterpriseCreditSource

export interface UsageDeductionSplit {
  billedSeconds: number | null
  planSeconds: number | null
  balanceSeconds: number | null
  balanceAmount: number | null
  /** Both parts are known, and add up to the billed time. */
  splitComplete: boolean
}

/** A record with a single source may leave out what follows from it. A mixed one has to name both parts. */
export function splitUsageDeduction(record: EnterpriseUsageRecord): UsageDeductionSplit {
  const { creditSource: source, deductTime } = record
  let plan = record.memberSubscriptionDeductTime
  let balance = record.paygDeductTime ?? record.enterprisePointDeductTime
  if (source === MEMBER_SUBSCRIPTION && (balance ??= 0) === 0) plan ??= deductTime
  if (source === ENTERPRISE_POINT && (plan ??= 0) === 0) balance ??= deductTime

  const billedSeconds = toNonNegativeNumber(deductTime)
  const planSeconds = toNonNegativeNumber(plan)
  const balanceSeconds = toNonNegativeNumber(balance)
  const isAllPlan = source === MEMBER_SUBSCRIPTION && balance === 0
  const fitsSource = isAllPlan || (source === ENTERPRISE_POINT && plan === 0) || source === MIXED
  const addsUp =
    billedSeconds !== null &&
    planSeconds !== null &&
    balanceSeconds !== null &&
    Math.abs(planSeconds + balanceSeconds - billedSeconds) <= Number.EPSILON * Math.max(1, billedSeconds)

  return {
    billedSeconds,
    planSeconds,
    balanceSeconds,
    balanceAmount: toFiniteNumber(record.paygDeductAmount ?? (isAllPlan ? 0 : null)),
    splitComplete: fitsSource && addsUp,
  }
}
