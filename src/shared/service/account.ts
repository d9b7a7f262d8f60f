/** The user's own account: profile, settings, workspaces and invitations. */
import * as v from 'valibot'
import { anything, defineCall, id, list, nullish, object, optional } from './contract'

/**
 * Only `id` must be there: without it the whole profile fails. Any other field of a wrong type is
 * logged and read as undefined, and the rest of the profile stays.
 */
const userInfo = object({
  id,
  nickname: nullish(v.string()),
  phone: nullish(v.string()),
  email: nullish(v.string()),
  avatar: nullish(v.string()),
  role: nullish(v.union([v.string(), v.array(v.string())])),
  createTime: nullish(v.union([v.number(), v.string()])),
  /** Where the user heard of us; blank until the survey was answered. */
  source: nullish(v.string()),
})
export type UserProfile = v.InferOutput<typeof userInfo>

export const getUserInfo = defineCall('GET /user/info', { answer: userInfo })

/**
 * The answer is a bare `v.string()`, so null or missing data fails the call instead of passing as
 * an absent name.
 */
export const updateNickname = defineCall('POST /user/nickname', {
  body: object({ nickname: v.string() }),
  /** The name as it was stored. */
  answer: v.string(),
})

export const updateUserSource = defineCall('POST /user/updateSource', {
  body: object({ sources: v.string() }),
  answer: anything,
})

export const sendDeleteCode = defineCall('POST /user/sendDeleteVerifyCode', {
  body: object({ type: v.picklist(['phone', 'email']) }),
  answer: anything,
})

/**
 * The schema doesn't tie `code` or `identityToken` to a `type`: a body with neither still passes,
 * so the caller has to add the right one. `apple` can't be given to `sendDeleteCode`.
 */
export const deleteAccount = defineCall('POST /user/deleteWithVerifyCode', {
  body: object({
    type: v.picklist(['phone', 'email', 'apple']),
    code: optional(v.string()),
    identityToken: optional(v.string()),
  }),
  answer: anything,
})

/**
 * Absent, null and malformed all read as undefined, so test with `=== false`; a plain falsy check
 * would take an unset value for off.
 */
const userSettings = object({
  /** The service names new records; only `false` turns it off. */
  aiRecordTitlesEnabled: optional(v.boolean()),
})
export type UserSettings = v.InferOutput<typeof userSettings>

/**
 * Missing data reads as `{}`, which leaves the titles on.
 */
export const getUserSettings = defineCall('GET /user/settings', { answer: optional(userSettings, {}) })
export const saveUserSettings = defineCall('POST /user/settings', { body: userSettings, answer: anything })

export const validateInviteCode = defineCall('GET /kol-invite/validate', {
  query: object({ code: v.string() }),
  answer: object({
    valid: v.boolean(),
    rewardAvailable: optional(v.boolean()),
    giftSeconds: optional(v.number()),
  }),
})
export type KolInviteValidation = v.InferOutput<typeof validateInviteCode.answer>

/**
 * Strict in a row, lenient as the current type: with `team` in both places, `list` drops that
 * context, while `currentContextType` reads as `personal`.
 */
const contextType = v.picklist(['personal', 'enterprise'])
export type ContextType = v.InferOutput<typeof contextType>

const accountContext = object({
  contextType,
  enterpriseAccountId: nullish(id),
  enterpriseId: nullish(id),
  enterprisePublicId: nullish(v.string()),
  enterpriseName: nullish(v.string()),
  logoUrl: nullish(v.string()),
  role: nullish(v.number()),
  current: optional(v.boolean()),
})
export type AccountContext = v.InferOutput<typeof accountContext>

/**
 * `currentEnterpriseAccountId` is null when absent too, so readers need no check for undefined.
 */
export const getAccountContexts = defineCall('GET /user/account_contexts', {
  answer: object({
    currentContextType: optional(contextType, 'personal'),
    currentEnterpriseAccountId: optional(v.nullable(id), null),
    /** No fallback: an empty list would push the user out of their organisation. */
    contexts: list(accountContext),
    hasEnterpriseAccount: optional(v.boolean(), false),
  }),
})
export type AccountContextsResponse = v.InferOutput<typeof getAccountContexts.answer>

const invitation = object({
  id,
  enterpriseId: id,
  enterpriseName: optional(v.string(), ''),
  expired: optional(v.boolean()),
})
export type EnterpriseInvitation = v.InferOutput<typeof invitation>

/**
 * Unlike `contexts` above, a missing or malformed list here reads as no invitations. A row without
 * `id` or `enterpriseId` is dropped.
 */
export const getPendingInvitations = defineCall('GET /enterprise/invitation/pending', {
  answer: optional(list(invitation), []),
})

/**
 * The id travels in the query; neither call has a body.
 */
const invitationReply = { query: object({ invitationId: id }), answer: anything }
export const acceptInvitation = defineCall('POST /enterprise/invitation/accept', invitationReply)
export const declineInvitation = defineCall('POST /enterprise/invitation/decline', invitationReply)
