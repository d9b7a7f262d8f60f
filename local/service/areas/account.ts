import type { Answer, Call, Routes } from '../http'
import { issueToken } from '../tokens'
import { signedIn, type World } from '../world'

export const LOCAL_SIGN_IN_CODE = '000000'
const WRONG_CODE = 1002

const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

export function accountRoutes(world: World): Routes {
  function signIn(call: Call): Answer {
    const target = text(call.body.target).toLowerCase()
    if (!target || text(call.body.code) !== LOCAL_SIGN_IN_CODE) {
      return { code: WRONG_CODE, msg: 'The verification code is wrong or has expired' }
    }
    const id = world.userId(target)
    const isNew = !world.users.has(id)
    world.user({ id, target })
    const region = text(call.headers['x-region']) || 'global'
    const token = issueToken({ id, region, loginType: text(call.body.type) || 'email', target })
    return { data: { token, newUser: isNew } }
  }

  return {
    'POST /user/sendVerifyCode': () => ({}),
    'POST /user/loginWithVerifyCodeAndInvite': signIn,
    'POST /user/logout': signedIn(world, (_call, _user, claims) => {
      world.revokedSessions.add(claims.sid)
      return {}
    }),
    'GET /user/info': signedIn(world, (_call, user) => ({ data: user })),
    'POST /user/nickname': signedIn(world, (call, user) => {
      user.nickname = text(call.body.nickname) || user.nickname
      return { data: user.nickname }
    }),
    'GET /user/account_contexts': signedIn(world, () => ({
      data: {
        currentContextType: 'personal',
        currentEnterpriseAccountId: null,
        hasEnterpriseAccount: false,
        contexts: [
          {
            contextType: 'personal',
            enterpriseAccountId: null,
            enterpriseId: null,
            role: null,
            current: true,
          },
        ],
      },
    })),
    'GET /enterprise/invitation/pending': signedIn(world, () => ({ data: [] })),
  }
}
