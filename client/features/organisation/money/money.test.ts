/*
 * Checks how amounts are written and how discount progress is worked out from the service's
 * figures and the table of tiers. The formatting cases depend on the current region and language,
 * which are shared state and are put back after each test. The progress cases need neither: they
 * pass figures and a table in and compare the fields that matter.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatCurrencyAmount } from '@/features/orders'
import { setLocale } from '@/locales'
import { exactMoney, wholeMoney } from '../dashboard/savings/savingsTexts'
import { formatMoneyText } from '../report/format'
import { buildDiscountProgress, discountTierPosition, normalizeDiscountTiers } from './discountProgress'
import { createMoneyFormatter, formatOrganizationMoney } from './formatMoney'

/**
 * vi.mock is moved above the other code of the module, so what its factory uses has to be hoisted
 * too.
 */
const place = vi.hoisted(() => ({ region: 'global' as 'global' | 'cn' }))
vi.mock(import('@/core/region'), async (original) => ({
  ...(await original()),
  // Reads the region at the time of the call, so a test can change it after the modules have
  // loaded.
  getCurrentRegion: () => place.region,
}))
// Without this, the German language or the cn region would leak into the tests that follow.
afterEach(() => {
  place.region = 'global'
  setLocale('en-US')
})

// The rows around zero matter most: -0 and -0.001 must both lose their minus sign, and a change of
// zero gets no plus.
it.each([
  ['global', 1234.5, 'balance', '$1,234.50'],
  ['global', -12, 'balance', '-$12.00'],
  ['global', -0, 'balance', '$0.00'],
  ['global', -0.001, 'balance', '$0.00'],
  ['global', 12, 'change', '+$12.00'],
  ['global', -3.456, 'change', '-$3.46'],
  ['global', -0, 'change', '$0.00'],
  ['cn', 234.5, 'balance', '¥234.50'],
] as const)('writes money in %s: %d as a %s is %s', (region, amount, style, text) => {
  place.region = region
  expect(formatOrganizationMoney(amount, style)).toBe(text)
})

it('writes every amount as the language does', () => {
  setLocale('de-DE')
  const amounts = [
    formatOrganizationMoney(1234.5, 'change'),
    formatMoneyText(undefined),
    wholeMoney(-447_654.4),
    exactMoney(94.99),
    exactMoney(1420),
    formatCurrencyAmount(39),
  ]
  // Intl puts a no-break space before the currency sign in German. Turning it into a plain one
  // keeps the expected strings readable.
  expect(amounts.map((text) => text.replace(/\s/g, ' '))).toEqual([
    '+1.234,50 $',
    '0,00 $',
    '-447.654 $',
    '94,99 $',
    '1.420 $',
    '39 $',
  ])
})

// A lower-case code is accepted and wins over the region: 'usd' gives dollars although the region
// is cn. Decimals are cut to two, so 12.346 becomes 12.35.
it("writes prices with the decimals that they have, and in the region's currency for want of a code", () => {
  expect([12, 12.5, 12.346].map(createMoneyFormatter('en-US', 'usd', 'cn').format)).toEqual([
    '$12',
    '$12.5',
    '$12.35',
  ])
  // '$' isn't a code of three letters, so the region's currency is used.
  expect(createMoneyFormatter('en-US', '$', 'cn').format(3)).toBe('¥3')
})

/**
 * The default endAmount of 1 is only a number that isn't null, which makes the tier a closed one.
 * Its size plays no part.
 */
const tier = (
  tierLevel: number,
  startAmount: number,
  discountPercent: number,
  endAmount: number | null = 1,
) => ({
  tierLevel,
  startAmount,
  discountPercent,
  endAmount,
})
const TIERS = [tier(0, 0, 0), tier(1, 1000, 5), tier(2, 5000, 10, null)]
/**
 * The top tier repeats the 10 percent of the tier before, which makes it one that only keeps the
 * discount.
 */
const KEEPING = [tier(0, 0, 0), tier(1, 1000, 10), tier(2, 5000, 10, null)]

it('sorts the tiers, and rejects them all for one that is unsound', () => {
  expect(normalizeDiscountTiers(TIERS.toReversed())).toEqual(TIERS)
  // In order: a repeated start, a repeated level, a negative start, a discount above 100, a
  // fractional level and an entry that is no record.
  for (const odd of [
    tier(3, 1000, 1),
    tier(1, 9000, 1),
    tier(3, -1, 1),
    tier(3, 9000, 101),
    tier(0.5, 7, 1),
    null,
  ]) {
    expect(normalizeDiscountTiers([...TIERS, odd])).toEqual([])
  }
  // 3000 lies halfway from 1000 to 5000, hence 1.5; 6000 is beyond the last start and stays on
  // index 2.
  expect([3000, 6000, null].map((spent) => discountTierPosition(spent, TIERS))).toEqual([1.5, 2, null])
  expect(discountTierPosition(500, TIERS.slice(1))).toBeNull()
})

/**
 * Leaving out the gap differs from passing 0: without it the table supplies the next tier, with 0
 * there is none.
 */
const spending = (
  currentTierLevel: number,
  cycleSpendingAmount: number | null,
  amountToNextTier?: number,
) => ({
  currentTierLevel,
  cycleSpendingAmount,
  amountToNextTier,
})

// Each row names only the fields it is about, as toMatchObject ignores the rest.
it.each([
  [
    'nothing',
    undefined,
    TIERS,
    { spent: null, percent: null, isHighest: null, currentDiscountPercent: null },
  ],
  ['a rate alone', { currentDiscountRate: 0.85 }, [], { currentDiscountPercent: 15 }],
  [
    'no discount',
    { currentDiscountPercent: 0, currentDiscountRate: 0.85 },
    [],
    { currentDiscountPercent: 0 },
  ],
  ['a gap that fits', spending(1, 3000, 2000), TIERS, { nextTier: TIERS[2], remaining: 2000, percent: 60 }],
  [
    'a gap that does not',
    spending(1, 3000, 1500),
    TIERS,
    { nextTier: null, targetAmount: 4500, remaining: 1500 },
  ],
  ['no gap', spending(1, 3000), TIERS, { nextTier: TIERS[2], remaining: 2000, currentDiscountPercent: 5 }],
  ['a gap of 0', spending(1, 3000, 0), TIERS, { nextTier: null, targetAmount: null, remaining: 0 }],
  ['no spending yet', spending(0, 0), TIERS.slice(1), { nextTier: TIERS[1], percent: 0, position: null }],
  ['unknown spending', spending(1, null), TIERS, { targetAmount: 5000, percent: null, remaining: null }],
  ['the top', spending(2, 6000, 0), TIERS, { isHighest: true, retentionTier: null, retentionTarget: false }],
  [
    'a top that only keeps the discount',
    spending(1, 4000, 0),
    KEEPING,
    { retentionTarget: true, retentionRemaining: 1000, retentionReached: false },
  ],
  [
    'a reversed cycle',
    { billingCycleStartTime: 2, billingCycleEndTime: 1 },
    [],
    { cycleStart: null, cycleEnd: null },
  ],
])('reads the progress from %s', (_name, statistics, tiers, expected) => {
  expect(buildDiscountProgress(statistics, tiers)).toMatchObject(expected)
})
