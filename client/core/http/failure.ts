/** What happens to a call that failed on its way, or was answered with a status of failure. */
import { type AxiosError, isAxiosError, isCancel } from 'axios'
import { type MessageKey, t } from '@/locales'
import { invalidateCredentials } from '../credentials/commit'
import { type AuthCredentials, readCredentials, sameAccount, sameCredentials } from '../credentials/record'
import { readEnvelope } from './envelope'
import type { ServiceFailure } from './errors'
import { identityIsGone } from './identityCheck'
import { expiredLoginPort, requestDiagnosticsPort, toastPort } from './ports'
import { forgetCall, takeNewToken } from './secrets'
import type { PreparedCall } from './types'
import { ENTERPRISE_ACCOUNT_NOT_FOUND, refuseWorkspace, workspaceOf } from './workspace'

const MESSAGE_OF_STATUS: Record<number, MessageKey> = {
  403: 'utils.request.noPermission',
  404: 'utils.request.resourceNotFound',
  500: 'utils.request.serverError',
}

function showError(
  call: PreparedCall,
  message: string,
  kind: { isGeneral?: boolean; unansweredSince?: number | undefined } = {},
): void {
  if (call.showError) toastPort.error(message, { onboardingLight: call.onboardingLight === true, ...kind })
}

function describeForUser(error: AxiosError): string {
  const { request, response } = error
  if (!response) {
    return t(request ? 'utils.request.networkConnectionError' : 'utils.request.requestConfigError')
  }
  const ofStatus = MESSAGE_OF_STATUS[response.status]
  if (ofStatus) return t(ofStatus)
  return readEnvelope(response.data).msg || t('utils.request.requestFailed')
}

/** The credential that has replaced the refused one for the same user, or null. */
function replacementFor({ credentialSnapshot, authRetried }: PreparedCall): AuthCredentials | null {
  const stored = readCredentials()
  const replaced =
    credentialSnapshot &&
    sameAccount(credentialSnapshot, stored) &&
    !sameCredentials(credentialSnapshot, stored)
  return replaced && stored.token && !authRetried ? stored : null
}

async function dropRefusedCredential(call: PreparedCall): Promise<void> {
  const { credentialSnapshot, authCommitContext } = call
  if (!credentialSnapshot || !sameCredentials(credentialSnapshot, readCredentials())) return
  const { token, userId } = credentialSnapshot
  const isToldByTask = expiredLoginPort.isToldByTask()
  try {
    await invalidateCredentials(credentialSnapshot, authCommitContext)
    // Another window may have signed out meanwhile. That is no expired login.
    if (token !== null && (isToldByTask || readCredentials().expiredUserId !== userId)) return
  } catch (error) {
    console.warn('[request] The refused credential was not cleared:', error)
  }
  showError(call, t('utils.request.loginExpired'))
}

/** Tells the user, unless somebody else does or there is nothing to tell. */
function informUser(error: AxiosError, call: PreparedCall): void {
  // The call belongs to a user who is gone, or its own caller has called it off.
  if (identityIsGone(call) || isCancel(error)) return
  const { code, message, msg } = readEnvelope(error.response?.data)
  if (error.response?.status === 403 && code === ENTERPRISE_ACCOUNT_NOT_FOUND) {
    refuseWorkspace(call, code, message)
    return
  }
  if (error.code === 'ERR_NETWORK' && !error.response) {
    requestDiagnosticsPort.reportRequestNetworkError(error, call)
    showError(call, t('utils.request.networkError'), { unansweredSince: call.askedAt })
    return
  }
  const text = describeForUser(error)
  const isUnanswered = error.request && !error.response
  showError(call, text, isUnanswered ? { unansweredSince: call.askedAt } : { isGeneral: text !== msg })
}

function copyServiceWords(error: AxiosError & ServiceFailure): void {
  const { code, data, msg } = readEnvelope(error.response?.data)
  Object.assign(error, { businessCode: code, responseData: data, responseMessage: msg })
}

function forgetSecrets(error: AxiosError): void {
  forgetCall(error)
  if (!error.response) return
  takeNewToken(error.response)
  forgetCall(error.response)
}

/** Sends the call once more when its token was outdated; rejects in every other case. */
export async function receiveFailure(
  error: unknown,
  sendAgain: (call: PreparedCall) => Promise<unknown>,
): Promise<unknown> {
  // What the hooks before the call threw themselves concerns its caller alone.
  if (!isAxiosError(error) || !error.config) throw error
  const call = error.config as PreparedCall
  requestDiagnosticsPort.finishRequestDiagnostic(call, 'failure', error, error.response?.status)
  call.progress?.uncover()

  if (!call.auxiliaryRequest) {
    copyServiceWords(error)
    if (call.authMode !== 'independent') {
      if (error.response?.status === 401) {
        const replacement = replacementFor(call)
        if (replacement) {
          return sendAgain({
            ...call,
            credentialSnapshot: replacement,
            authRetried: true,
            // The same call: in the workspace that it began in.
            accountContextSnapshot: workspaceOf(call),
          })
        }
        await dropRefusedCredential(call)
      } else {
        informUser(error, call)
      }
    }
  }
  forgetSecrets(error)
  throw error
}
