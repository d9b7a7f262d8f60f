/*
 * Derives two rights from the role in an account entry: owners and administrators manage the
 * organisation, plain members may leave it.
 */
import type { AccountContext } from '@/core/account'
import { EnterpriseMemberRole } from '@/features/organisation'

export const managesOrganisation = ({ role }: AccountContext): boolean =>
  role === EnterpriseMemberRole.OWNER || role === EnterpriseMemberRole.ADMIN

export const canLeave = ({ role }: AccountContext): boolean => role === EnterpriseMemberRole.MEMBER
