/*
 * Answers the calls about the signed-in user's own account. Most handlers go through signedIn,
 * which hands them the user object, and the plain changes are made on that object itself. The
 * settings, sessions, invitations and organisations of the user are read and changed by helpers
 * that take the shared world and the user's id. Deletion is the one long path: a proof is checked
 * first, then these helpers run one after another.
 */
import * as calls from '../../../src/shared/service/account'
import { signedIn } from '../access'
import { serve, type HandlerFor } from '../contract'
import { text, type Routes } from '../http'
import { forgetOrders } from '../orders/samples'
import { removeRecordsOf } from '../records/removal'
import { checkReferral } from '../referral'
import { endSession, sessionsOf } from '../sessions'
import { removeUsage } from '../usage/ledger'
import { changeSettings, settingsOf } from '../userSettings'
import { answerInvitation, invitationsOf, leaveOrganisations, organisationsOf } from '../workspaces'
import type { World } from '../world'
import { LOCAL_SIGN_IN_CODE, unbindWechat, wrongCode } from './signIn'

const NO_SUCH_INVITATION = 5011

/** The user's own account: who they are, which workspaces they have, and its end. */
export function accountRoutes(world: World): Routes {
  // Accepting and declining differ in the answer alone, so both routes share this handler and the
  // type of the accept call.
  const answerWith = (answer: 'accepted' | 'declined'): HandlerFor<typeof calls.acceptInvitation> =>
    signedIn(world, (call, user) => {
      // A missing id becomes 0 and a malformed one NaN. Neither is refused here, so
      // answerInvitation has to find no match for them.
      const invitationId = Number(call.query.get('invitationId'))
      return answerInvitation(world, user.id, invitationId, answer)
        ? {}
        : { code: NO_SUCH_INVITATION, msg: 'This invitation is no longer valid' }
    })

  return serve(calls, {
    'GET /user/info': signedIn(world, (_call, user) => ({ data: { ...user, id: Number(user.id) } })),
    'POST /user/nickname': signedIn(world, (call, user) => {
      // An empty nickname keeps the old one, so the reply holds the name in force, which may not
      // be the one sent.
      user.nickname = text(call.body.nickname) || user.nickname
      return { data: user.nickname }
    }),
    'POST /user/updateSource': signedIn(world, (call, user) => {
      // Unlike the nickname, an empty value is stored here and replaces the earlier source.
      user.source = text(call.body.sources)
      return {}
    }),

    'GET /user/settings': signedIn(world, (_call, user) => ({ data: settingsOf(world, user.id) })),
    'POST /user/settings': signedIn(world, (call, user) => {
      changeSettings(world, user.id, call.body)
      return {}
    }),

    'POST /user/sendDeleteVerifyCode': signedIn(world, () => ({})),
    'POST /user/deleteWithVerifyCode': signedIn(world, (call, user, { target }) => {
      // The type picks the proof: 'apple' asks for an identity token that is not empty, while
      // other types, or none, ask for the local sign-in code.
      const isProven =
        call.body.type === 'apple'
          ? text(call.body.identityToken) !== ''
          : text(call.body.code) === LOCAL_SIGN_IN_CODE
      // This must stay ahead of the removals: a failed proof leaves the account untouched.
      if (!isProven) return wrongCode
      for (const { id } of sessionsOf(world, user.id)) endSession(world, id)
      removeRecordsOf(world, user.id)
      leaveOrganisations(world, user.id)
      // What was used in an organisation stays in its books.
      removeUsage(world, { userId: user.id, workspace: null })
      forgetOrders(world, user.id)
      unbindWechat(world, target)
      // The user goes last, so that every step above still runs while the world knows them.
      world.forgetUser(user.id)
      return {}
    }),

    'GET /kol-invite/validate': (call) => ({ data: checkReferral(text(call.query.get('code'))) }),

    'GET /user/account_contexts': signedIn(world, (call, user) => {
      const organisations = organisationsOf(world, user.id, call.base)
      // The personal workspace is listed first and marked as current, in step with
      // currentContextType below. Organisations follow with current false, even for a user who
      // belongs to several.
      const personal = {
        contextType: 'personal' as const,
        enterpriseAccountId: null,
        enterpriseId: null,
        role: null,
        current: true,
      }
      return {
        data: {
          currentContextType: 'personal',
          currentEnterpriseAccountId: null,
          hasEnterpriseAccount: organisations.length > 0,
          contexts: [
            personal,
            ...organisations.map((one) => ({ contextType: 'enterprise' as const, ...one, current: false })),
          ],
        },
      }
    }),
    'GET /enterprise/invitation/pending': signedIn(world, (_call, user) => ({
      data: invitationsOf(world, user.id),
    })),
    'POST /enterprise/invitation/accept': answerWith('accepted'),
    'POST /enterprise/invitation/decline': answerWith('declined'),
  })
}
