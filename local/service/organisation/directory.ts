/** Members and invitations as rows of the directory. */
import {
  EnterpriseInvitationStatus,
  type EnterpriseMember,
  EnterpriseMemberRole,
  type EnterpriseMemberStatus,
} from '../../../src/shared/service/organisation'
import { selectUsage, totalSeconds } from '../usage/ledger'
import type { World } from '../world'
import { type Invitation, invitationStatus, type Member, type Organisation, type Seat } from './model'
import { currentPeriod, SEAT_ALLOWANCE_SECONDS } from './seatPeriods'

const { OWNER, ADMIN, MEMBER } = EnterpriseMemberRole
const { ACCEPTED, CANCELLED, DECLINED } = EnterpriseInvitationStatus
/**
 * The position in this list is the order in the directory, so a role's place here matters.
 */
const RANKS = [OWNER, ADMIN, MEMBER]

/**
 * A paused seat is still a seat: the member is paused and does not fall back to joined.
 */
export function memberStatus({ seat }: Member): EnterpriseMemberStatus {
  if (!seat) return 'joined'
  return seat.isPaused ? 'paused' : 'subscribed'
}

/** A phone number stands where a user's name would. */
export const accountFields = (target: string): { email: string; userName: string } =>
  target.includes('@') ? { email: target, userName: '' } : { email: '', userName: target }

/**
 * Months left are counted within the running term. With a term of 12, period 0 leaves 11 and
 * period 11 leaves none, while period 12 opens the next term with 11 again. A term of one month
 * always leaves 0.
 */
function seatFields(world: World, accountId: number, seat: Seat) {
  const { index, from, to } = currentPeriod(seat)
  // The ledger knows a member's tasks by the account id as text. Usage above the allowance shows
  // as no time left, not as a negative number.
  const used = totalSeconds(selectUsage(world, { workspace: String(accountId), from, to }))
  return {
    creditMonth: seat.creditMonth,
    remainingCreditMonth: seat.creditMonth - 1 - (index % seat.creditMonth),
    availableSubscriptionTime: Math.max(0, SEAT_ALLOWANCE_SECONDS - used),
    subscriptionEndTime: to,
    renewNext: seat.renewNext,
  }
}

/**
 * A null invitation id gives a null status; any other counts as accepted, since the person is a
 * member. The fields of the seat are missing altogether when there is none.
 */
export const memberRow = (world: World, member: Member): EnterpriseMember => ({
  enterpriseAccountId: member.accountId,
  invitationId: member.invitationId,
  invitationStatus: member.invitationId === null ? null : ACCEPTED,
  userId: Number(member.userId),
  ...accountFields(member.target),
  displayName: member.displayName,
  avatar: world.users.get(member.userId)?.avatar ?? '',
  role: member.role,
  memberStatus: memberStatus(member),
  memberMonthlyUsageLimit: member.usageLimit,
  ...(member.seat && seatFields(world, member.accountId, member.seat)),
})

/**
 * Nobody has joined yet, so there is no account, name or limit, and the role shown is that of a
 * plain member. Only a stored refusal reads as denied; everything else is pending, while
 * invitationStatus works out the finer state.
 */
const invitationRow = (invitation: Invitation): EnterpriseMember => ({
  enterpriseAccountId: null,
  invitationId: invitation.id,
  invitationStatus: invitationStatus(invitation),
  ...accountFields(invitation.target),
  displayName: null,
  role: MEMBER,
  memberStatus: invitation.status === DECLINED ? 'denied' : 'pending',
  memberMonthlyUsageLimit: null,
})

/**
 * Looks for part of the address or of the name, whatever the case. A blank search matches
 * everyone, because every target contains the empty string; a missing name just does not match.
 */
export const matchesMember = (
  one: { target: string; displayName?: string | null },
  search: string,
): boolean =>
  [one.target, one.displayName].some((name) => name?.toLowerCase().includes(search.trim().toLowerCase()))

/** Who leads comes first, who is only invited last. */
export function directoryRows(
  world: World,
  { members, invitations }: Organisation,
  search: string,
  withInvitations: boolean,
): EnterpriseMember[] {
  // Sorting a copy leaves the organisation's own list alone, and members of equal rank keep their
  // order.
  const joined = members
    .filter((one) => matchesMember(one, search))
    .toSorted((a, b) => RANKS.indexOf(a.role) - RANKS.indexOf(b.role))
  // Accepted and cancelled invitations stay out even when invitations are asked for; declined ones
  // are shown.
  const invited = invitations.filter(
    (one) =>
      withInvitations && one.status !== ACCEPTED && one.status !== CANCELLED && matchesMember(one, search),
  )
  return [...joined.map((one) => memberRow(world, one)), ...invited.map(invitationRow)]
}
