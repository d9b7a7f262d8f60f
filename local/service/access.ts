import { text, type Answer, type AnyCall, type Handler, type Refusal } from './http'
import { touchSession } from './sessions'
import type { TokenClaims } from './tokens'
import { belongsTo } from './workspaces'
import type { User, World } from './world'

const ORGANISATION_GONE = 5010

export const SIGN_IN_AGAIN: Refusal = { code: 401, msg: 'Please sign in again', status: 401 }

/** The organisation account that a call acts in; null for the user's own space. */
export const workspaceOf = (call: AnyCall): string | null => text(call.headers['x-account-context']) || null

/** Wraps an endpoint that only a signed-in caller may use, in a workspace of theirs. */
export function signedIn<Given extends AnyCall, Data>(
  world: World,
  handler: (call: Given, user: User, claims: TokenClaims) => NoInfer<Answer<Data> | Promise<Answer<Data>>>,
): Handler<Given, Data> {
  return (call) => {
    const claims = world.claims(call.headers.authorization)
    if (!claims) return SIGN_IN_AGAIN
    touchSession(world, claims, call.headers)
    const workspace = workspaceOf(call)
    if (workspace && !belongsTo(world, claims.id, workspace)) {
      return { code: ORGANISATION_GONE, msg: 'You no longer belong to this organization' }
    }
    return handler(call, world.user(claims), claims)
  }
}
