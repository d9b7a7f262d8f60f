// @vitest-environment node
import { expect, it } from 'vitest'
import {
  formatDateTime,
  formatDateTimeCeilHour,
  formatDurationClock,
  formatHours,
  formatPlaybackTime,
} from './formats'

it('writes durations', () => {
  // 3725 seconds are 1 hour, 2 minutes and 5 seconds. Fractions are cut off, not rounded, and a
  // missing or negative length counts as zero.
  expect([3725, 360_000, 59.9, 0, undefined, null, -5].map(formatDurationClock)).toEqual([
    '01:02:05',
    '100:00:00',
    '00:00:59',
    ...Array<string>(4).fill('00:00:00'),
  ])
  expect([5400, 7200, 0, undefined].map(formatHours)).toEqual(['1.5', '2', '0', '0'])
  expect([59_999, 187_000, 3_723_000].map(formatPlaybackTime)).toEqual(['00:59', '03:07', '1:02:03'])
})

it('writes local times by a pattern', () => {
  const moment = new Date(2026, 0, 9, 23, 5, 7)
  expect(formatDateTime(moment)).toBe('2026.01.09 23:05:07')
  expect(formatDateTime(moment.getTime(), 'YYYY-MM-DD, HH:mm')).toBe('2026-01-09, 23:05')
  // The arrow keeps `map` from passing its index as the pattern. A time of 0 counts as no moment,
  // not as 1970.
  expect([null, undefined, 0, '', 'not a date'].map((none) => formatDateTime(none))).toEqual(
    Array(5).fill(''),
  )
})

it('moves up to the next full hour only when past one', () => {
  expect(formatDateTimeCeilHour(new Date(2026, 0, 9, 10))).toBe('2026.01.09 10:00')
  // One millisecond past 23:00 leaves 3,599,999 to add, which carries into the next year.
  expect(formatDateTimeCeilHour(new Date(2026, 11, 31, 23, 0, 0, 1))).toBe('2027.01.01 00:00')
})
