/** A person's place in an organisation, and the words for it. */
import { EnterpriseInvitationStatus, EnterpriseMemberRole } from '@shared/service/organisation'
import { type MessageKey, t } from '@/locales'

export { EnterpriseInvitationStatus, EnterpriseMemberRole }

export const ENTERPRISE_REPORT_TIMEOUT_MS = 60_000

export interface EnterpriseMembership {
  readonly enterpriseAccountId?: string | number | null
  readonly memberStatus?: string | null
  readonly invitationStatus?: number | null
}

/** Every invitation that wasn't accepted, also one that has run out. */
export const isInvitationPending = ({ invitationStatus }: EnterpriseMembership): boolean =>
  invitationStatus != null && invitationStatus !== EnterpriseInvitationStatus.ACCEPTED

/** The owner is one too. */
export const isAdministrator = (role: number | null | undefined): boolean =>
  role === EnterpriseMemberRole.OWNER || role === EnterpriseMemberRole.ADMIN

/**
 * The conditions hold together, and a missing invitationStatus doesn't stop anyone:
 * isInvitationPending answers false for null, so an owner with no invitation on record gets
 * through. The account id is compared with null, not tested for truth, so an id of 0 would count
 * as present. A status of 'subscribed' is refused even for an owner.
 */
export function canManageEnterprise(member: EnterpriseMembership, role: number | null | undefined): boolean {
  return (
    isAdministrator(role) &&
    member.enterpriseAccountId != null &&
    member.memberStatus === 'joined' &&
    !isInvitationPending(member)
  )
}

/**
 * A paused seat still counts as subscribed; 'joined' alone doesn't.
 */
export const isMemberSubscribed = ({ memberStatus }: EnterpriseMembership): boolean =>
  memberStatus === 'subscribed' || memberStatus === 'paused'

/**
 * Falls back to the member label, so a null or unknown role never reads as an administrator.
 */
export function roleLabel(role: number | null | undefined): string {
  if (role === EnterpriseMemberRole.OWNER) return t('organization.roleSuperAdmin')
  return t(role === EnterpriseMemberRole.ADMIN ? 'organization.roleAdmin' : 'organization.roleMember')
}

/**
 * Keys are typed unknown so that statusLabel can look up null or any string without a cast.
 */
const STATUS_LABELS = new Map<unknown, MessageKey>([
  ['subscribed', 'organization.statusSubscribed'],
  ['paused', 'organization.statusPaused'],
  ['joined', 'organization.statusJoined'],
  ['pending', 'organization.statusPending'],
  ['denied', 'organization.statusDenied'],
])

export const statusLabel = (status: string | null | undefined): string =>
  t(STATUS_LABELS.get(status) ?? 'header.unknown')
