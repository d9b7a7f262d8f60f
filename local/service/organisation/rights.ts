/** Who may do what in the organisation that a call acts in. */
import { EnterpriseMemberRole } from '../../../src/shared/service/organisation'
import { signedIn, workspaceOf } from '../access'
import type { Answer, AnyCall, Handler, Refusal } from '../http'
import { membershipAt } from '../workspaces'
import type { World } from '../world'
import type { Membership } from './model'

const { OWNER, ADMIN, MEMBER } = EnterpriseMemberRole

export const NO_PERMISSION: Refusal = { code: 5013, msg: 'You have no permission to do this' }

const forRoles =
  (...roles: EnterpriseMemberRole[]) =>
  <Given extends AnyCall, Data>(
    world: World,
    handler: (call: Given, caller: Membership) => NoInfer<Answer<Data> | Promise<Answer<Data>>>,
  ): Handler<Given, Data> =>
    signedIn<Given, Data>(world, (call, user) => {
      const caller = membershipAt(world, user.id, workspaceOf(call))
      if (!caller || !roles.includes(caller.member.role)) return NO_PERMISSION
      // Some calls name their organisation a second time.
      const named = (call.query as URLSearchParams).get('enterpriseId')
      return named === null || named === String(caller.organisation.id)
        ? handler(call, caller)
        : NO_PERMISSION
    })

/** Each wraps an endpoint as `signedIn` does, and hands it the caller's organisation and membership. */
export const asMember = forRoles(OWNER, ADMIN, MEMBER)
export const asAdministrator = forRoles(OWNER, ADMIN)
export const asOwner = forRoles(OWNER)
