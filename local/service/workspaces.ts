/** The organisations as one user sees them: where they belong, and where they are invited. */
import { EnterpriseInvitationStatus, EnterpriseMemberRole } from '../../src/shared/service/organisation'
import {
  addInvitation,
  addMember,
  addOrganisation,
  allOrganisations,
  isInvitationOpen,
  type Membership,
  type Organisation,
  publicIdOf,
  removeMember,
} from './organisation/model'
import { findSample, sampleOrganisation, SAMPLES } from './organisation/samples'
import type { World } from './world'

const { OWNER, ADMIN, MEMBER } = EnterpriseMemberRole

/**
 * Email wins over phone, and the id stands in for a user who has neither or isn't known yet.
 * Invitations are matched against this very string, so another order here would hide those already
 * given.
 */
function targetOf(world: World, userId: string): string {
  const user = world.users.get(userId)
  return user?.email ?? user?.phone ?? userId
}

function enrol(world: World, organisation: Organisation, userId: string, role: EnterpriseMemberRole): void {
  // Former members count too. As `followSettings` runs at every listing, somebody who has left
  // would otherwise be back at the next one.
  if ([...organisation.members, ...organisation.formerMembers].some((one) => one.userId === userId)) return
  addMember(world, organisation, { userId, target: targetOf(world, userId), role, isBySetting: true })
}

/** Brings in the samples that the user's address or the settings ask for. */
function followSettings(world: World, userId: string): void {
  // Both are counts that cut `SAMPLES` into ranges: with 1 and 2, the user belongs to sample 0 and
  // is invited to samples 1 and 2.
  const { organisations, invitations } = world.settings
  const target = targetOf(world, userId)
  SAMPLES.forEach(({ domain }, index) => {
    const isInvited = index >= organisations && index < organisations + invitations
    const exists = findSample(world, index) !== undefined
    // Samples beyond both ranges are made only for a matching mail domain. One that exists goes on
    // even so, because a membership from earlier settings may have to be withdrawn below.
    if (!exists && index >= organisations && !isInvited && !target.endsWith(`@${domain}`)) return
    const sample = sampleOrganisation(world, index)
    if (sample.isDeleted) return
    if (index < organisations) return enrol(world, sample, userId, index === 0 ? ADMIN : MEMBER)
    // Takes back what `enrol` gave when the count was higher. `formerMembers` stays as it is, so a
    // raised count can enrol the user again.
    sample.members = sample.members.filter((one) => one.userId !== userId || !one.isBySetting)
    // Looks at invitations whatever their status, so one that was declined isn't issued anew at
    // the next listing.
    const isKnown = [...sample.members, ...sample.invitations].some((one) => one.target === target)
    if (isInvited && !isKnown) addInvitation(world, sample, target)
  })
}

/** In the order in which the user joined. */
export function membershipsOf(world: World, userId: string): Membership[] {
  // Reading also changes the world: new settings take effect here, at the next listing.
  followSettings(world, userId)
  return allOrganisations(world)
    .flatMap((organisation) =>
      organisation.members.filter((one) => one.userId === userId).map((member) => ({ organisation, member })),
    )
    .toSorted((a, b) => a.member.joinedAt - b.member.joinedAt)
}

/** Also those that the user owns: the same address may sign in again, as somebody else. */
export function leaveOrganisations(world: World, userId: string): void {
  // The list is complete before the first removal, so removing members can't make the loop skip
  // one.
  for (const { organisation, member } of membershipsOf(world, userId)) removeMember(organisation, member)
}

/**
 * Ids are compared as text, so '7' finds account 7 but '07' doesn't, and null finds nothing.
 */
export const membershipAt = (
  world: World,
  userId: string,
  accountId: string | null,
): Membership | undefined =>
  membershipsOf(world, userId).find(({ member }) => String(member.accountId) === accountId)

export const belongsTo = (world: World, userId: string, enterpriseAccountId: string): boolean =>
  membershipAt(world, userId, enterpriseAccountId) !== undefined

/** A logo in the local storage is kept as a path, since the service's port may change. */
export const logoUrlOf = ({ logo }: Organisation, base: string): string | null =>
  logo?.startsWith('/') ? base + logo : logo

export const organisationsOf = (world: World, userId: string, base = '') =>
  membershipsOf(world, userId).map(({ organisation, member }) => ({
    enterpriseAccountId: member.accountId,
    enterpriseId: organisation.id,
    enterprisePublicId: publicIdOf(organisation),
    enterpriseName: organisation.name,
    logoUrl: logoUrlOf(organisation, base),
    role: member.role,
  }))

export function createOrganisation(world: World, ownerId: string, name: string): Organisation {
  const organisation = addOrganisation(world, { name })
  addMember(world, organisation, { userId: ownerId, target: targetOf(world, ownerId), role: OWNER })
  return organisation
}

/**
 * Settings come first, so that invitations they ask for exist before the search. These name an
 * address and no user id, hence the comparison by target.
 */
function openInvitations(world: World, userId: string) {
  followSettings(world, userId)
  const target = targetOf(world, userId)
  return allOrganisations(world).flatMap((organisation) =>
    organisation.invitations
      .filter((one) => one.target === target && isInvitationOpen(one))
      .map((invitation) => ({ organisation, invitation })),
  )
}

export const invitationsOf = (world: World, userId: string) =>
  openInvitations(world, userId).map(({ organisation, invitation }) => ({
    id: invitation.id,
    enterpriseId: organisation.id,
    enterpriseName: organisation.name,
    expired: false,
  }))

/** False when no such invitation waits for the user. */
export function answerInvitation(
  world: World,
  userId: string,
  invitationId: number,
  answer: 'accepted' | 'declined',
): boolean {
  // Searching only the user's own open invitations means that an id meant for somebody else gives
  // false, just like an unknown one.
  const found = openInvitations(world, userId).find(({ invitation }) => invitation.id === invitationId)
  if (!found) return false
  const { organisation, invitation } = found
  // This is the organisation's own object, not a copy, so the new status holds for later calls.
  invitation.status = EnterpriseInvitationStatus[answer === 'accepted' ? 'ACCEPTED' : 'DECLINED']
  if (answer === 'accepted') {
    // Without `isBySetting` this membership outlasts a change of the settings: `followSettings`
    // withdraws only marked ones.
    addMember(world, organisation, { userId, target: invitation.target, role: MEMBER, invitationId })
  }
  return true
}
