/*
 * Checks the cost pages' arithmetic and wording where a plausible shortcut would give a wrong
 * figure: days that are not 24 hours long, missing values that are not zero, and limits that
 * rounding hides. The functions under test are called directly with small inputs. Locale, time
 * zone and clock are global, so afterEach puts them back for the next case.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { setLocale } from '@/locales'
import { formatLastActive } from '../report/format'
import {
  formatReviewHours,
  selectLowUsageMembers,
  selectRenewalsDue,
  type SubscriptionReviewEntry,
} from './members/review'
import { summarizeCurrentSeats } from './overview/seats'
import {
  buildTrendAxisTicks,
  formatPeriod,
  previousComparableRange,
  splitTrendSegments,
} from './overview/trend'
import { isRangeWithinDays, lastDays } from './ranges'
import { parseUsageTotalsReport, planShare } from './usage/totals'
import { sortMembers } from './useUsageReports'

/**
 * A date and time without an offset is read as local time, so the result follows the stubbed zone.
 */
const at = (local: string): number => new Date(local).getTime()
afterEach(() => {
  setLocale('en-US')
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

// Each day follows a night in which the clocks went forward; in Santiago that skips midnight itself.
it.each([
  ['America/New_York', '2025-03-10'],
  ['America/Santiago', '2025-09-08'],
  ['Australia/Lord_Howe', '2025-10-06'],
  ['Pacific/Auckland', '2025-09-29'],
])('counts days by the calendar in %s', (zone, today) => {
  vi.stubEnv('TZ', zone)
  const now = at(`${today}T10:30`)
  vi.setSystemTime(now)
  const daysAgo = (days: number): number => new Date(now).setDate(new Date(now).getDate() - days)
  // Proves that the case bites: two calendar days back is less than 48 hours, so dividing by 24
  // hours and rounding down would say "Yesterday".
  expect(now - daysAgo(2)).toBeLessThan(48 * 3_600_000)
  expect([-1, 0, 1, 2, 5].map((days) => formatLastActive(daysAgo(days)))).toEqual([
    'Today',
    'Today',
    'Yesterday',
    '2 days ago',
    '5 days ago',
  ])
  expect(formatLastActive(daysAgo(6))).toMatch(/^2025\./)
  expect(
    [180, 181].map((days) => isRangeWithinDays(lastDays(days).startDate, lastDays(days).endDate)),
  ).toEqual([true, false])
  // The range runs past the present moment, so the earlier one stops seven days ago at the same
  // time of day, 10:30.
  expect(previousComparableRange(lastDays(7), now)).toEqual({
    startDate: lastDays(14).startDate,
    endDate: daysAgo(7),
    days: 7,
    partial: true,
  })
  expect([
    formatPeriod({ period: '2025-03-01' }, 'long'),
    formatPeriod({ period: '2025-03' }, 'long'),
  ]).toEqual(['Mar 1, 2025', 'Mar 2025'])
})

// For -12.5 to 130 a quarter of the span is 35.625. The next round step is 50, and the ticks run
// from -50 to 150 to take in both ends.
it.each([
  ['duration', [0, 3.2, 7.9], [0, 2, 4, 6, 8]],
  ['active', [1, 2, 3], [0, 1, 2, 3]],
  ['active', [1], [0, 1]],
  ['amount', [-12.5, 40, 130], [-50, 0, 50, 100, 150]],
  ['amount', [0.3], [0, 0.1, 0.2, 0.3]],
  ['amount', [0, null], [0]],
  ['active', [null], []],
] as const)('scales %s of %j', (metric, values, ticks) => {
  expect(buildTrendAxisTicks(values, metric)).toEqual(ticks)
})

it('never takes a missing figure for 0', () => {
  expect(splitTrendSegments([0, 1, null, 0]).map((run) => run.map(({ index }) => index))).toEqual([
    [0, 1],
    [3],
  ])
  const members = [{ cost: null }, { cost: -3 }, {}, { cost: 0 }].map((row, userId) => ({ ...row, userId }))
  // Highest cost first, so 0 precedes -3; the two rows without a cost come last in their given
  // order.
  expect(sortMembers(members, 'cost').map(({ userId }) => userId)).toEqual([3, 1, 0, 2])
  const totals = parseUsageTotalsReport({ recordCount: 0, totals: { billedSeconds: 10, planSeconds: 4 } })
  expect([totals.balanceAmount, totals.dailyBalance, planShare(totals)]).toEqual([null, null, null])
  expect(() => parseUsageTotalsReport({ recordCount: 2.5, totals: {} })).toThrow('Invalid usage report')
})

it('adds seats up only where all of them are known, and each once', () => {
  const seat = {
    enterpriseAccountId: 1,
    memberStatus: 'subscribed',
    creditTime: 100,
    memberSubscriptionUsageTime: 50,
  }
  // Two seats, of which the second differs in the given fields only.
  const beside = (other: object) =>
    summarizeCurrentSeats([seat, { ...seat, enterpriseAccountId: 2, ...other }])
  // A paused seat still counts with its figures: 100 used of 200 is 0.5. Neither seat has a
  // remaining time, so that sum is null.
  expect(beside({ memberStatus: 'paused' })).toMatchObject({
    count: 2,
    paused: 1,
    share: 0.5,
    remaining: null,
  })
  expect(beside({ memberStatus: 'joined' })).toMatchObject({ count: 1, allowance: 100 })
  expect(beside({ memberSubscriptionUsageTime: null })).toMatchObject({
    allowance: 200,
    used: null,
    share: null,
  })
  // 50 and 151 make 201 of 200. Use beyond the allowance gives no share instead of one above 1.
  expect(beside({ memberSubscriptionUsageTime: 151 })).toMatchObject({ used: 201, share: null })
  // An unknown status leaves the number of seats open, so there is no summary at all.
  expect(beside({ memberStatus: 'frozen' })).toBeNull()
  expect(() => beside({ enterpriseAccountId: 1 })).toThrow('duplicate')
})

it('reviews the seats that end within a week or are known to be quiet', () => {
  const WEEK_MS = 7 * 86_400_000
  // Each row holds the end, this period's seconds and the last period's; its position is the
  // account id. The limit of 10 hours is 36,000 seconds.
  const entries = [
    [WEEK_MS, 35_996, 0],
    [-1, 0, null],
    [WEEK_MS + 1, null, 0],
    [0, 36_000, 0],
  ].map(([expiresAt, currentUsageSeconds, previousUsageSeconds], accountId) => ({
    accountId,
    expiresAt,
    currentUsageSeconds,
    previousUsageSeconds,
  })) as SubscriptionReviewEntry[]
  const lists = [
    selectRenewalsDue(entries, 0),
    ...(['unused', 'current', 'both'] as const).map((rule) => selectLowUsageMembers(entries, rule, 10)),
  ]
  // Ends at 0 and at exactly one week are both due. Account 1 is missing from the last list
  // because its previous period is unknown, and account 3 sits on the limit, not below it.
  expect(lists.map((list) => list.map(({ accountId }) => accountId))).toEqual([[3, 0], [1], [1, 0], [0]])
  expect([35_996, 20, 0, null].map((seconds) => formatReviewHours(seconds, 10))).toEqual([
    '< 10 hr',
    '< 0.01 hr',
    '0 hr',
    '—',
  ])
})
