/** How a row of the directory is named, and what the current user may do with it. */
import { formatNumber, getCurrentLocale } from '@/locales'
import { type EnterpriseMember, EnterpriseMemberRole } from '@shared/service/organisation'
import { isAdministrator, isInvitationPending } from '../membership/membership'

const { OWNER, ADMIN, MEMBER } = EnterpriseMemberRole

export const NOTHING = '—'

export function memberRowKey({
  enterpriseAccountId,
  invitationId,
  email,
  userName,
}: EnterpriseMember): string {
  // The prefixes keep account 9 and invitation 9 apart. Rows with neither id go by email or user
  // name, and those without either share the key "identity:".
  if (enterpriseAccountId != null) return `account:${enterpriseAccountId}`
  return invitationId != null ? `invitation:${invitationId}` : `identity:${email || userName || ''}`
}

/** Empty for a row without any. */
export const accountOf = (member: EnterpriseMember | null): string => member?.email || member?.userName || ''

export const memberAccountLabel = (member: EnterpriseMember): string => accountOf(member) || NOTHING

export const shownName = (member: EnterpriseMember): string =>
  member.displayName || memberAccountLabel(member)

export function memberInitials(member: EnterpriseMember): string {
  // Trimmed first, or a leading space would make the first word empty. " ada de  lovelace" gives
  // "ada" and the others "de" and "lovelace", hence "AL"; a single word gives one letter.
  const [first = '', ...others] = shownName(member).trim().split(/\s+/)
  // Spreading splits by code point, so a character outside the basic plane such as "𠮷" isn't cut
  // in half.
  const initials = [first, others.at(-1) ?? ''].map((word) => [...word][0] ?? '').join('')
  return initials.toLocaleUpperCase(getCurrentLocale()) || NOTHING
}

/**
 * A row without a status counts as joined.
 */
const hasJoined = ({ memberStatus }: EnterpriseMember): boolean =>
  memberStatus !== 'pending' && memberStatus !== 'denied'

export const mayRename = (member: EnterpriseMember, userRole: number): boolean =>
  member.enterpriseAccountId != null && isAdministrator(userRole)

/** Empty where the role cannot be changed. An administrator promotes; only the owner demotes. */
export function roleChoices(member: EnterpriseMember, userRole: number): EnterpriseMemberRole[] {
  if (!hasJoined(member) || member.role === OWNER) return []
  // Both roles are offered, the member's present one included.
  if (userRole === OWNER) return [ADMIN, MEMBER]
  return userRole === ADMIN && member.role !== ADMIN ? [ADMIN] : []
}

export const mayViewUsage = (member: EnterpriseMember, userRole: number): boolean =>
  member.enterpriseAccountId != null &&
  isAdministrator(userRole) &&
  hasJoined(member) &&
  !isInvitationPending(member)

export function removalOf(member: EnterpriseMember): 'invitation' | 'member' | null {
  // The owner can't be removed, nor can a row with no id to address the request by.
  if (member.role === OWNER || (member.enterpriseAccountId ?? member.invitationId) == null) return null
  // Someone who has an account but whose invitation is still pending counts as an invitation.
  return member.invitationId != null && isInvitationPending(member) ? 'invitation' : 'member'
}

/** As short as the language can say it, such as "80h". */
export const formatLimitHours = (hours: number): string =>
  formatNumber(hours, { style: 'unit', unit: 'hour', unitDisplay: 'narrow' })
