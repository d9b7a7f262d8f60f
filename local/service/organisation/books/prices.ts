/** What an organisation pays. Amounts are whole cents, so that every sum is exact. */

export interface Prices {
  currency: 'USD' | 'CNY'
  /** An hour beyond a seat's allowance. */
  hourCents: number
  /** A seat, by the months of its term. */
  seatCents: Record<number, number>
  /** What an owner pays in at a time. */
  topUpCents: number
  /** The top tier earns nothing more: it keeps the discount for the next year. */
  tiers: readonly { fromCents: number; percent: number }[]
}

const tiersFrom = (...starts: number[]) =>
  [0, 5, 10, 15, 15].map((percent, index) => ({ fromCents: starts[index]! * 100, percent }))

const DOLLARS: Prices = {
  currency: 'USD',
  hourCents: 70,
  seatCents: { 1: 2900, 12: 28_800 },
  topUpCents: 50_000,
  tiers: tiersFrom(0, 1000, 2500, 5000, 8000),
}
const YUAN: Prices = {
  currency: 'CNY',
  hourCents: 300,
  seatCents: { 1: 19_900, 12: 198_000 },
  topUpCents: 300_000,
  tiers: tiersFrom(0, 6000, 15_000, 30_000, 50_000),
}

export const pricesIn = (region: string): Prices => (region === 'cn' ? YUAN : DOLLARS)

export const toAmount = (cents: number): number => cents / 100

export const sumOf = <Row>(rows: readonly Row[], valueOf: (row: Row) => number): number =>
  rows.reduce((sum, row) => sum + valueOf(row), 0)
