/** The seats' allowances, added up. */
import type { MemberPeriodUsage } from '@shared/service/organisationCosts'
import { isMemberSubscribed } from '../../membership/membership'
import { toFiniteNumber, toNonNegativeNumber } from '../../report/figures'
import { createUniqueIdCheck } from '../../workbook/reportExport'

export interface SeatAllowanceSummary {
  count: number
  paused: number
  /** Seconds. Null when any seat lacks its figure, since the rest would pass for the whole. */
  allowance: number | null
  used: number | null
  remaining: number | null
  share: number | null
}

const WITHOUT_SEAT = new Set<unknown>(['joined', 'pending', 'denied'])

const sumNonNegativeField = (rows: MemberPeriodUsage[], field: keyof MemberPeriodUsage): number | null =>
  toFiniteNumber(rows.reduce((sum, row) => sum + (toNonNegativeNumber(row[field]) ?? Number.NaN), 0))

/** Null when a member's status is unknown, and with it the number of seats. */
export function summarizeCurrentSeats(
  periods: MemberPeriodUsage[] | null | undefined,
): SeatAllowanceSummary | null {
  if (!periods) throw new Error('Invalid current seat periods')
  const seats = periods.filter(({ memberStatus }) => !WITHOUT_SEAT.has(memberStatus))
  const isNew = createUniqueIdCheck()
  for (const seat of seats) {
    if (!isMemberSubscribed(seat)) return null
    const id = seat.enterpriseAccountId
    if (!isNew(id) || !Number.isSafeInteger(Number(id))) throw new Error('Invalid or duplicate current seat')
  }
  const allowance = sumNonNegativeField(seats, 'creditTime')
  const used = sumNonNegativeField(seats, 'memberSubscriptionUsageTime')
  return {
    count: seats.length,
    paused: seats.filter(({ memberStatus }) => memberStatus === 'paused').length,
    allowance,
    used,
    remaining: sumNonNegativeField(seats, 'remainingTime'),
    share: allowance && used !== null && used <= allowance ? used / allowance : null,
  }
}
