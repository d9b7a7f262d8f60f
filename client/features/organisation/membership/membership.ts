/** The words for a person's place in an organisation, as they travel on the wire. */

export const EnterpriseMemberRole = { OWNER: 1, MEMBER: 2, ADMIN: 3 } as const
export type EnterpriseMemberRole = (typeof EnterpriseMemberRole)[keyof typeof EnterpriseMemberRole]

export const EnterpriseInvitationStatus = {
  PENDING: 0,
  ACCEPTED: 1,
  DECLINED: 2,
  CANCELLED: 3,
  EXPIRED: 4,
} as const
export type EnterpriseInvitationStatus =
  (typeof EnterpriseInvitationStatus)[keyof typeof EnterpriseInvitationStatus]

/** With an active seat, a paused one, or none; invited; refused. */
export type EnterpriseMemberStatus = 'subscribed' | 'paused' | 'joined' | 'pending' | 'denied'

/** Business code of invitations that conflict with existing ones. */
export const ENTERPRISE_INVITE_CONFLICT_CODE = 5014
export const ENTERPRISE_REPORT_TIMEOUT_MS = 60_000

export interface EnterpriseMembership {
  readonly enterpriseAccountId?: string | number | null
  readonly memberStatus?: string | null
  readonly invitationStatus?: number | null
}

/** Every invitation that wasn't accepted, also one that has run out. */
export const isInvitationPending = ({ invitationStatus }: EnterpriseMembership): boolean =>
  invitationStatus != null && invitationStatus !== EnterpriseInvitationStatus.ACCEPTED

export function canManageEnterprise(member: EnterpriseMembership, role: number | null | undefined): boolean {
  return (
    (role === EnterpriseMemberRole.OWNER || role === EnterpriseMemberRole.ADMIN) &&
    member.enterpriseAccountId != null &&
    member.memberStatus === 'joined' &&
    !isInvitationPending(member)
  )
}

export const isMemberSubscribed = ({ memberStatus }: EnterpriseMembership): boolean =>
  memberStatus === 'subscribed' || memberStatus === 'paused'
