/*
 * Answers the sign-in routes by reducing whatever a client brings, a code, a provider's token or a
 * WeChat code, to one account string that enter turns into a session. Bound WeChat accounts,
 * WeChat sign-ins that wait for an address, and Apple tickets are kept in maps that belong to the
 * world. Two ways in take two requests: the Apple callback stores a ticket that login-exchange
 * spends, and wx/loginWithCode stores a state that wx/bindPhoneLogin must bring back.
 */
import { randomUUID } from 'node:crypto'
import * as calls from '../../../src/shared/service/signIn'
import { signedIn, SIGN_IN_AGAIN } from '../access'
import { serve, type CallTo } from '../contract'
import { text, type Answer, type AnyCall, type Refusal, type Routes } from '../http'
import { enter, entranceOf } from '../login'
import { endSession } from '../sessions'
import { readToken } from '../tokens'
import type { World } from '../world'

export const LOCAL_SIGN_IN_CODE = '000000'

const WRONG_PROOF = 1003
const APP_LINK = 'vavuzezi://auth'

export const wrongCode: Refusal = {
  code: calls.WRONG_VERIFY_CODE,
  msg: 'The verification code is wrong or has expired',
}

/**
 * Whom a provider's proof names: the e-mail address in a token, or the proof itself, so that a test can
 * sign anybody in with a plain address.
 */
function accountOf(proof: unknown, provider: string): string {
  const given = text(proof)
  try {
    const claims: unknown = JSON.parse(Buffer.from(given.split('.')[1] ?? '', 'base64url').toString('utf8'))
    const { email } = claims as { email?: unknown }
    if (text(email)) return text(email)
  } catch {
    // No token: the proof is a name.
  }
  // Empty means that nobody is named: withProof refuses it, and the Apple callback reports
  // success=false.
  if (!given) return ''
  return given.includes('@') ? given : `${given}@${provider}.example`
}

/** WeChat accounts that are bound to an address or number. */
const boundWechat = (world: World): Map<string, string> => world.area('wechat accounts', () => new Map())

export function unbindWechat(world: World, target: string): void {
  const bound = boundWechat(world)
  // Several WeChat accounts may lead to one target, so the search goes on after a match. The
  // comparison is exact, and bindPhoneLogin stores its targets in lower case.
  for (const [wechat, account] of bound) if (account === target) bound.delete(wechat)
}

/** Every way into an account. */
export function signInRoutes(world: World): Routes {
  const bound = () => boundWechat(world)
  /** WeChat accounts that wait for an address or number, by state. */
  const unbound = (): Map<string, string> => world.area('wechat sign-ins', () => new Map())
  const appleTickets = (): Map<string, { state: string; account: string }> =>
    world.area('apple tickets', () => new Map())

  function withCode(call: CallTo<typeof calls.loginWithVerifyCode>): Answer<calls.LoginAnswer> {
    const target = text(call.body.target)
    // A missing target gets the same refusal as a wrong code.
    if (!target || text(call.body.code) !== LOCAL_SIGN_IN_CODE) return wrongCode
    return enter(world, entranceOf(call, target, call.body.type))
  }

  function withProof(call: AnyCall, proof: string, provider: string): Answer<calls.LoginAnswer> {
    const account = accountOf(proof, provider)
    return account
      ? enter(world, entranceOf(call, account, provider))
      : { code: WRONG_PROOF, msg: 'The sign-in could not be verified' }
  }

  return serve(calls, {
    'POST /user/sendVerifyCode': () => ({}),
    'POST /user/loginWithVerifyCode': withCode,
    'POST /user/loginWithVerifyCodeAndInvite': withCode,
    'POST /user/google/login': (call) => withProof(call, call.body.credential, 'google'),
    'POST /user/apple/login': (call) => withProof(call, call.body.identityToken, 'apple'),

    /** Apple posts its form here; the answer leads back into the app, with a ticket for the exchange. */
    'POST /user/apple/callback'(call) {
      const form = new URLSearchParams(call.raw.toString('utf8'))
      const state = form.get('state') ?? ''
      const account = accountOf(form.get('id_token') ?? form.get('code'), 'apple')
      const link = new URLSearchParams({ state, success: String(account !== '') })
      if (account) {
        // The link carries a ticket in place of the account, which stays here until the exchange
        // asks for it.
        const ticket = randomUUID()
        appleTickets().set(ticket, { state, account })
        link.set('ticket', ticket)
      }
      return { plain: '', type: 'text/plain', status: 302, headers: { location: `${APP_LINK}?${link}` } }
    },
    'POST /user/apple/login-exchange'(call) {
      const ticket = appleTickets().get(text(call.body.ticket))
      // The state must be the one that came with the callback. A mismatch leaves the ticket in
      // place; a match removes it before entering, so it works once.
      if (!ticket || ticket.state !== text(call.body.state)) return SIGN_IN_AGAIN
      appleTickets().delete(text(call.body.ticket))
      return enter(world, entranceOf(call, ticket.account, 'apple'))
    },

    'POST /user/wx/loginWithCode'(call) {
      const wechat = text(call.body.code)
      const account = bound().get(wechat)
      if (account) return enter(world, entranceOf(call, account, 'wechat'))
      // An unknown WeChat account is remembered under the client's state, for bindPhoneLogin to
      // find.
      unbound().set(text(call.body.state), wechat)
      return { data: { needBindPhone: true } }
    },
    'POST /user/wx/bindPhoneLogin'(call) {
      const wechat = unbound().get(text(call.body.state))
      if (!wechat) return { code: WRONG_PROOF, msg: 'Please sign in with WeChat again' }
      const answer = withCode(call)
      // An answer with a code is a refusal. Nothing is bound then and the state stays, so the user
      // can try another code without returning to WeChat.
      if (!('code' in answer)) {
        bound().set(wechat, text(call.body.target).toLowerCase())
        unbound().delete(text(call.body.state))
      }
      return answer
    },
    'POST /user/wx/bind': signedIn(world, (call, _user, { target }) => {
      bound().set(text(call.body.code), target)
      return {}
    }),
    'POST /user/wx/unbind': signedIn(world, (_call, _user, { target }) => {
      unbindWechat(world, target)
      return {}
    }),

    /** Also confirms the end of a session that has ended already, as after an account was deleted. */
    'POST /user/logout'(call) {
      const claims = readToken(call.headers.authorization)
      if (!claims) return SIGN_IN_AGAIN
      endSession(world, claims.sid)
      return {}
    },
  })
}
