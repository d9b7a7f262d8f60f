/** The calls by which members are invited, changed and removed. */
import * as calls from '../../../src/shared/service/organisation'
import { signedIn } from '../access'
import { LOCAL_SIGN_IN_CODE, wrongCode } from '../areas/signIn'
import { serve } from '../contract'
import type { Answer, Refusal, Routes } from '../http'
import { regionOf } from '../login'
import { invalid } from '../records/access'
import { endTasksOf } from '../records/removal'
import { membershipAt } from '../workspaces'
import type { World } from '../world'
import { directoryRows } from './directory'
import {
  addInvitation,
  findMember,
  isInvitationOpen,
  type Member,
  type Organisation,
  removeMember,
  taskOwnerOf,
} from './model'
import { pageOf } from './paging'
import { asAdministrator, NO_PERMISSION } from './rights'

const { OWNER, ADMIN, MEMBER } = calls.EnterpriseMemberRole
const { ACCEPTED, CANCELLED } = calls.EnterpriseInvitationStatus

const NO_SUCH_MEMBER: Refusal = { code: 5012, msg: 'This person is no longer a member' }
const NO_SUCH_INVITATION: Refusal = { code: 5011, msg: 'This invitation is no longer valid' }
const BAD_LIMIT = invalid('A limit is a whole number of hours from 40 to 2000')

/**
 * Looks up the member and runs the action only if there is one, so the actions below need no check
 * of their own. The id may be text from a query or a value from a body, hence unknown.
 */
function withMember<Data>(
  organisation: Organisation,
  accountId: unknown,
  act: (member: Member) => Answer<Data>,
): Answer<Data> {
  const member = findMember(organisation, accountId)
  return member ? act(member) : NO_SUCH_MEMBER
}

/** The owner stands above all others, an administrator above plain members. */
const outranks = (caller: Member, other: Member): boolean =>
  other.role !== OWNER && (caller.role === OWNER || other.role === MEMBER)

/**
 * Gives the first reason that applies, or null if the person can be invited. The target must
 * already be trimmed and in lower case, as invite() passes it, because it is compared exactly.
 */
function conflictOf({ members, invitations }: Organisation, target: string, region: string): string | null {
  const isAddress = /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(target)
  // A mobile number is accepted in the cn region only: eleven digits, a 1 and then a digit from 3
  // to 9.
  if (!isAddress && !(region === 'cn' && /^1[3-9]\d{9}$/.test(target))) return 'INVALID'
  if (members.some((one) => one.target === target)) return 'ALREADY_MEMBER'
  // An invitation that is no longer open is no conflict; invite() replaces it.
  return invitations.some((one) => one.target === target && isInvitationOpen(one)) ? 'ALREADY_PENDING' : null
}

/** All of them, or none. */
function invite(world: World, organisation: Organisation, recipients: string[], region: string): Answer {
  // Brings each recipient to the form in which targets are stored and compared.
  const targetOf = (recipient: string): string => recipient.trim().toLowerCase()
  // Everyone is checked before anything changes. A conflict names the recipient as it was typed,
  // so that the client can find it in its own list.
  const conflicts = recipients
    .map((recipient) => ({ recipient, reason: conflictOf(organisation, targetOf(recipient), region) }))
    .filter(({ reason }) => reason !== null)
  if (conflicts.length > 0) {
    const msg = 'Some of these people cannot be invited'
    return { code: calls.ENTERPRISE_INVITE_CONFLICT_CODE, msg, data: { conflicts } }
  }
  // The set merges recipients that differ only in case or outer spaces, so each person gets one
  // invitation.
  const targets = new Set(recipients.map(targetOf))
  // A new invitation takes the place of one that was declined or has run out.
  organisation.invitations = organisation.invitations.filter(({ target }) => !targets.has(target))
  // Runs after the old invitations are gone; the other way round, the filter would remove the new
  // ones as well.
  for (const target of targets) addInvitation(world, organisation, target)
  return {}
}

export function memberRoutes(world: World): Routes {
  // Shared by removal and leaving, so both also end the member's tasks. The member object outlives
  // its removal from the list and still tells whose tasks they are.
  function endMembership(organisation: Organisation, member: Member): void {
    removeMember(organisation, member)
    endTasksOf(world, taskOwnerOf(member))
  }

  return serve(calls, {
    'GET /enterprise/member/page': asAdministrator(world, ({ query }, { organisation }) => {
      // Invitations are listed only on an explicit true.
      const withInvitations = query.get('includePendingInvitation') === 'true'
      return {
        data: pageOf(directoryRows(world, organisation, query.get('name') ?? '', withInvitations), query),
      }
    }),

    'POST /enterprise/member/invite': asAdministrator(world, (call, { organisation }) =>
      invite(world, organisation, call.body.emails, regionOf(call)),
    ),
    'POST /enterprise/invitation/cancel': asAdministrator(world, ({ query }, { organisation }) => {
      // Ids are compared as text, so a missing one finds nothing.
      const invitation = organisation.invitations.find(({ id }) => String(id) === query.get('invitationId'))
      // Whoever has accepted is a member by now and has to be removed as one.
      if (!invitation || invitation.status === ACCEPTED) return NO_SUCH_INVITATION
      // The invitation stays in the list with its new status, and the directory leaves it out.
      invitation.status = CANCELLED
      return {}
    }),

    'POST /enterprise/member/changeRole': asAdministrator(world, ({ query }, caller) =>
      withMember(caller.organisation, query.get('targetEnterpriseAccountId'), (member) => {
        const role = Number(query.get('newRole'))
        // A missing or odd value is refused here, and so is the owner's role: ownership cannot be
        // handed over by this call.
        if (role !== ADMIN && role !== MEMBER) return invalid('No such role')
        // An administrator can therefore change plain members only, and nobody can change the
        // owner, not even the owner.
        if (!outranks(caller.member, member)) return NO_PERMISSION
        member.role = role
        return {}
      }),
    ),
    'POST /enterprise/member/display_name': asAdministrator(world, ({ body }, { organisation }) =>
      withMember(organisation, body.targetEnterpriseAccountId, (member) => {
        const name = body.displayName.trim()
        // Spreading the name counts code points, so an emoji outside the basic plane counts as one
        // and not as two.
        if ([...name].length > calls.DISPLAY_NAME_MAX_LENGTH) return invalid('This name is too long')
        // A name of nothing but spaces clears the display name.
        member.displayName = name || null
        return {}
      }),
    ),

    'GET /enterprise/usage_limit': asAdministrator(world, (_call, { organisation }) => ({
      data: { memberMonthlyUsageLimit: organisation.usageLimit },
    })),
    'POST /enterprise/usage_limit': asAdministrator(world, ({ body }, { organisation }) => {
      if (!calls.isValidUsageLimit(body.memberMonthlyUsageLimit)) return BAD_LIMIT
      organisation.usageLimit = body.memberMonthlyUsageLimit
      return {}
    }),
    'GET /enterprise/member/usage_limit': asAdministrator(world, ({ query }, { organisation }) =>
      withMember(organisation, query.get('targetEnterpriseAccountId'), (member) => ({
        data: {
          organizationMonthlyUsageLimit: organisation.usageLimit ?? calls.USAGE_LIMIT_HOURS.usual,
          memberMonthlyUsageLimit: member.usageLimit,
        },
      })),
    ),
    'POST /enterprise/member/usage_limit': asAdministrator(world, ({ body }, { organisation }) =>
      withMember(organisation, body.targetEnterpriseAccountId, (member) => {
        const hours = body.memberMonthlyUsageLimit
        // Null passes without the check and takes the member's own limit away; any number has to
        // be valid.
        if (hours !== null && !calls.isValidUsageLimit(hours)) return BAD_LIMIT
        member.usageLimit = hours
        return {}
      }),
    ),

    'POST /enterprise/member/sendRemoveVerifyCode': asAdministrator(world, () => ({})),
    'POST /enterprise/member/remove': asAdministrator(world, ({ body }, caller) =>
      withMember(caller.organisation, body.targetEnterpriseAccountId, (member) => {
        // Not the code for missing rights, which would send the administrator away from the page.
        if (!outranks(caller.member, member)) return invalid('Only the owner can remove an administrator')
        // The checks run in this order, so a caller without the right to remove this member hears
        // of that before the code or the seat is looked at.
        if (body.verifyCode !== LOCAL_SIGN_IN_CODE) return wrongCode
        // The seat has to be gone first; even the owner cannot remove someone who holds one.
        if (member.seat) return invalid('A member who holds a seat cannot be removed')
        endMembership(caller.organisation, member)
        return {}
      }),
    ),
    // From any workspace: the list of workspaces offers it for each.
    'POST /enterprise/member/leave': signedIn(world, ({ query }, user) => {
      // Searches among the caller's own memberships, so the account id can pick one of them but
      // never someone else's.
      const own = membershipAt(world, user.id, query.get('targetEnterpriseAccountId'))
      if (!own) return NO_SUCH_MEMBER
      // An organisation would be left without its owner, and no call here names a new one.
      if (own.member.role === OWNER) return invalid('The owner cannot leave the organization')
      endMembership(own.organisation, own.member)
      return {}
    }),
  })
}
