/** The calls about an organisation and its members. Without a word to the contrary they act in the current one. */
import type { EnterpriseAccountId } from '@/core/account'
import { callService, type ServiceCallOptions } from '@/core/http'
import { getEnterpriseAiConfig } from '@shared/service/assistant'
import type { BodyOf, QueryOf } from '@shared/service/contract'
import * as calls from '@shared/service/organisation'
import { sendVerifyCode } from '@shared/service/signIn'

export type EnterpriseId = number | string
type Id = number | string

/**
 * Applies to the member pages alone; the other calls here set no timeout of their own.
 */
const MEMBER_PAGE_TIMEOUT_MS = 20_000

/**
 * Each entry pairs a call description from the shared contract with the place its arguments go,
 * query or body, and leaves the sending to callService. Where the types come from BodyOf or
 * QueryOf, a change of the contract shows up at the callers when compiling. Entries without an
 * `options` parameter can't be tuned by the caller.
 */
export const enterpriseApi = {
  // The timeout stands after the spread, so one that a caller passes in `options` has no effect.
  getMemberPage: (query: QueryOf<typeof calls.getMemberPage>, options?: ServiceCallOptions) =>
    callService(calls.getMemberPage, { query }, { ...options, timeout: MEMBER_PAGE_TIMEOUT_MS }),
  inviteMembers: (body: BodyOf<typeof calls.inviteMembers>, options?: ServiceCallOptions) =>
    callService(calls.inviteMembers, { body }, options),
  cancelInvitation: (invitationId: Id) => callService(calls.cancelInvitation, { query: { invitationId } }),
  // An omitted id is passed on as undefined, here as in the other calls with optional ids.
  sendRemoveVerifyCode: (curUserId?: Id) => callService(calls.sendRemoveVerifyCode, { query: { curUserId } }),
  sendVerifyCode: (body: BodyOf<typeof sendVerifyCode>) => callService(sendVerifyCode, { body }),
  // Takes the code as an argument and doesn't request one, so the caller must have it from the
  // user beforehand.
  removeMember: (targetEnterpriseAccountId: EnterpriseAccountId, verifyCode: string) =>
    callService(calls.removeMember, { body: { targetEnterpriseAccountId, verifyCode } }),
  // The role travels in the query, whereas the display name below goes in the body. The shared
  // contract decides which, so the two can't be swapped freely.
  changeMemberRole: (targetEnterpriseAccountId: EnterpriseAccountId, newRole: calls.EnterpriseMemberRole) =>
    callService(calls.changeMemberRole, { query: { targetEnterpriseAccountId, newRole } }),
  setMemberDisplayName: (targetEnterpriseAccountId: EnterpriseAccountId, displayName: string) =>
    callService(calls.setMemberDisplayName, { body: { targetEnterpriseAccountId, displayName } }),
  leaveEnterprise: (targetEnterpriseAccountId: EnterpriseAccountId) =>
    callService(calls.leaveEnterprise, { query: { targetEnterpriseAccountId } }),

  getUsageLimit: () => callService(calls.getUsageLimit),
  // Counted in hours per month and per member, as is the limit of a single member below. Only that
  // one accepts null.
  setUsageLimit: (hours: number) =>
    callService(calls.setUsageLimit, { body: { memberMonthlyUsageLimit: hours } }),
  getMemberUsageLimit: (targetEnterpriseAccountId: EnterpriseAccountId) =>
    callService(calls.getMemberUsageLimit, { query: { targetEnterpriseAccountId } }),
  /** With null the member follows the organisation's limit. */
  setMemberUsageLimit: (targetEnterpriseAccountId: EnterpriseAccountId, hours: number | null) =>
    callService(calls.setMemberUsageLimit, {
      body: { targetEnterpriseAccountId, memberMonthlyUsageLimit: hours },
    }),

  // Asks the HTTP layer to show no error, so a caller that wants the user to know of a failure
  // must say so itself.
  getCaptchaPolicy: () =>
    callService(calls.getCaptchaPolicy, {}, { auxiliaryRequest: true, showError: false }),
  createWithPayment: (body: BodyOf<typeof calls.createWithPayment>, options?: ServiceCallOptions) =>
    callService(calls.createWithPayment, { body }, options),
  getEnterpriseInfo: (enterpriseId?: EnterpriseId) =>
    callService(calls.getEnterpriseInfo, { query: { enterpriseId } }),
  // The body holds the changes, while both ids go in the query. The snapshot is no part of the
  // request data: it is handed to callService as an option, with null and undefined passed on as
  // they are.
  updateEnterprise: (
    body: BodyOf<typeof calls.updateEnterprise>,
    enterpriseId?: EnterpriseId,
    curUserId?: Id,
    accountContextSnapshot?: EnterpriseAccountId | null,
  ) =>
    callService(
      calls.updateEnterprise,
      { body, query: { enterpriseId, curUserId } },
      { accountContextSnapshot },
    ),
  canDeleteEnterprise: () => callService(calls.canDeleteEnterprise),
  deleteEnterprise: () => callService(calls.deleteEnterprise),

  getLogoUploadToken: () => callService(calls.getLogoUploadToken),
  // Sends only the address of the logo, so the image must already be stored somewhere when this is
  // called.
  updateLogo: (logoUrl: string, options?: ServiceCallOptions) =>
    callService(calls.updateLogo, { body: { logoUrl } }, options),
  deleteLogo: () => callService(calls.deleteLogo),

  // Unlike getEnterpriseInfo, reading and saving this configuration need the organisation named
  // explicitly.
  getAiConfig: (enterpriseId: EnterpriseId, options?: ServiceCallOptions) =>
    callService(getEnterpriseAiConfig, { query: { enterpriseId } }, options),
  saveAiConfig: (enterpriseId: EnterpriseId, config: BodyOf<typeof calls.saveAiConfig>) =>
    callService(calls.saveAiConfig, { query: { enterpriseId }, body: config }),
}
