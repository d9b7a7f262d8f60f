/*
 * Tests the savings from three sides: the sums over the days, the loading of six months in chunks,
 * and the placing of the popup chart. Times are given in local time, since the days of the chart
 * are local calendar days. The summary tests use a fixed present, the loading test the real one.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fakeService, ok } from '@/core/http/testing/fakeService'
import type { UsageTrendPoint } from '@shared/service/organisationCosts'
import { buildSavingsSummary, getSavingsRates } from './savings'
import { loadSavingsSummary, savingsRange, splitSavingsRange } from './savingsHistory'
import { placePopup } from './useSavingsPopup'

const RATES = getSavingsRates('global')
const at = (local: string): number => new Date(local).getTime()
const day = (date: number, cost = 0, rawUsageTime: number | null = 0) => ({
  period: `2025-03-${date}`,
  cost,
  rawUsageTime,
})
const overview = (totalCost: number, ...trend: UsageTrendPoint[]) => ({
  granularity: 'day',
  totalCost,
  trend,
})
/**
 * The present is 12 March, so the chart covers the 10th to the 12th although the range runs to the
 * 31st.
 */
const summarize = (...overviews: ReturnType<typeof overview>[]) =>
  buildSavingsSummary(
    null,
    overviews,
    at('2025-03-10T00:00'),
    at('2025-03-31T23:59'),
    RATES,
    at('2025-03-12T09:00'),
  )

beforeEach(() => setActivePinia(createPinia()))
afterEach(() => vi.unstubAllEnvs())

// The running totals are 59, 61 and 62 minutes, billed as 1, 2 and 2 hours at 300. Rounding each
// day apart would give 900 by the third. The cost of 10.004 against a total of 10 lies within the
// tolerance, and the blank 20th is ignored.
it('rounds the hours of the interpreters up once, on the running total', () => {
  const { dailyCosts } = summarize(
    overview(10, day(10, 10.004, 59 * 60), day(11, 0, 120), day(12, 0, 60), day(20)),
  )
  expect(dailyCosts.map(({ humanCost }) => humanCost)).toEqual([300, 600, 600])
})

it.each([
  ['nothing', [], 'costs are unavailable'],
  ['days that do not add up', [overview(10, day(10, 10.006))], 'does not match'],
  ['a cost in the future', [overview(1, day(20, 1))], 'date 2025-03-20 is outside'],
  ['a day twice', [overview(1, day(10, 1)), overview(0, day(10))], 'inconsistent'],
  ['a day that does not exist', [overview(0, day(32))], 'inconsistent'],
  ['a day without its duration', [overview(0, day(10, 0, null))], 'duration is unavailable'],
])('claims no saving from %s', (_name, overviews, message) => {
  expect(() => summarize(...overviews)).toThrow(message)
})

// Both zones change their clocks within these months, so chunks of a fixed number of hours would
// drift from midnight. Six months before 31 August is 28 February, as February has no 31st.
it.each(['America/Santiago', 'Europe/Berlin'])('asks for each day of six months once in %s', (zone) => {
  vi.stubEnv('TZ', zone)
  const range = savingsRange(at('2025-08-31T12:00'))
  const chunks = splitSavingsRange(range)
  expect(chunks.map(({ startDate }) => startDate)).toEqual([
    at('2025-02-28T00:00'),
    ...chunks.slice(0, -1).map(({ endDate }) => endDate + 1),
  ])
  expect(chunks.map(({ startDate }) => new Date(startDate).getHours())).toEqual([0, 0, 0, 0, 0, 0])
  expect(chunks.at(-1)!.endDate).toBe(at('2025-09-01T00:00') - 1)
})

// Each page holds one record, and page n returns `ids[n - 1]`. The repeated 2 fills the promised
// total of 3 while one record is lacking, so counting alone would not reveal it.
it.each([
  ['all of them', [1, 2, 3], 3 * 60],
  ['one twice and one never', [1, 2, 2], 'Enterprise usage records are incomplete'],
])('adds up the records of a service whose days have no durations, given %s', async (_name, ids, outcome) => {
  const range = savingsRange(Date.now())
  fakeService(({ url, params }) => {
    if (url!.endsWith('usage_overview')) return ok(overview(0, day(10, 0, null)))
    // Only the first chunk has records, which keeps the expected sum at 3 times 60 seconds.
    if (params.startDate !== range.startDate) return ok({ records: [], total: 0 })
    // A start time of 0 gives way to `createTime`, which lies long before the range, so the
    // duration lands on the first day.
    return ok({
      records: [{ id: ids[params.pageNum - 1], rawDuration: 60, taskStartTime: 0, createTime: 1 }],
      total: 3,
      pageSize: 1,
    })
  })
  const loaded = loadSavingsSummary(range, RATES, new AbortController().signal)
  expect(
    await loaded.then(
      ({ dailyCosts }) => dailyCosts[0]!.durationSeconds,
      ({ message }: Error) => message,
    ),
  ).toBe(outcome)
})

// Positions are relative to the card. On the right, 200 + 412 is 612, which leaves 984 - 612 = 372
// for the width. From the card's top at 400, -116 leads to 284, and 300 more reaches the lower
// bound of 584.
it.each([
  ['to the left', { left: 600, right: 900 }, { left: -422, width: 410 }],
  ['to the right', { left: 200, right: 600 }, { left: 412, width: 372 }],
  ['over the card', { left: 300, right: 800 }, { left: 262, width: 422 }],
])('places the chart %s, above the bottom of the window', (_name, sides, place) => {
  const bounds = { left: 16, right: 984, top: 16, bottom: 584 }
  expect(placePopup({ ...sides, top: 400, bottom: 500 }, 178, bounds, 300)).toMatchObject({
    ...place,
    top: -116,
  })
})
