/** Organisations: creating one, its members, its name, logo and knowledge, and its first steps. */
import * as v from 'valibot'
import { anything, defineCall, id, list, nullish, object, optional } from './contract'

export const EnterpriseMemberRole = { OWNER: 1, MEMBER: 2, ADMIN: 3 } as const
export type EnterpriseMemberRole = (typeof EnterpriseMemberRole)[keyof typeof EnterpriseMemberRole]

export const EnterpriseInvitationStatus = {
  PENDING: 0,
  ACCEPTED: 1,
  DECLINED: 2,
  CANCELLED: 3,
  EXPIRED: 4,
} as const
export type EnterpriseInvitationStatus =
  (typeof EnterpriseInvitationStatus)[keyof typeof EnterpriseInvitationStatus]

/** With an active seat, a paused one, or none; invited; refused. */
export type EnterpriseMemberStatus = 'subscribed' | 'paused' | 'joined' | 'pending' | 'denied'

/** The kinds of entries in the ledger of the balance. */
export const EnterpriseCreditRecordType = { TOPUP: 1, SPEND: 2, REFUND: 3 } as const
export type EnterpriseCreditRecordType =
  (typeof EnterpriseCreditRecordType)[keyof typeof EnterpriseCreditRecordType]

/** What paid for a task: the member's seat, the organisation's balance, or both. */
export const EnterpriseCreditSource = { MEMBER_SUBSCRIPTION: 1, ENTERPRISE_POINT: 2, MIXED: 3 } as const
export type EnterpriseCreditSource = (typeof EnterpriseCreditSource)[keyof typeof EnterpriseCreditSource]

/** Business code of invitations that conflict with existing ones. None of the batch was sent. */
export const ENTERPRISE_INVITE_CONFLICT_CODE = 5014

/** Whole hours that a member may use in a period. */
export const USAGE_LIMIT_HOURS = { min: 40, max: 2000, usual: 80 } as const

export const isValidUsageLimit = (hours: unknown): hours is number =>
  typeof hours === 'number' &&
  Number.isInteger(hours) &&
  hours >= USAGE_LIMIT_HOURS.min &&
  hours <= USAGE_LIMIT_HOURS.max

/** In code points. */
export const DISPLAY_NAME_MAX_LENGTH = 20

export interface EnterpriseRecordPage<Row> {
  records?: Row[] | null
  total?: number | null
  pageSize?: number | null
}

/** The answer of every paged list. */
/* @__NO_SIDE_EFFECTS__ */
export const recordPage = <Row extends v.GenericSchema>(row: Row) =>
  object({ records: optional(list(row), []), total: optional(v.number(), 0), pageSize: optional(v.number()) })

export const getCaptchaPolicy = defineCall('GET /enterprise/captcha_policy', {
  answer: object({
    enabled: nullish(v.boolean()),
    configured: nullish(v.boolean()),
    region: nullish(v.string()),
    prefix: nullish(v.string()),
    sceneId: nullish(v.string()),
  }),
})

export const createWithPayment = defineCall('POST /enterprise/create_with_payment', {
  body: object({ name: v.string(), money: v.number(), captchaVerifyParam: optional(v.string()) }),
  answer: object({ enterpriseId: id }),
})

/** A row of the directory: somebody who has joined, or an invitation. */
export const enterpriseMember = object({
  /** Null until the recipient has joined. */
  enterpriseAccountId: nullish(id),
  invitationId: nullish(id),
  invitationStatus: nullish(v.number()),
  userId: nullish(id),
  email: nullish(v.string()),
  userName: nullish(v.string()),
  /** The organisation's own name for the member. */
  displayName: nullish(v.string()),
  avatar: nullish(v.string()),
  role: nullish(v.number()),
  memberStatus: nullish(v.string()),
  /** The seat's term in months, and how many of them are still to come. */
  creditMonth: nullish(v.number()),
  remainingCreditMonth: nullish(v.number()),
  /** Seconds of the seat that are left in this period. */
  availableSubscriptionTime: nullish(v.number()),
  subscriptionEndTime: nullish(v.number()),
  /** Hours; null for a member who follows the organisation's limit. */
  memberMonthlyUsageLimit: nullish(v.number()),
  renewNext: nullish(v.boolean()),
})
export type EnterpriseMember = v.InferOutput<typeof enterpriseMember>

export const getMemberPage = defineCall('GET /enterprise/member/page', {
  query: object({
    enterpriseId: id,
    pageNum: v.number(),
    pageSize: v.number(),
    name: optional(v.string()),
    includePendingInvitation: v.boolean(),
  }),
  answer: recordPage(enterpriseMember),
})

export const inviteMembers = defineCall('POST /enterprise/member/invite', {
  body: object({ emails: v.array(v.string()), creditSetId: v.nullable(id) }),
  answer: anything,
})

/** The data of a refusal with `ENTERPRISE_INVITE_CONFLICT_CODE`. */
export const inviteConflicts = object({
  conflicts: list(object({ recipient: id, reason: optional(v.string(), '') })),
})
export type EnterpriseInviteConflict = v.InferOutput<typeof inviteConflicts>['conflicts'][number]

export const cancelInvitation = defineCall('POST /enterprise/invitation/cancel', {
  query: object({ invitationId: id }),
  answer: anything,
})

/** The code goes to the caller, not to the member. */
export const sendRemoveVerifyCode = defineCall('POST /enterprise/member/sendRemoveVerifyCode', {
  query: object({ curUserId: optional(id) }),
  answer: anything,
})

export const removeMember = defineCall('POST /enterprise/member/remove', {
  body: object({ targetEnterpriseAccountId: id, verifyCode: v.string() }),
  answer: anything,
})

export const changeMemberRole = defineCall('POST /enterprise/member/changeRole', {
  query: object({ targetEnterpriseAccountId: id, newRole: v.number() }),
  answer: anything,
})

export const setMemberDisplayName = defineCall('POST /enterprise/member/display_name', {
  body: object({ targetEnterpriseAccountId: id, displayName: v.string() }),
  answer: anything,
})

export const getUsageLimit = defineCall('GET /enterprise/usage_limit', {
  answer: v.nullish(object({ memberMonthlyUsageLimit: v.nullish(v.number()) })),
})

export const setUsageLimit = defineCall('POST /enterprise/usage_limit', {
  body: object({ memberMonthlyUsageLimit: v.number() }),
  answer: anything,
})

/** Strict, since a malformed limit that read as "follows the organisation" would be saved as that. */
export const getMemberUsageLimit = defineCall('GET /enterprise/member/usage_limit', {
  query: object({ targetEnterpriseAccountId: id }),
  answer: object({
    organizationMonthlyUsageLimit: v.number(),
    memberMonthlyUsageLimit: v.nullable(v.number()),
  }),
})

export const setMemberUsageLimit = defineCall('POST /enterprise/member/usage_limit', {
  body: object({ targetEnterpriseAccountId: id, memberMonthlyUsageLimit: v.nullable(v.number()) }),
  answer: anything,
})

export const leaveEnterprise = defineCall('POST /enterprise/member/leave', {
  query: object({ targetEnterpriseAccountId: id }),
  answer: anything,
})

export const getEnterpriseInfo = defineCall('GET /enterprise/info', {
  query: object({ enterpriseId: optional(id) }),
  answer: optional(object({ logoUrl: nullish(v.string()) }), {}),
})

export const updateEnterprise = defineCall('PUT /enterprise/update', {
  query: object({ enterpriseId: optional(id), curUserId: optional(id) }),
  body: object({ name: v.string(), captchaVerifyParam: optional(v.string()) }),
  answer: anything,
})

/** Keys to the object storage that serve for one upload. They are never stored or logged. */
export const getLogoUploadToken = defineCall('GET /enterprise/logo/sts_token', {
  answer: object({
    endpoint: v.string(),
    bucket: v.string(),
    accessKeyId: v.string(),
    accessKeySecret: v.string(),
    securityToken: v.string(),
    uploadPath: v.string(),
    fileNamePrefix: v.string(),
  }),
})
export type EnterpriseLogoUploadToken = v.InferOutput<typeof getLogoUploadToken.answer>

export const LOGO_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
export const LOGO_MAX_BYTES = 2 * 1024 * 1024

export const updateLogo = defineCall('PUT /enterprise/logo', {
  body: object({ logoUrl: v.string() }),
  answer: anything,
})

export const deleteLogo = defineCall('DELETE /enterprise/logo', { answer: anything })

/** Both fields are written at once. Every member's assistant reads them, with `getEnterpriseAiConfig`. */
export const saveAiConfig = defineCall('POST /enterprise/ai-config', {
  query: object({ enterpriseId: id }),
  body: object({ keywords: v.string(), context: v.string() }),
  answer: anything,
})

export const canDeleteEnterprise = defineCall('GET /enterprise/can_delete', {
  answer: optional(v.boolean(), false),
})

export const deleteEnterprise = defineCall('DELETE /enterprise/delete', { answer: anything })

const setupProgress = { answer: object({ completedTasks: optional(v.array(v.unknown())) }) }
export const getSetupProgress = defineCall('GET /enterprise/getting_started', setupProgress)
export const acknowledgeSetupTask = defineCall('PUT /enterprise/getting_started/tasks/{task}', setupProgress)
