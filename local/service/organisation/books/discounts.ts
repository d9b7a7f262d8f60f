/** Spending within a year earns a discount on what follows. Each new year begins one tier lower. */
import { addMonths } from '../seatPeriods'
import type { Prices } from './prices'

/** Told of all spending in the order of time. */
export function createDiscounts({ tiers }: Prices, foundedAt: number) {
  const standing = { year: 0, spentCents: 0, tier: 0 }
  const yearStart = (year: number): number => addMonths(foundedAt, 12 * year)

  function at(time: number) {
    while (yearStart(standing.year + 1) <= time) {
      Object.assign(standing, {
        year: standing.year + 1,
        spentCents: 0,
        tier: Math.max(0, standing.tier - 1),
      })
    }
    const { year, spentCents, tier } = standing
    const next = tiers[tier + 1]
    return {
      level: tier + 1,
      percent: tiers[tier]!.percent,
      spentCents,
      toNextCents: next ? next.fromCents - spentCents : 0,
      from: yearStart(year),
      to: yearStart(year + 1),
    }
  }

  function spend(cents: number): void {
    standing.spentCents += cents
    const earned = tiers.findLastIndex(({ fromCents }) => fromCents <= standing.spentCents)
    standing.tier = Math.max(standing.tier, earned)
  }

  return { at, spend }
}
