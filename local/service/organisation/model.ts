/** What the service knows of organisations: their members, seats and invitations. */
import {
  EnterpriseInvitationStatus,
  type EnterpriseMemberRole,
} from '../../../src/shared/service/organisation'
import type { TaskOwner } from '../live/task'
import type { World } from '../world'

const INVITATION_MS = 24 * 3_600_000

/** A seat runs in periods of a month, counted from its start, and renews term by term. */
export interface Seat {
  startedAt: number
  /** Length of a term in months. */
  creditMonth: number
  isPaused: boolean
  renewNext: boolean
}

export interface Member {
  /** The organisation account: it names the workspace in calls and in the usage ledger. */
  accountId: number
  userId: string
  /** The e-mail address or phone number that the user signs in with. */
  target: string
  displayName: string | null
  role: EnterpriseMemberRole
  joinedAt: number
  /** Hours; null follows the organisation. */
  usageLimit: number | null
  seat: Seat | null
  /** The invitation that was accepted, if there was one. */
  invitationId: number | null
  /** Belongs here only for as long as the setting `organisations` says so. */
  isBySetting?: boolean
}

export interface Invitation {
  id: number
  target: string
  status: EnterpriseInvitationStatus
  sentAt: number
}

export interface Organisation {
  id: number
  name: string
  createdAt: number
  /** Made up, with a past; not created by a user. */
  isSample: boolean
  isDeleted: boolean
  /** An address, or a path of the local storage. */
  logo: string | null
  usageLimit: number | null
  keywords: string
  context: string
  members: Member[]
  /** What they used stays in the books. */
  formerMembers: Member[]
  invitations: Invitation[]
  /** The first steps that a client has reported as done. */
  acknowledgedTasks: string[]
}

export interface Membership {
  organisation: Organisation
  member: Member
}

interface Register {
  organisations: Organisation[]
  next: { organisation: number; account: number; invitation: number }
}

/** Samples have numbers of their own, below these for organisations and far above for accounts. */
const register = (world: World): Register =>
  world.area('organisations', () => ({
    organisations: [],
    next: { organisation: 74, account: 501, invitation: 9001 },
  }))

export const allOrganisations = (world: World): readonly Organisation[] => register(world).organisations

export function addOrganisation(
  world: World,
  given: Pick<Organisation, 'name'> & Partial<Organisation>,
): Organisation {
  const organisation: Organisation = {
    id: given.id ?? register(world).next.organisation++,
    createdAt: Date.now(),
    isSample: false,
    isDeleted: false,
    logo: null,
    usageLimit: null,
    keywords: '',
    context: '',
    members: [],
    formerMembers: [],
    invitations: [],
    acknowledgedTasks: [],
    ...given,
  }
  register(world).organisations.push(organisation)
  return organisation
}

export function addMember(
  world: World,
  organisation: Organisation,
  given: Pick<Member, 'target' | 'role'> & Partial<Member>,
): Member {
  const member: Member = {
    accountId: given.accountId ?? register(world).next.account++,
    userId: world.userId(given.target),
    displayName: null,
    joinedAt: Date.now(),
    usageLimit: null,
    seat: null,
    invitationId: null,
    ...given,
  }
  organisation.members.push(member)
  return member
}

/** Whose tasks are those that the member has in the organisation. */
export const taskOwnerOf = ({ userId, accountId }: Member): TaskOwner => ({
  userId,
  workspace: String(accountId),
})

export function removeMember(organisation: Organisation, member: Member): void {
  organisation.members = organisation.members.filter((one) => one !== member)
  organisation.formerMembers.push(member)
}

export function addInvitation(world: World, organisation: Organisation, target: string): Invitation {
  const invitation: Invitation = {
    id: register(world).next.invitation++,
    target,
    status: EnterpriseInvitationStatus.PENDING,
    sentAt: Date.now(),
  }
  organisation.invitations.push(invitation)
  return invitation
}

export const invitationStatus = ({ status, sentAt }: Invitation): EnterpriseInvitationStatus =>
  status === EnterpriseInvitationStatus.PENDING && Date.now() - sentAt > INVITATION_MS
    ? EnterpriseInvitationStatus.EXPIRED
    : status

export const isInvitationOpen = (invitation: Invitation): boolean =>
  invitationStatus(invitation) === EnterpriseInvitationStatus.PENDING

export const findMember = (organisation: Organisation, accountId: unknown): Member | undefined =>
  organisation.members.find((member) => String(member.accountId) === String(accountId))

export const publicIdOf = ({ id }: Organisation): string =>
  `ORG-${(id * 2_654_435_761).toString(36).toUpperCase()}`
