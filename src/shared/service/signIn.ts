/** Signing in and out. */
import * as v from 'valibot'
import { anything, defineCall, nullish, object, optional } from './contract'

const verifyCodeType = v.picklist(['phone', 'email'])
export type VerifyCodeType = v.InferOutput<typeof verifyCodeType>

const giftFields = {
  giftStatus: optional(v.string()),
  grantedSeconds: optional(v.number()),
  validEndTime: nullish(v.union([v.number(), v.string()])),
}
const loginGift = object(giftFields)
export type LoginGift = v.InferOutput<typeof loginGift>

const inviteGift = object({ ...giftFields, failureReason: optional(v.string()) })
export type InviteGiftResult = v.InferOutput<typeof inviteGift>

const loginResult = object({
  token: optional(v.string()),
  /** WeChat only: no token yet, a phone number or e-mail address must be bound first. */
  needBindPhone: optional(v.boolean()),
  newUser: optional(v.boolean()),
  firstLoginGift: optional(loginGift),
  inviteGift: optional(inviteGift),
})
export type LoginResult = v.InferOutput<typeof loginResult>

/** The access token itself, or a record that may hold one. */
export const loginAnswer = optional(v.union([v.string(), loginResult]), {})
export type LoginAnswer = v.InferOutput<typeof loginAnswer>

const addressee = { type: verifyCodeType, target: v.string() }
const proofByCode = { ...addressee, code: v.string() }
/** What the service wants to know about a new account. */
const origin = { inviteCode: optional(v.string()), deviceCountry: optional(v.string()) }

export const sendVerifyCode = defineCall('POST /user/sendVerifyCode', {
  body: object(addressee),
  answer: anything,
})

export const loginWithVerifyCode = defineCall('POST /user/loginWithVerifyCode', {
  body: object(proofByCode),
  answer: loginAnswer,
})

export const loginWithVerifyCodeAndInvite = defineCall('POST /user/loginWithVerifyCodeAndInvite', {
  body: object({ ...proofByCode, ...origin }),
  answer: loginAnswer,
})

export const googleLogin = defineCall('POST /user/google/login', {
  body: object({ credential: v.string(), ...origin }),
  answer: loginAnswer,
})

export const appleLogin = defineCall('POST /user/apple/login', {
  body: object({ identityToken: v.string(), ...origin }),
  answer: loginAnswer,
})

/** Apple posts its form here; the answer is a redirect into the app. */
export const appleCallback = defineCall('POST /user/apple/callback', { answer: anything })

export const exchangeAppleTicket = defineCall('POST /user/apple/login-exchange', {
  body: object({ ticket: v.string(), state: v.string() }),
  answer: loginAnswer,
})

export const wechatLogin = defineCall('POST /user/wx/loginWithCode', {
  body: object({ state: v.string(), code: v.string() }),
  answer: loginAnswer,
})

export const wechatBindLogin = defineCall('POST /user/wx/bindPhoneLogin', {
  body: object({ ...proofByCode, state: v.string() }),
  answer: loginAnswer,
})

export const bindWechat = defineCall('POST /user/wx/bind', {
  body: object({ code: v.string() }),
  answer: anything,
})
export const unbindWechat = defineCall('POST /user/wx/unbind', { answer: anything })

export const logout = defineCall('POST /user/logout', { answer: anything })

/** The business code for a verification code that is wrong or has expired. */
export const WRONG_VERIFY_CODE = 1002
