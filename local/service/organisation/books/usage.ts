/** What was used and what it cost: by day or month, by member, and task by task. */
import { EnterpriseCreditSource } from '../../../../src/shared/service/organisation'
import * as calls from '../../../../src/shared/service/organisationCosts'
import { serve } from '../../contract'
import type { Routes } from '../../http'
import type { World } from '../../world'
import { accountFields, matchesMember } from '../directory'
import type { Member } from '../model'
import { pageOf } from '../paging'
import { billedSeconds, type Books, type Charge } from './books'
import { sumOf, toAmount } from './prices'
import { bucketsFor, inBucket, rangeOf, reportOf, within, withBooks } from './query'

type UsageQuery = {
  get(name: 'startDate' | 'endDate' | 'filterAccountId' | 'keyword' | 'creditSource'): string | null
}

/**
 * Adds up whole cents and divides once at the end, so fractions cannot pile up: three charges of
 * 70 cents make 210, then 2.1.
 */
export const costOf = (charges: readonly Charge[]): number => toAmount(sumOf(charges, ({ cents }) => cents))
/**
 * Charges without a task are left out; periods.ts counts those as the cost of a seat. The order is
 * kept, which callers need when they take the last one as the latest.
 */
export const tasksIn = (charges: readonly Charge[]): Charge[] => charges.filter(({ task }) => task)

const rawSeconds = ({ task }: Charge): number => Math.round(task?.rawSeconds ?? 0)
/**
 * Counts each member once, however many tasks they had. Someone with no charge but that of a seat
 * is not active.
 */
const activeMembers = (charges: readonly Charge[]): number =>
  new Set(tasksIn(charges).map(({ member }) => member)).size

export const memberFields = ({ accountId, userId, target, displayName }: Member) => ({
  enterpriseAccountId: accountId,
  userId: Number(userId),
  account: target,
  displayName,
})

/**
 * The order of the tests decides. Within a period, 600 plan seconds and none from the balance is
 * the subscription; 400 and 200 is mixed; 0 and 600 is the organisation's balance.
 */
function sourceOf({ period, planSeconds, balanceSeconds }: Charge): EnterpriseCreditSource {
  if (period && balanceSeconds === 0) return EnterpriseCreditSource.MEMBER_SUBSCRIPTION
  return planSeconds > 0 ? EnterpriseCreditSource.MIXED : EnterpriseCreditSource.ENTERPRISE_POINT
}

/**
 * The task is read with care because the type allows a charge without one, though both callers
 * pass only what matchingTasks let through.
 */
const usageRecord = (charge: Charge): calls.EnterpriseUsageRecord => ({
  id: charge.task?.taskId,
  enterpriseAccountId: charge.member.accountId,
  ...accountFields(charge.member.target),
  displayName: charge.member.displayName,
  createTime: charge.time,
  taskStartTime: charge.time,
  rawDuration: rawSeconds(charge),
  billingMultiplier: charge.task?.multiplier,
  deductTime: billedSeconds(charge),
  creditSource: sourceOf(charge),
  memberSubscriptionDeductTime: charge.planSeconds,
  paygDeductTime: charge.balanceSeconds,
  paygDeductAmount: toAmount(charge.cents),
})

/** The newest first. */
function matchingTasks({ charges }: Books, query: UsageQuery): Charge[] {
  // Null means that the filter was not given and lets everything pass. Both values are compared as
  // text, as they come from the query.
  const [accountId, source] = [query.get('filterAccountId'), query.get('creditSource')]
  // The reversal at the end gives the newest first only because the books list their charges from
  // the oldest on.
  return tasksIn(within(charges, query))
    .filter(({ member }) => accountId === null || accountId === String(member.accountId))
    .filter(({ member }) => matchesMember(member, query.get('keyword') ?? ''))
    .filter((charge) => source === null || source === String(sourceOf(charge)))
    .toReversed()
}

export function usageReportRoutes(world: World): Routes {
  return serve(calls, {
    'GET /enterprise/credit/usage_overview': withBooks(world, (call, books) => {
      // Anything but month, a missing value included, means days.
      const granularity = call.query.get('granularity') === 'month' ? 'month' : 'day'
      const buckets = bucketsFor(call, granularity)
      // A refusal carries a code and a list of buckets does not, which tells the two apart here
      // and in the report below.
      if ('code' in buckets) return buckets
      const charges = within(books.charges, call.query)
      // The active members of the buckets do not add up to the total below: someone active on
      // three days counts in three buckets but once overall.
      const trend = buckets.map((bucket) => {
        const own = inBucket(charges, bucket)
        // A bucket leaves its end out, while a query includes its end date. One millisecond less
        // gives an end that can be sent back as a date without reaching into the next bucket.
        return {
          period: bucket.name,
          periodStartTime: bucket.from,
          periodEndTime: bucket.to - 1,
          cost: costOf(own),
          usageTime: sumOf(own, billedSeconds),
          rawUsageTime: sumOf(own, rawSeconds),
          activeMemberCount: activeMembers(own),
        }
      })
      // Earlier usage has to be sought in all the books, since the charges above are already cut
      // to the range. Only tasks count for it, and the field is absent unless it was asked for.
      const { from } = rangeOf(call.query)
      return {
        data: {
          granularity,
          totalCost: costOf(charges),
          totalUsageTime: sumOf(charges, billedSeconds),
          activeMemberCount: activeMembers(charges),
          trend,
          ...(call.query.get('includeUsageBeforeStart') === 'true' && {
            hasUsageBeforeStart: books.charges.some(({ task, time }) => task && time < from),
          }),
        },
      }
    }),

    'GET /enterprise/credit/member_usage': withBooks(world, ({ query }, books) => {
      // Pages first and converts afterwards, so only the rows of this page are turned into
      // records.
      const page = pageOf(matchingTasks(books, query), query)
      return { data: { ...page, records: page.records.map(usageRecord) } }
    }),

    'GET /enterprise/credit/member_usage/report': withBooks(world, (call, books) => {
      const tasks = matchingTasks(books, call.query)
      // Rows are answered before the days are worked out, so this form is bound by the number of
      // rows and not by the length of the range.
      if (call.query.get('includeRows') === 'true') return reportOf(tasks.map(usageRecord))
      const days = bucketsFor(call, 'day')
      if ('code' in days) return days
      // The totals cover every matching task, under the same filters as the rows.
      const totals = {
        billedSeconds: sumOf(tasks, billedSeconds),
        planSeconds: sumOf(tasks, ({ planSeconds }) => planSeconds),
        balanceSeconds: sumOf(tasks, ({ balanceSeconds }) => balanceSeconds),
        balanceAmount: costOf(tasks),
        splitComplete: true,
      }
      // Days without a matching task are left out, so the list may have gaps.
      const dailyBalance = days.flatMap((day) => {
        const own = inBucket(tasks, day)
        return own.length > 0
          ? [{ dayStart: day.from, recordCount: own.length, balanceAmount: costOf(own) }]
          : []
      })
      return { data: { recordCount: tasks.length, totals, dailyBalance } }
    }),

    'GET /enterprise/credit/member_usage_summary': withBooks(world, ({ query }, books) => {
      const charges = within(books.charges, query)
      // A member appears here for any charge in the range, even that of a seat alone, and then has
      // null as last activity. Members without charges have no row.
      const rows = [...new Set(charges.map(({ member }) => member))]
        .filter((member) => matchesMember(member, query.get('keyword') ?? ''))
        .map((member) => {
          const own = charges.filter((charge) => charge.member === member)
          // Takes the last task as the latest, which relies on the order of the books.
          const lastActiveTime = tasksIn(own).at(-1)?.time ?? null
          return {
            ...memberFields(member),
            usageTime: sumOf(own, billedSeconds),
            cost: costOf(own),
            lastActiveTime,
          }
        })
        .toSorted((a, b) => b.usageTime - a.usageTime)
      // A missing limit, zero or a word all end up as undefined, which slices nothing off.
      return { data: rows.slice(0, Number(query.get('limit')) || undefined) }
    }),
  })
}
