/*
 * Checks the texts for hours, charges and billed time, and the split that the charge label rests
 * on. The expected strings are those of en-US, except where a test switches the locale.
 */
import { afterEach, expect, it } from 'vitest'
import { setLocale } from '@/locales'
import { splitUsageDeduction } from './deduction'
import { formatBilledUsage, formatChargeLabel, formatHoursText } from './format'

// The locale outlasts a test: left at German, it would spoil the amounts expected further down.
afterEach(() => setLocale('en-US'))

it('writes hours with the decimal mark of the money beside them', () => {
  const hours = () =>
    [5400, 4_500_000, 93_366, undefined].map((seconds) => formatHoursText(seconds).split(' ')[0])
  // 93,366 seconds are 25.935 hours; the nearest binary number lies just below, so `toFixed` gives
  // 25.93, not 25.94.
  expect(hours()).toEqual(['1.50', '1,250.00', '25.93', '0.00'])
  setLocale('de-DE')
  expect(hours()).toEqual(['1,50', '1.250,00', '25,93', '0,00'])
})

it.each([
  ['the plan alone', { creditSource: 1 }, [900, 0, true], 'Included in plan'],
  ['the balance alone', { creditSource: 2, paygDeductAmount: 0.18 }, [0, 900, true], '$0.18'],
  ['the balance, for nothing', { creditSource: 2, paygDeductAmount: 0 }, [0, 900, true], '$0.00'],
  ['the balance, for an unknown amount', { creditSource: 2 }, [0, 900, true], '—'],
  [
    'both, under the older name',
    { creditSource: 3, memberSubscriptionDeductTime: 600, enterprisePointDeductTime: 300 },
    [600, 300, true],
    '—',
  ],
  ['both, with one part missing', { creditSource: 3, paygDeductTime: 300 }, [null, 300, false], '—'],
  ['the plan, with a part of the balance', { creditSource: 1, paygDeductTime: 300 }, [null, 300, false], '—'],
])('splits a task paid by %s', (_name, fields, split, charge) => {
  // Each case bills 900 seconds. In the last one the plan's part stays null: a balance part of 300
  // contradicts the source, so nothing is filled in.
  const record = { deductTime: 900, ...fields }
  const { planSeconds, balanceSeconds, splitComplete } = splitUsageDeduction(record)
  expect([[planSeconds, balanceSeconds, splitComplete], formatChargeLabel(record)]).toEqual([split, charge])
})

it('shows the sum behind billed time only where there is one', () => {
  const records = [1.5, 1, 0].map((billingMultiplier) => ({
    rawDuration: 600,
    deductTime: 900,
    billingMultiplier,
  }))
  // A multiplier of 0 counts as 1, and the empty record has no billed time at all.
  expect([...records, {}].map(formatBilledUsage)).toEqual([
    '00:10:00 × 1.5 = 00:15:00',
    '00:15:00',
    '00:15:00',
    '—',
  ])
})
