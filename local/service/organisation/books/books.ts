/**
 * An organisation's books. They are worked out from its seats and the usage ledger whenever they are asked
 * for, and every report is a selection from them: so no two reports can disagree.
 */
import { deductedSeconds, selectUsage, type UsageEntry } from '../../usage/ledger'
import type { World } from '../../world'
import type { Member, Organisation } from '../model'
import { SEAT_ALLOWANCE_SECONDS, type SeatPeriod, seatPeriods } from '../seatPeriods'
import { createDiscounts } from './discounts'
import { type Prices, pricesIn } from './prices'

const DAY_MS = 86_400_000
/** In a sample, a seat that is paused was once paid back: in this period of it, so many days in. */
const REFUND = { period: 6, afterDays: 3 }

/** Something that cost money or time. A refund costs less than nothing. */
export interface Charge {
  kind: 'task' | 'seat' | 'refund'
  time: number
  member: Member
  /** The seat's period that it falls into. */
  period?: SeatPeriod
  cents: number
  planSeconds: number
  balanceSeconds: number
  task?: UsageEntry
}

export interface LedgerEntry {
  id: number
  kind: Charge['kind'] | 'topUp' | 'bonus'
  time: number
  /** What it adds to the balance. */
  cents: number
  balanceCents: number
  member?: Member
}

export interface Books {
  organisation: Organisation
  prices: Prices
  /** Both with the oldest first. */
  charges: Charge[]
  ledger: LedgerEntry[]
  discount: ReturnType<ReturnType<typeof createDiscounts>['at']>
}

export const billedSeconds = ({ planSeconds, balanceSeconds }: Charge): number => planSeconds + balanceSeconds

/** A seat's allowance is used first; the rest of a task is paid from the balance. */
function taskCharges(world: World, member: Member, periods: SeatPeriod[], prices: Prices): Charge[] {
  const left = periods.map(() => SEAT_ALLOWANCE_SECONDS)
  return selectUsage(world, { workspace: String(member.accountId) })
    .toReversed()
    .map((task) => {
      const time = task.startedAt
      const period = periods.find(({ from, to }) => from <= time && time < to)
      const planSeconds = period ? Math.min(left[period.index]!, deductedSeconds(task)) : 0
      if (period) left[period.index]! -= planSeconds
      const balanceSeconds = deductedSeconds(task) - planSeconds
      const cents = (balanceSeconds / 3600) * prices.hourCents
      return { kind: 'task', time, member, period, cents, planSeconds, balanceSeconds, task }
    })
}

/** A term is paid for on its first day. */
function seatCharges(member: Member, periods: SeatPeriod[], prices: Prices, isSample: boolean): Charge[] {
  const { seat } = member
  if (!seat) return []
  const cents = prices.seatCents[seat.creditMonth] ?? prices.seatCents[1]! * seat.creditMonth
  return periods
    .filter(({ index }) => index % seat.creditMonth === 0)
    .flatMap((period) => {
      const paid: Charge = {
        kind: 'seat',
        time: period.from,
        member,
        period,
        cents,
        planSeconds: 0,
        balanceSeconds: 0,
      }
      if (!isSample || !seat.isPaused || period.index !== REFUND.period) return [paid]
      return [paid, { ...paid, kind: 'refund', time: period.from + REFUND.afterDays * DAY_MS }]
    })
}

/**
 * The owner pays in by standing order: a sample's when the balance runs low, any other when the welcome bonus
 * and what followed it are spent.
 */
function writeLedger(
  { isSample, createdAt }: Organisation,
  charges: Charge[],
  { topUpCents }: Prices,
): LedgerEntry[] {
  const ledger: LedgerEntry[] = []
  const balance = (): number => ledger.at(-1)?.balanceCents ?? 0
  const enter = (kind: LedgerEntry['kind'], time: number, cents: number, member?: Member) =>
    ledger.push({ id: 100_001 + ledger.length, kind, time, cents, balanceCents: balance() + cents, member })

  const bonusCents = topUpCents / 10
  const reserveCents = isSample ? topUpCents / 4 : 0
  if (!isSample) enter('bonus', createdAt, bonusCents)
  for (const { kind, time, cents, member } of charges) {
    if (cents === 0) continue
    while (balance() - cents < reserveCents) {
      enter('topUp', time, topUpCents)
      if (ledger.length === 1) enter('bonus', time, bonusCents)
    }
    enter(kind, time, -cents, member)
  }
  return ledger
}

export function booksOf(world: World, organisation: Organisation, region: string): Books {
  const prices = pricesIn(region)
  const charges = [...organisation.members, ...organisation.formerMembers]
    .flatMap((member) => {
      const periods = member.seat ? seatPeriods(member.seat) : []
      return [
        ...seatCharges(member, periods, prices, organisation.isSample),
        ...taskCharges(world, member, periods, prices),
      ]
    })
    .toSorted((a, b) => a.time - b.time)

  const discounts = createDiscounts(prices, organisation.createdAt)
  const paidFor = new Map<SeatPeriod | undefined, number>()
  for (const charge of charges) {
    const { percent } = discounts.at(charge.time)
    const due = Math.round((charge.cents * (100 - percent)) / 100)
    charge.cents = charge.kind === 'refund' ? -paidFor.get(charge.period)! : due
    if (charge.kind === 'seat') paidFor.set(charge.period, due)
    discounts.spend(charge.cents)
  }

  const ledger = writeLedger(organisation, charges, prices)
  return { organisation, prices, charges, ledger, discount: discounts.at(Date.now()) }
}
