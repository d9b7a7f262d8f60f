/*
 * Checks that the reports on an organisation's time and money agree with one another and with its
 * ledger, without fixed figures to compare them with. One service is started for the whole file;
 * tests of its answers sign in as a member of a sample organisation and use send for the full
 * envelope or ask for its data. Sums are compared in whole hundredths. The lengths of days are
 * tested on bucketsOf directly. The last test adds usage to the shared world and so resets it at
 * its end.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { AnswerOf, ServiceCall } from '../../../../src/shared/service/contract'
import * as calls from '../../../../src/shared/service/organisationCosts'
import { callsIn } from '../../contract'
import { type LocalService, startService } from '../../server'
import { clientOf } from '../../testing'
import { bookUsage } from '../../usage/ledger'
import { findSample } from '../samples'
import { bucketsOf } from './calendar'
import { sumOf } from './prices'
import { REPORT_LIMIT } from './query'

const DAY_MS = 86_400_000

let service: LocalService
beforeAll(async () => {
  service = await startService()
})
afterAll(() => service.close())

const memberAt = (mailbox: string) =>
  findSample(service.world, 0)!.members.find(({ target }) => target.startsWith(`${mailbox}@`))!

async function signedInAs(mailbox: string, given: Record<string, string> = {}) {
  const client = clientOf(service)
  const token = await client.signIn(`${mailbox}@northlight.example`)
  await client.call('GET', '/api/user/account_contexts', { token })
  const headers = { 'x-account-context': String(memberAt(mailbox).accountId), ...given }
  async function send({ route }: ServiceCall, query: object = {}) {
    const [method, path] = route.split(' ') as [string, string]
    // This body fits the balance alert, whichever POST is called; an invoice application finds
    // none of its fields in it.
    const body = method === 'POST' ? { enabled: true, threshold: 1 } : undefined
    const search = new URLSearchParams(query as Record<string, string>)
    return (await client.call(method, `/api${path}?${search}`, { token, headers, body })).envelope
  }
  const ask = async <Call extends ServiceCall>(call: Call, query?: object) =>
    (await send(call, query)).data as NonNullable<AnswerOf<Call>>
  return { send, ask }
}

/** In hundredths, where sums are exact. */
const total = <Row>(rows: (Row | null)[] | null | undefined, field: keyof Row): number =>
  sumOf(rows!, (row) => Math.round(Number(row![field]) * 100))
/**
 * Puts back the sign that the service leaves out: type 2 takes from the balance, so 12.50 becomes
 * -1250, while the other types add to it.
 */
const change = (row: calls.PrepaidTransaction | null): number =>
  Math.round(row!.amount! * 100) * (row!.transactionType === 2 ? -1 : 1)

it.each([
  ['global', 'America/Santiago'],
  ['cn', 'Asia/Kathmandu'],
])('tells the same year in every report, in the region %s and the zone %s', async (region, zone) => {
  const { ask } = await signedInAs('maya', { 'x-region': region, 'x-timezone': zone })
  // Fixed once, so that the reports are asked about the same span and not each about its own
  // moment.
  const range = { startDate: Date.now() - 365 * DAY_MS, endDate: Date.now() }
  const days = await ask(calls.getUsageOverview, { ...range, granularity: 'day' })
  const months = await ask(calls.getUsageOverview, { ...range, granularity: 'month' })
  const members = await ask(calls.getMemberUsageSummary, { ...range, limit: 500 })
  const { rows: tasks } = await ask(calls.getMemberUsageReport, { ...range, includeRows: true })
  const { totals, dailyBalance, recordCount } = await ask(calls.getMemberUsageReport, range)
  const { rows: entries } = await ask(calls.getTransactionsReport, range)

  const times = [
    total(days.trend, 'usageTime'),
    total(months.trend, 'usageTime'),
    total(members, 'usageTime'),
    total(tasks, 'deductTime'),
    (totals!.planSeconds! + totals!.balanceSeconds!) * 100,
  ]
  // Sets drop duplicates, so equality with a set of one value means that the five sums are the
  // same.
  expect(new Set(times)).toEqual(new Set([days.totalUsageTime! * 100]))
  // Spending is negative in change and a refund positive, so the negated sum is the net cost:
  // 12.50 spent and 5.00 refunded give 750.
  const spent = -sumOf(
    entries!.filter((row) => row!.transactionType !== 1),
    change,
  )
  expect(
    new Set([total(days.trend, 'cost'), total(months.trend, 'cost'), total(members, 'cost'), spent]),
  ).toEqual(new Set([total([days], 'totalCost')]))
  expect([total(dailyBalance, 'balanceAmount'), total([totals!], 'balanceAmount')]).toEqual(
    Array(2).fill(total(tasks, 'paygDeductAmount')),
  )
  expect(recordCount).toBe(tasks!.length)
  // The sample must have tasks of the three credit sources, or the sums above could agree for want
  // of variety.
  expect(new Set(tasks!.map((task) => task!.creditSource))).toEqual(new Set([1, 2, 3]))
})

it('accounts for the balance, every seat and every invoice in the ledger', async () => {
  const { ask } = await signedInAs('tomas')
  const { rows } = await ask(calls.getTransactionsReport)
  const statistics = await ask(calls.getStatistics)
  expect(sumOf(rows!, change)).toBe(total([statistics], 'prepaidBalance'))
  const inCycle = rows!.filter(
    (row) => row!.transactionType !== 1 && Number(row!.createTime) >= statistics.billingCycleStartTime!,
  )
  expect(-sumOf(inCycle, change)).toBe(total([statistics], 'cycleSpendingAmount'))

  const { rows: periods } = await ask(calls.getMemberPeriodRecordsReport)
  for (const seat of await ask(calls.getMemberPeriodUsage)) {
    // What a seat's periods cost together must be what the ledger charged to its account, net of a
    // refund.
    const own = periods!.filter((period) => period!.account === seat.account)
    expect(total(own, 'totalCost')).toBe(
      -sumOf(
        rows!.filter((row) => row!.targetAccount === seat.account),
        change,
      ),
    )
    // Periods come with the newest first, so 0 is the current one and 1 the one before it.
    expect([own[0]!.usageTime, own[1]!.usageTime]).toEqual([seat.usageTime, seat.previousPeriodUsageTime])
    expect(own.filter((period) => period!.memberSubscriptionUsageTime! > period!.creditTime!)).toEqual([])
  }
  const { rows: review } = await ask(calls.getSubscriptionReview)
  expect(review!.map((row) => row!.period?.remainingTime)).toEqual(
    review!.map((row) => row!.member.availableSubscriptionTime),
  )

  // One page has to hold the top-ups of the whole ledger, since both lists are compared in full
  // and in order.
  const { records: invoices } = await ask(calls.getInvoicePage, { pageSize: 100 })
  expect(invoices.map(({ orderNo, amount }) => [orderNo, amount])).toEqual(
    rows!.filter((row) => row!.orderNo).map((row) => [row!.orderNo, row!.amount]),
  )
})

// The route is compared along with the code, so that a failure names the call that answered
// otherwise.
it('shows a plain member none of it', async () => {
  const { send } = await signedInAs('priya')
  // An application without its fields is turned down before anybody asks who sent it.
  for (const call of callsIn(calls).filter((one) => one !== calls.applyInvoice))
    expect([call.route, (await send(call)).code]).toEqual([call.route, 5013])
})

// New York's 9 March runs from 05:00Z to 04:00Z on the next day, 23 hours. In Santiago the clock
// change skips midnight itself, so the day starts at 01:00 local time.
it.each([
  ['America/New_York', '2025-03-09', '2025-03-09T05:00Z', 23],
  ['America/New_York', '2025-11-02', '2025-11-02T04:00Z', 25],
  ['America/Santiago', '2025-09-07', '2025-09-07T04:00Z', 23],
  ['Asia/Kathmandu', '2025-01-01', '2024-12-31T18:15Z', 24],
  ['Pacific/Kiritimati', '2025-01-01', '2024-12-31T10:00Z', 24],
])('knows how long a day is in %s on %s', (zone, name, start, hours) => {
  const from = Date.parse(start)
  // A range of one millisecond inside the day must still give the whole day, and no neighbour.
  expect(bucketsOf(from + 1, from + 2, 'day', zone)).toEqual([{ name, from, to: from + hours * 3_600_000 }])
})

it('refuses a report that is too large, and names its limit', async () => {
  const { send } = await signedInAs('maya')
  const { userId, accountId } = memberAt('noah')
  const task = {
    owner: { userId, workspace: String(accountId) },
    startedAt: Date.now(),
    modeCode: 'one_way',
    targets: ['en'],
  }
  // These come on top of the tasks that the sample already has, which takes the report past its
  // limit.
  for (let id = 1; id <= REPORT_LIMIT; id += 1) bookUsage(service.world, { ...task, id }, 1)
  expect(await send(calls.getMemberUsageReport, { includeRows: true })).toMatchObject({
    code: 5015,
    data: { limit: REPORT_LIMIT },
  })
  service.world.reset()
})
