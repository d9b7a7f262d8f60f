/*
 * Runs the ledger, usage and period exports through useReportExport with a faked service, and
 * checks that each run ends in one outcome: a file, a message, or silence after a change of
 * workspace. The real fetching and checking code takes part; only the service, the toasts and the
 * click that saves a file are replaced. The last test looks at the rows themselves, where 0 and a
 * missing figure must stay apart.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { type FakeAnswer, fakeService, ok, refused } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { fetchPeriodDetailWorkbook, fetchUsageWorkbook, memberSummaryWorkbook } from '../costs/workbooks'
import { buildLedgerExportRows, fetchLedgerWorkbook } from '../dashboard/ledger/ledger'
import { reportOptions } from '../report/costsApi'
import { useReportExport } from './reportExport'

const RANGE = { startDate: 1, endDate: 2 }
/**
 * The ids matter to the cases below: the ledger is asked for enterprise 7, the other two for
 * member account 5.
 */
const EXPORTS = {
  ledger: (signal: AbortSignal) => fetchLedgerWorkbook(7, {}, reportOptions(70, signal)),
  usage: (signal: AbortSignal) =>
    fetchUsageWorkbook({ ...RANGE, filterAccountId: 5 }, reportOptions(70, signal)),
  periods: (signal: AbortSignal) =>
    fetchPeriodDetailWorkbook({ accountId: 5, account: 'bo' }, reportOptions(70, signal)),
}
/**
 * Belongs to enterprise 7 and account 5, so the row placed beside it is what a case puts to the
 * test.
 */
const own = { id: 1, timeCreditId: 1, enterpriseId: 7, enterpriseAccountId: 5 }
const withOwn = (row: unknown) => ok({ rows: [own, row] })
const FAILED = 'Operation failed'

/**
 * One log for toasts and files together, so a run that both saved a file and complained would show
 * two entries.
 */
let outcomes: unknown[]
beforeEach(() => {
  setActivePinia(createPinia())
  outcomes = []
  const note = (text: unknown) => outcomes.push(text) as never
  vi.spyOn(toast, 'error').mockImplementation(note)
  vi.spyOn(toast, 'info').mockImplementation(note)
  // A download ends in a click on a link. Replacing it records the file and keeps the browser from
  // saving one.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => note('a file'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

/**
 * The default scope never changes, so nothing cancels the run.
 */
const start = (scope: () => unknown = () => 70) => effectScope().run(() => useReportExport('Failed:', scope))!

// Ids are compared as text: enterprise '7' belongs to 7, and a row with id '1' repeats the one
// with id 1. The limit of 10_000 comes from the refusal and reaches the message as 10,000.
it.each([
  ['ledger', 'sound rows', withOwn({ ...own, id: 2, enterpriseId: '7' }), 'a file'],
  ['ledger', "another organisation's row", withOwn({ id: 2, enterpriseId: 8 }), FAILED],
  ['ledger', 'a row twice', withOwn({ ...own, id: '1' }), FAILED],
  ['ledger', 'a row without an id', withOwn({ enterpriseId: 7 }), FAILED],
  ['ledger', 'a missing row', withOwn(null), FAILED],
  ['ledger', 'a row that is no record', withOwn('row'), FAILED],
  ['ledger', 'a time that is none', withOwn({ ...own, id: 2, createTime: 'soon' }), FAILED],
  ['ledger', 'no list', ok({}), FAILED],
  ['ledger', 'no rows', ok({ rows: [] }), 'No data'],
  ['usage', "another member's row", withOwn({ id: 2, enterpriseAccountId: 6 }), FAILED],
  ['usage', 'a row twice', withOwn(own), FAILED],
  [
    'usage',
    'too many rows',
    refused(5015, '', { limit: 10_000 }),
    'More than 10,000 records. Narrow the date range and try again.',
  ],
  ['periods', "another member's row", withOwn({ timeCreditId: 2, enterpriseAccountId: 6 }), FAILED],
  ['periods', 'a row twice', withOwn(own), FAILED],
] as const)('ends the %s export that is given %s', async (name, _case, answer, outcome) => {
  fakeService(answer)
  const { runReportExport, isBusy } = start()
  await runReportExport(EXPORTS[name])
  expect([outcomes, isBusy.value]).toEqual([[outcome], false])
})

it('runs one export at a time, and ends it silently when the workspace changes', async () => {
  let answer!: (given: FakeAnswer) => void
  const service = fakeService(() => new Promise((resolve) => (answer = resolve)))
  const accountId = ref(70)
  const { runReportExport, isBusy } = start(() => accountId.value)
  // The first call marks itself as running before it awaits anything, so the second returns at
  // once and the service is asked once.
  const running = [runReportExport(EXPORTS.ledger), runReportExport(EXPORTS.ledger)]
  await vi.waitUntil(() => answer)
  accountId.value = 80
  // Checked before the answer arrives: the scope is watched synchronously, so the button is free
  // again as soon as the workspace changes.
  expect(isBusy.value).toBe(false)
  // A sound report, which would have become a file had the run not been cancelled.
  answer(ok({ rows: [own] }))
  await Promise.all(running)
  expect([outcomes, service.calls.length, String(service.header('X-Account-Context'))]).toEqual([[], 1, '70'])
})

// Testing a figure for truth would turn a balance of 0 into an empty cell, and treating a missing
// amount as 0 would invent one.
it('keeps a figure of 0, and leaves a missing one empty', () => {
  const spent = {
    id: 1,
    transactionType: 2,
    amount: 12.5,
    balanceAfter: 0,
    createTime: Date.UTC(2025, 0, 31, 8),
  }
  // The amount of 12.5 is spent, so it is exported as -12.5. toEqual passes over keys whose value
  // is undefined, so the second row may hold its missing balance that way.
  expect(
    buildLedgerExportRows([spent, { id: 2, transactionType: 1, promotion: {}, description: '' }], 'USD'),
  ).toEqual([
    {
      'Transaction ID': '1',
      Type: 'Spend',
      'Created (UTC)': '2025-01-31T08:00:00.000Z',
      'Amount (USD)': -12.5,
      'Balance After (USD)': 0,
    },
    { 'Transaction ID': '2', Type: 'Top-up · Bonus credit', 'Created (UTC)': null, 'Amount (USD)': null },
  ])
  const { rows } = memberSummaryWorkbook([{ cost: null, usageTime: 0 }], RANGE)
  expect(rows[0]).toMatchObject({ cost: null, billed_usage_hours: 0 })
})
