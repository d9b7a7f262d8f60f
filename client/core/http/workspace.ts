/** The workspace that a call acts in, and the service's refusals that concern it. */
import { t } from '@/locales'
import { BusinessError, describeFailure } from './errors'
import { accountContextPort } from './ports'
import type { PreparedCall } from './types'

const ACCOUNT_CONTEXT = 'X-Account-Context'

export const ENTERPRISE_ACCOUNT_NOT_FOUND = 5010
const NO_PERMISSION = 5013

/** The person doesn't belong to the organisation any more that the call was to act in. */
export const hasLeftOrganisation = (error: unknown): boolean =>
  describeFailure(error).businessCode === ENTERPRISE_ACCOUNT_NOT_FOUND

export function addWorkspace({ headers, authMode, accountContextSnapshot }: PreparedCall): void {
  // A call with a sign-in of its own acts in the workspace that it names, never in the one on the screen.
  const isPersonal = authMode === 'independent' ? !accountContextSnapshot : accountContextSnapshot === null
  if (isPersonal) {
    headers.delete(ACCOUNT_CONTEXT)
    return
  }
  const account = accountContextSnapshot ?? accountContextPort.currentEnterpriseAccountId()
  if (account) headers.set(ACCOUNT_CONTEXT, String(account))
}

/** The organisation account that the call acted as; null in the personal workspace. */
export const workspaceOf = ({ headers }: PreparedCall): string | null =>
  headers.get(ACCOUNT_CONTEXT)?.toString() ?? null

/** A late refusal of an organisation must not push the user out of the next one. */
function isLeft(call: PreparedCall): boolean {
  const workspace = workspaceOf(call)
  return workspace !== null && workspace !== String(accountContextPort.currentEnterpriseAccountId())
}

/** Leaves a refused workspace to its store, which informs the user, so the error says no more. Null for any other refusal. */
export function refuseWorkspace(call: PreparedCall, code?: number, words?: string): Error | null {
  if (code === ENTERPRISE_ACCOUNT_NOT_FOUND) {
    const message = words || t('utils.request.enterpriseAccountNotFound')
    if (!isLeft(call)) accountContextPort.handleEnterpriseAccountNotFound(message)
    return new BusinessError(message, { businessCode: code })
  }
  if (code === NO_PERMISSION) {
    const message = words || t('utils.request.noPermission')
    if (!isLeft(call)) accountContextPort.handleNoPermission(message)
    return new BusinessError(message, { businessCode: code })
  }
  return null
}
