import type { Router } from 'vue-router'
import type { AccountContext } from '@/core/account'
import { RouteName } from '@/core/routes'
import { EnterpriseMemberRole } from '@/features/organisation'

export const managesOrganisation = ({ role }: AccountContext): boolean =>
  role === EnterpriseMemberRole.OWNER || role === EnterpriseMemberRole.ADMIN

/** A client without the organisation's pages offers no way to them. */
export const canOpenOrganisation = (router: Router, entry: AccountContext): boolean =>
  managesOrganisation(entry) && router.hasRoute(RouteName.ORGANIZATION)

export const canLeave = ({ role }: AccountContext): boolean => role === EnterpriseMemberRole.MEMBER
