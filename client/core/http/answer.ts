/** What happens to an answer with a status of success: new token, identity check, envelope. */
import type { AxiosResponse } from 'axios'
import { t } from '@/locales'
import { commitRefreshedToken } from '../credentials'
import { readEnvelope } from './envelope'
import { BusinessError, SESSION_IDENTITY_CHANGED } from './errors'
import { identityIsGone } from './identityCheck'
import { requestDiagnosticsPort, toastPort } from './ports'
import { forgetCall, takeNewToken } from './secrets'
import type { ApiEnvelope, PreparedCall } from './types'
import { refuseWorkspace } from './workspace'

async function takeUpNewToken(call: PreparedCall, newToken: string): Promise<void> {
  const { credentialSnapshot, authCommitContext } = call
  if (!newToken || call.auxiliaryRequest || call.authMode === 'independent' || !credentialSnapshot) return
  try {
    await commitRefreshedToken(credentialSnapshot, newToken, authCommitContext)
  } catch (error) {
    // The old token still works, so the answer is worth its caller's while.
    console.warn('[request] A refreshed token was not stored:', error)
  }
}

function refusal(call: PreparedCall, { code, data, msg }: Partial<ApiEnvelope>): Error {
  if (call.auxiliaryRequest) {
    return new BusinessError('personalization_request_failed', { businessCode: code })
  }
  const ofWorkspace = call.authMode === 'independent' ? null : refuseWorkspace(call, code, msg)
  if (ofWorkspace) return ofWorkspace
  const message = msg || t('utils.request.operationFailed')
  if (call.showError) toastPort.error(message, { onboardingLight: call.onboardingLight === true })
  return new BusinessError(message, { businessCode: code, responseData: data, responseMessage: msg })
}

export async function receiveAnswer(response: AxiosResponse): Promise<unknown> {
  const call = response.config as PreparedCall
  const envelope = readEnvelope(response.data)
  const cause = envelope.success ? undefined : { businessCode: envelope.code }
  requestDiagnosticsPort.finishRequestDiagnostic(
    call,
    envelope.success ? 'success' : 'failure',
    cause,
    response.status,
  )
  call.progress?.uncover()
  await takeUpNewToken(call, takeNewToken(response))
  if (identityIsGone(call)) throw new Error(SESSION_IDENTITY_CHANGED)
  if (call.responseType === 'blob' || call.responseType === 'arraybuffer') {
    forgetCall(response)
    return response
  }
  if (envelope.success) return envelope.data
  const error = refusal(call, envelope)
  requestDiagnosticsPort.copyRealtimeDiagnosticCause(cause, error)
  throw error
}
