/** How far an organisation's spending has come on the table of discounts. Null is "cannot be told", never 0. */
import { isRecord } from '@shared/util/record'
import { roundMoney } from './formatMoney'

/**
 * A tier begins at startAmount, inclusive. The calculations take its upper bound from the next
 * tier's start; endAmount serves only to tell whether the last tier is open-ended.
 */
export interface DiscountTier {
  tierLevel: number
  startAmount: number
  /** Null for the open-ended top tier. */
  endAmount?: number | null
  discountPercent: number
}

/** What is read of the organisation's statistics. */
export interface SpendingFigures {
  currentTierLevel?: number | null
  currentDiscountPercent?: number | null
  currentDiscountRate?: number | null
  cycleSpendingAmount?: number | null
  amountToNextTier?: number | null
  billingCycleStartTime?: number | null
  billingCycleEndTime?: number | null
}

export interface DiscountProgress {
  tiers: DiscountTier[]
  currentLevel: number | null
  currentDiscountPercent: number | null
  spent: number | null
  remaining: number | null
  targetAmount: number | null
  /** Of the way to the target, 0 to 100. */
  percent: number | null
  nextTier: DiscountTier | null
  position: number | null
  isHighest: boolean | null
  /** A top tier that earns nothing more, and only keeps the discount for the next year. */
  retentionTier: DiscountTier | null
  /**
   * True where the top tier is the one to head for: the organisation is on it already, it is the
   * next tier, or the service reports a gap of 0 from the tier just below.
   */
  retentionTarget: boolean
  retentionRemaining: number | null
  retentionReached: boolean | null
  cycleStart: number | null
  cycleEnd: number | null
}

/**
 * Lets through finite numbers from 0 to the given maximum. Numeric strings, NaN and negative
 * values become null, so they can't pass for a real 0.
 */
const amountOf = (value: unknown, most = Infinity): number | null =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 && value <= most ? value : null

/**
 * Levels must also be whole numbers, since they are compared by equality.
 */
const levelOf = (value: unknown): number | null => (Number.isSafeInteger(value) ? amountOf(value) : null)

/**
 * Zero is treated as no time, and a number beyond what Date can hold gives NaN and is dropped.
 */
const timeOf = (value: unknown): number | null =>
  typeof value === 'number' && value > 0 && !Number.isNaN(new Date(value).getTime()) ? value : null

const isTier = (entry: unknown): entry is DiscountTier =>
  isRecord(entry) &&
  levelOf(entry.tierLevel) !== null &&
  amountOf(entry.startAmount) !== null &&
  amountOf(entry.discountPercent, 100) !== null

/** Sorted by their start. One unsound or repeated entry rejects the whole table. */
export function normalizeDiscountTiers(configs: unknown): DiscountTier[] {
  if (!Array.isArray(configs)) return []
  const tiers: unknown[] = [...configs]
  if (!tiers.every(isTier)) return []
  // Two tiers with one start would have no width between them, and a repeated level would make the
  // lookup of the current tier ambiguous.
  const isUnique = (field: 'tierLevel' | 'startAmount'): boolean =>
    new Set(tiers.map((tier) => tier[field])).size === tiers.length
  if (!isUnique('tierLevel') || !isUnique('startAmount')) return []
  return tiers.toSorted((a, b) => a.startAmount - b.startAmount)
}

/** An index into the table, with the share of the way to the next tier as its fraction. */
export function discountTierPosition(
  spending: number | null | undefined,
  tiers: readonly DiscountTier[],
): number | null {
  const spent = amountOf(spending)
  if (spent === null || !tiers[0] || spent < tiers[0].startAmount) return null
  // The first tier that starts beyond the spending. It can't be index 0, because spending below
  // the first start has already returned null, so the tier before it exists and the divisor below
  // is positive. With starts of 0, 1000 and 5000, spending 3000 gives 1 + 2000 / 4000 = 1.5.
  const above = tiers.findIndex(({ startAmount }) => startAmount > spent)
  // Past the last start there is nothing to head for, so the position stays on the last index.
  if (above < 0) return tiers.length - 1
  const from = tiers[above - 1]!.startAmount
  return above - 1 + (spent - from) / (tiers[above]!.startAmount - from)
}

/**
 * Stops at 0 once the target is passed, and stays null while either figure is unknown.
 */
const missingTo = (target: number | null | undefined, spent: number | null): number | null =>
  target == null || spent === null ? null : roundMoney(Math.max(0, target - spent))

/**
 * Takes the stated percentage first, then the rate, then the tier's own discount. The rate is the
 * share still paid: 0.85 gives 15. A stated 0 is an answer and isn't replaced by the rate.
 */
function discountOf(figures: SpendingFigures, tier: DiscountTier | undefined): number | null {
  const rate = amountOf(figures.currentDiscountRate, 1)
  const byRate = rate === null ? null : roundMoney((1 - rate) * 100)
  return amountOf(figures.currentDiscountPercent, 100) ?? byRate ?? tier?.discountPercent ?? null
}

/** The service's own figure holds; the table's next tier counts only where it agrees with it. */
function targetOf(candidate: DiscountTier | undefined, spent: number | null, gap: number | null) {
  // A gap of 0 implies no target. Otherwise spending 3000 with a gap of 1500 implies 4500; a table
  // tier that starts at 5000 then disagrees, so nextTier is null while 4500 remains the target.
  const implied = spent !== null && gap ? roundMoney(spent + gap) : null
  const agrees =
    candidate &&
    gap !== 0 &&
    (implied === null || implied === roundMoney(candidate.startAmount)) &&
    (spent === null || spent < candidate.startAmount)
  const nextTier = agrees ? candidate : null
  const targetAmount = implied ?? nextTier?.startAmount ?? null
  return {
    nextTier,
    targetAmount,
    remaining: gap ?? missingTo(targetAmount, spent),
    percent: spent !== null && targetAmount ? Math.min(100, (spent / targetAmount) * 100) : null,
  }
}

function cycleOf(figures: SpendingFigures) {
  const cycleStart = timeOf(figures.billingCycleStartTime)
  const cycleEnd = timeOf(figures.billingCycleEndTime)
  // One date can't be told from the other as the wrong one, so both are dropped. Equal dates are
  // kept.
  const isReversed = cycleStart !== null && cycleEnd !== null && cycleStart > cycleEnd
  return isReversed ? { cycleStart: null, cycleEnd: null } : { cycleStart, cycleEnd }
}

export function buildDiscountProgress(
  statistics?: SpendingFigures | null,
  configs?: unknown,
): DiscountProgress {
  const figures = statistics ?? {}
  const tiers = normalizeDiscountTiers(configs)
  const currentLevel = levelOf(figures.currentTierLevel)
  // Gives -1 for an unknown level, which makes tiers[at] undefined further down instead of picking
  // a wrong tier.
  const at = tiers.findIndex(({ tierLevel }) => tierLevel === currentLevel)
  const spent = amountOf(figures.cycleSpendingAmount)
  const gap = amountOf(figures.amountToNextTier)
  // Level 0 may be left out of a table that begins at level 1. Then at is -1 and tiers[at + 1] is
  // the first tier; for any other unlisted level no candidate is offered.
  const isBelowTable = currentLevel === 0 && tiers[0]?.tierLevel === 1
  const target = targetOf(at >= 0 || isBelowTable ? tiers[at + 1] : undefined, spent, gap)

  // Only an explicit null marks the top as open-ended. With an endAmount that is a number or
  // absent, isHighest stays null and there is no retention tier.
  const top = tiers.at(-1)?.endAmount === null ? tiers.at(-1) : undefined
  const isHighest = top && at >= 0 ? top.tierLevel === currentLevel : null
  // The last two tiers share a discount above 0, so reaching the top brings no better rate. A
  // table with a single tier has no second last one and never qualifies.
  const onlyKeeps = top && top.discountPercent > 0 && top.discountPercent === tiers.at(-2)?.discountPercent
  const retentionTier = onlyKeeps ? top : null
  // Null without a retention tier. With a start of 5000 and 4000 spent it is 1000, and
  // retentionReached turns true at exactly 0.
  const retentionRemaining = missingTo(retentionTier?.startAmount, spent)

  return {
    tiers,
    currentLevel,
    currentDiscountPercent: discountOf(figures, tiers[at]),
    spent,
    ...target,
    position: discountTierPosition(spent, tiers),
    isHighest,
    retentionTier,
    retentionTarget:
      retentionTier !== null &&
      (isHighest === true || target.nextTier === retentionTier || (gap === 0 && at === tiers.length - 2)),
    retentionRemaining,
    retentionReached: retentionRemaining === null ? null : retentionRemaining === 0,
    ...cycleOf(figures),
  }
}
