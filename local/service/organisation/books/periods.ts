/** The seats, period by period. */
import * as calls from '../../../../src/shared/service/organisationCosts'
import { serve } from '../../contract'
import type { Routes } from '../../http'
import type { World } from '../../world'
import { matchesMember, memberRow, memberStatus } from '../directory'
import type { Member } from '../model'
import { pageOf } from '../paging'
import { SEAT_ALLOWANCE_SECONDS, seatPeriods } from '../seatPeriods'
import { billedSeconds, type Books, type Charge } from './books'
import { sumOf } from './prices'
import { reportOf, within, withBooks } from './query'
import { costOf, memberFields, tasksIn } from './usage'

type PeriodQuery = { get(name: 'startDate' | 'endDate' | 'keyword'): string | null }

/**
 * Splits the same charges two ways: the billed seconds as a whole, then the part covered by the
 * seat and the part paid from the balance.
 */
const usageIn = (charges: readonly Charge[]) => ({
  usageTime: sumOf(charges, billedSeconds),
  memberSubscriptionUsageTime: sumOf(charges, ({ planSeconds }) => planSeconds),
  paygUsageTime: sumOf(charges, ({ balanceSeconds }) => balanceSeconds),
})

/** The newest first. */
function periodsOf(books: Books, member: Member) {
  // Compares the member object itself, not an id, so the charges must hold the same objects as the
  // organisation's lists.
  const own = books.charges.filter((charge) => charge.member === member)
  // A member without a seat has no periods and gets an empty list. The reversal makes a copy, and
  // both currentPeriod and periodDetail rely on its order.
  return (member.seat ? seatPeriods(member.seat) : []).toReversed().map(({ index, from, to }) => {
    // A charge that belongs to no period has an undefined index here, so it falls into none of
    // them.
    const charges = own.filter(({ period }) => period?.index === index)
    // The id joins account and period: account 42 in period 3 gives 42003, which stays unique
    // while the index is below 1000. A charge without a task counts as the cost of the seat and
    // one with a task as pay-as-you-go, so the two costs make up the total.
    const record = {
      ...memberFields(member),
      timeCreditId: member.accountId * 1000 + index,
      periodStartTime: from,
      periodEndTime: to,
      creditTime: SEAT_ALLOWANCE_SECONDS,
      ...usageIn(charges),
      totalCost: costOf(charges),
      subscriptionCost: costOf(charges.filter(({ task }) => !task)),
      paygCost: costOf(tasksIn(charges)),
      lastActiveTime: tasksIn(charges).at(-1)?.time ?? null,
    }
    // The start is repeated as time because within() filters rows by that field.
    return { time: from, charges, record }
  })
}

/**
 * The dates narrow only the three usage times. Costs and remaining time still describe the whole
 * period, and without dates the usage does too.
 */
function currentPeriod(books: Books, member: Member, dates?: PeriodQuery): calls.MemberPeriodUsage | null {
  const periods = periodsOf(books, member)
  const [current, previous, earlier] = periods
  // Null stands for a member without periods. The usage route drops such members, while the
  // subscription review keeps them with a null period.
  if (!current) return null
  // Later keys replace those of the record, so the order of the spreads matters. The last activity
  // is taken from the newest period that has any, which may be an older one than the current.
  return {
    ...current.record,
    ...(dates && usageIn(within(current.charges, dates))),
    memberStatus: memberStatus(member),
    remainingTime: SEAT_ALLOWANCE_SECONDS - current.record.memberSubscriptionUsageTime,
    previousPeriodUsageTime: previous?.record.usageTime,
    twoPeriodsAgoUsageTime: earlier?.record.usageTime,
    lastActiveTime: periods.find(({ record }) => record.lastActiveTime)?.record.lastActiveTime,
  }
}

const everyone = ({ organisation }: Books): Member[] => [
  ...organisation.members,
  ...organisation.formerMembers,
]
/**
 * A missing keyword becomes an empty search, which every member matches.
 */
const matching = (members: Member[], query: PeriodQuery): Member[] =>
  members.filter((member) => matchesMember(member, query.get('keyword') ?? ''))

/**
 * A period is chosen by its start alone: one that began before the start date is left out even if
 * it runs into the range.
 */
function periodRecords(books: Books, query: PeriodQuery): calls.MemberPeriodRecord[] {
  const periods = matching(everyone(books), query).flatMap((member) => periodsOf(books, member))
  return within(periods, query)
    .toSorted((a, b) => b.time - a.time)
    .map(({ record }) => record)
}

/**
 * Ids are compared as text, so a missing id matches nobody and gives an empty list.
 */
const periodDetail = (books: Books, accountId: string | null): calls.MemberPeriodRecord[] =>
  everyone(books)
    .filter((member) => String(member.accountId) === accountId)
    .flatMap((member) => periodsOf(books, member).map(({ record }) => record))

export function periodRoutes(world: World): Routes {
  return serve(calls, {
    'GET /enterprise/credit/member_period_usage': withBooks(world, ({ query }, books) => ({
      data: matching(books.organisation.members, query).flatMap(
        (one) => currentPeriod(books, one, query) ?? [],
      ),
    })),
    'GET /enterprise/credit/member_period_records': withBooks(world, ({ query }, books) => ({
      data: pageOf(periodRecords(books, query), query),
    })),
    'GET /enterprise/credit/member_period_records/report': withBooks(world, ({ query }, books) =>
      reportOf(periodRecords(books, query)),
    ),
    'GET /enterprise/credit/member_period_detail': withBooks(world, ({ query }, books) => ({
      data: pageOf(periodDetail(books, query.get('targetEnterpriseAccountId')), query),
    })),
    'GET /enterprise/credit/member_period_detail/report': withBooks(world, ({ query }, books) =>
      reportOf(periodDetail(books, query.get('targetEnterpriseAccountId'))),
    ),
    'GET /enterprise/credit/subscription_review': withBooks(world, (_call, books) =>
      reportOf(
        books.organisation.members.map((one) => ({
          member: memberRow(world, one),
          period: currentPeriod(books, one),
        })),
      ),
    ),
  })
}
