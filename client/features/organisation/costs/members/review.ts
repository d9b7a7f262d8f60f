/** Which seats deserve a second look: those that end within a week, and those that are hardly used. */
import type { EnterpriseAccountId } from '@/core/account'
import type { EnterpriseMember } from '@shared/service/organisation'
import { isMemberSubscribed } from '../../membership/membership'
import { DAY_MS } from '../../report/calendar'
import { costsApi, reportOptions } from '../../report/costsApi'
import { toNonNegativeNumber, toPositiveNumber } from '../../report/figures'
import { formatShortHours, formatUnit, NO_FIGURE } from '../../report/format'
import { createUniqueIdCheck, isSameId, validateReportRows } from '../../workbook/reportExport'

export type SubscriptionReviewView = 'renewals' | 'lowUsage'

/** Nothing used in this period; less than the limit in this one; less in this and the last. */
export type LowUsageRule = 'unused' | 'current' | 'both'

/**
 * Null stands for an unknown figure and must stay apart from 0, which makes a seat count as
 * unused.
 */
export interface SubscriptionReviewEntry {
  accountId: EnterpriseAccountId
  member: EnterpriseMember
  expiresAt: number | null
  renewNext: boolean | null
  currentUsageSeconds: number | null
  previousUsageSeconds: number | null
  lastActiveAt: number | null
}

const RENEWAL_WINDOW_MS = 7 * DAY_MS

export async function loadSubscriptionReview(
  accountId: EnterpriseAccountId | null,
  signal: AbortSignal,
): Promise<SubscriptionReviewEntry[]> {
  const report = await costsApi.getSubscriptionReview(reportOptions(accountId, signal))
  // One check serves the whole report, so it can tell an id that came before. A row may lack its
  // period, but a period of another account fails the check. This happens before the filter below,
  // so rows of members without a subscription are checked too.
  const isNew = createUniqueIdCheck()
  const rows = validateReportRows(
    report,
    ({ member: { enterpriseAccountId: id }, period }) =>
      isNew(id) && (!period || isSameId(period.enterpriseAccountId, id)),
  )
  return rows
    .filter(({ member }) => isMemberSubscribed(member))
    .map(({ member, period }) => ({
      accountId: member.enterpriseAccountId!,
      member,
      expiresAt: toPositiveNumber(member.subscriptionEndTime),
      renewNext: member.renewNext ?? null,
      currentUsageSeconds: toNonNegativeNumber(period?.usageTime),
      previousUsageSeconds: toNonNegativeNumber(period?.previousPeriodUsageTime),
      lastActiveAt: toPositiveNumber(period?.lastActiveTime),
    }))
}

export function searchEntries(entries: SubscriptionReviewEntry[], search: string): SubscriptionReviewEntry[] {
  // A blank search becomes the empty string, which every text contains, so all entries stay, even
  // those without any name.
  const wanted = search.trim().toLowerCase()
  return entries.filter(({ member: { email, userName, displayName } }) =>
    [email, userName, displayName].some((name) => (name ?? '').toLowerCase().includes(wanted)),
  )
}

/**
 * Sorts a copy and leaves the caller's list as it was. Both callers filter out null in the chosen
 * field first, which the non-null assertions rely on. Equal values are ordered by account id, so
 * the list does not depend on the order of the rows.
 */
const ascendingBy = (entries: SubscriptionReviewEntry[], field: 'expiresAt' | 'currentUsageSeconds') =>
  entries.toSorted((a, b) => a[field]! - b[field]! || Number(a.accountId) - Number(b.accountId))

/**
 * Both ends of the window are included: a seat ending exactly now or exactly seven days from now
 * is listed, one that has already ended is not.
 */
export const selectRenewalsDue = (
  entries: SubscriptionReviewEntry[],
  now: number,
): SubscriptionReviewEntry[] =>
  ascendingBy(
    entries.filter(
      ({ expiresAt }) => expiresAt !== null && now <= expiresAt && expiresAt <= now + RENEWAL_WINDOW_MS,
    ),
    'expiresAt',
  )

/** A period whose usage is unknown never counts as a quiet one. */
export function selectLowUsageMembers(
  entries: SubscriptionReviewEntry[],
  rule: LowUsageRule,
  limitHours: number,
): SubscriptionReviewEntry[] {
  // Strictly below the limit: with 10 hours, 35,996 seconds is low and 36,000 is not.
  const isLow = (seconds: number | null): boolean => seconds !== null && seconds / 3600 < limitHours
  const low = entries.filter(({ currentUsageSeconds: current, previousUsageSeconds: previous }) =>
    rule === 'unused' ? current === 0 : isLow(current) && (rule === 'current' || isLow(previous)),
  )
  // Sorted by this period's use under each rule, 'both' included. The filter has let no null
  // through, since 'unused' asks for 0 and the others for a low figure.
  return ascendingBy(low, 'currentUsageSeconds')
}

/** What is listed for being below the limit never reads as the limit itself. */
export function formatReviewHours(seconds: number | null, limitHours: number | null): string {
  if (seconds === null) return NO_FIGURE
  const text = formatShortHours(seconds)
  // With a limit of 10, 35,996 seconds is about 9.999 hours and rounds to "10 hr", so it is
  // written as "< 10 hr". Zero is left out, as it needs no such mark.
  const readsAsLimit =
    limitHours !== null &&
    seconds > 0 &&
    seconds / 3600 < limitHours &&
    text === formatUnit(limitHours, 'hour')
  // The higher precision keeps the decimals of a limit that the usual form might round away.
  return readsAsLimit ? `< ${formatUnit(limitHours, 'hour', { maximumSignificantDigits: 15 })}` : text
}
