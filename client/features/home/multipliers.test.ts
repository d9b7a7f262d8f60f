/*
 * Checks the multipliers for viewers and languages, their sum, and the percentage for the ring.
 * The expected values pin the edges of the tiers and the cases in which a figure from the service
 * replaces the estimate.
 */
import { expect, it } from 'vitest'
import { formatMultiplier } from '@/kit/heads'
import { getRingPercent } from './header/useHeaderState'
import {
  getParticipantMultiplier,
  resolveBillingMultiplier,
  resolveLanguageMultiplier,
  resolveParticipantMultiplier,
} from './multipliers'

it('charges viewers by the started fifty, and the first three not at all', () => {
  const peaks = [0, 3, 4, 50, 51, 100, 101, 200, 201, -1, Number.NaN]
  // For 201 viewers it is 1 + ceil(151 / 50) = 5. Negative numbers and NaN count as no viewers.
  expect(peaks.map(getParticipantMultiplier)).toEqual([0, 0, 1, 1, 2, 2, 3, 4, 5, 0, 0])
})

it('believes the service before its own estimate, except where a zero means that it has none', () => {
  const told = { participantMultiplier: 0, languageMultiplier: 0, billingMultiplier: 0 }
  expect(resolveParticipantMultiplier(told, 120)).toBe(0)
  expect(resolveLanguageMultiplier(told, 2)).toBe(2)
  // A total of zero is passed over, so it is estimated: 120 viewers give 1 + ceil(70 / 50) = 3,
  // and 2 for the languages makes 5.
  expect(resolveBillingMultiplier(told, 120, 2)).toBe(5)
  expect(resolveBillingMultiplier({ billingMultiplier: 1.5 }, 120, 2)).toBe(1.5)
  // A count that is not finite falls back to one language.
  expect(resolveLanguageMultiplier(null, Number.POSITIVE_INFINITY)).toBe(1)
  expect([3, 2.34].map(formatMultiplier)).toEqual(['3x', '2.3x'])
})

it('draws what is left of the month, and an organisation without time as used up', () => {
  expect(getRingPercent({ availableTime: 1800, currentMonthTotalTime: 3600 }, false)).toBe(50)
  // A month without any time gives 0 instead of a division by zero.
  expect(getRingPercent({ availableTime: 1800, currentMonthTotalTime: 0 }, false)).toBe(0)
  expect(getRingPercent({ availableTime: 0, currentMonthTotalTime: 3600 }, true)).toBe(100)
  expect(getRingPercent({}, false)).toBe(0)
})
