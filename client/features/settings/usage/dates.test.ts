/*
 * Checks the calendar helpers where days are irregular: clock changes, short months, and ranges
 * that are empty or reach past today. Keys become times through fromDateKey in whatever zone is
 * set at that moment, and the hook puts zone and clock back after each case.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatRangeLabel } from './costs/rangeLabel'
import { buildMonthCells, fromDateKey, getUsageDayRange, getUsageLevel, toDateKey } from './dates'

const HOUR_MS = 3_600_000

afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

const at = (day: string): number => fromDateKey(day).getTime()

it.each([
  ['Europe/Berlin', '2025-03-30', '2025-03-29T23:00Z', 23],
  ['Europe/Berlin', '2025-10-26', '2025-10-25T22:00Z', 25],
  ['America/Los_Angeles', '2025-11-02', '2025-11-02T07:00Z', 25],
  // There this day has no midnight.
  ['America/Santiago', '2025-09-07', '2025-09-07T04:00Z', 23],
  ['Australia/Lord_Howe', '2025-10-05', '2025-10-04T13:30Z', 23.5],
  ['Pacific/Kiritimati', '2025-12-31', '2025-12-30T10:00Z', 24],
])('in %s, %s begins at %s and has %d hours', (zone, day, start, hours) => {
  vi.stubEnv('TZ', zone)
  const [from, to] = getUsageDayRange(String(at(day)), at(day))!
  expect([from, (to - from) / HOUR_MS]).toEqual([Date.parse(start), hours])

  // Counting 1, 2, 3 to the end shows that the clock change makes no day appear twice or go
  // missing.
  const days = buildMonthCells(new Date(`${day.slice(0, 8)}01T00:00`)).filter((cell) => cell !== null)
  expect(days.map((date) => date.getDate())).toEqual(days.map((_, index) => index + 1))
  expect(days.map(toDateKey)).toContain(day)
})

// 1 February 2026 is a Sunday, so (0 + 6) % 7 gives six blanks before it.
it.each([
  ['2026-02', 6, 28],
  ['2026-06', 0, 30],
  ['2028-02', 1, 29],
])('lays out %s after %d blanks, with %d days', (month, blanks, days) => {
  const cells = buildMonthCells(new Date(`${month}-01T00:00`))
  expect([cells.findIndex(Boolean), cells.length]).toEqual([blanks, blanks + days])
})

// A range to the 21st ends at midnight of the 22nd, past tomorrow's, and is refused. From the 10th
// to the 9th both ends fall on the same midnight, and text that is no date gives NaN, which fails
// both comparisons.
it.each([
  ['2026-12-01', '2026-12-20', 'Dec 2026'],
  ['2026-11-01', '2026-11-30', 'Nov 2026'],
  ['2026-12-01', '2026-12-15', 'Dec 1 – 15, 2026'],
  ['2026-11-01', '2026-12-20', 'Nov 1 – Dec 20, 2026'],
  ['2026-12-20', '2026-12-20', 'Dec 20, 2026'],
  ['2026-12-01', '2026-12-21', '—'],
  ['2026-12-10', '2026-12-09', '—'],
  ['no day', '2026-12-09', '—'],
])('on 20 December, calls %s to %s "%s"', (first, last, label) => {
  vi.setSystemTime(at('2026-12-20'))
  expect(formatRangeLabel(getUsageDayRange(at(first), at(last))).replace(/\s/g, ' ')).toBe(label)
})

it('shades a day darker only above twenty minutes', () => {
  expect([0, 1, 1200, 1201].map(getUsageLevel)).toEqual([0, 1, 1, 2])
})
