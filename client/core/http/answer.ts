/** What happens to an answer with a status of success: new token, identity check, envelope. */
import type { AxiosResponse } from 'axios'
import { describeIssues } from '@shared/service/contract'
import { t } from '@/locales'
import { commitRefreshedToken } from '../credentials/commit'
import { readEnvelope } from './envelope'
import {
  BusinessError,
  SESSION_IDENTITY_CHANGED,
  UnexpectedAnswerError,
  UnreadableAnswerError,
} from './errors'
import { identityIsGone } from './identityCheck'
import { requestDiagnosticsPort, toastPort } from './ports'
import { forgetCall, takeNewToken } from './secrets'
import { followServiceClock } from './serviceClock'
import type { ApiEnvelope, PreparedCall } from './types'
import { refuseWorkspace } from './workspace'

async function takeUpNewToken(call: PreparedCall, newToken: string): Promise<void> {
  const { credentialSnapshot, authCommitContext } = call
  // Calls made outside the stored sign-in must not replace it. An auxiliary call is let through
  // only when it is marked as renewing the sign-in.
  const isIgnored = call.authMode === 'independent' || (call.auxiliaryRequest && !call.renewsSignIn)
  if (!newToken || isIgnored || !credentialSnapshot) return
  try {
    await commitRefreshedToken(credentialSnapshot, newToken, authCommitContext)
  } catch (error) {
    // The old token still works, so the answer is worth its caller's while.
    console.warn('[request] A refreshed token was not stored:', error)
  }
}

function refusal(call: PreparedCall, { code, data, msg }: Partial<ApiEnvelope>): Error {
  // An answer without a code told nothing about a decision of the service, hence the separate
  // error class.
  const Refusal = code === undefined ? UnreadableAnswerError : BusinessError
  // An auxiliary call gets a fixed message and the code alone: no toast, no words or data of the
  // service, and no change of workspace.
  if (call.auxiliaryRequest) {
    return new Refusal('personalization_request_failed', { businessCode: code })
  }
  // When the workspace takes up the refusal, its error goes to the caller and no toast is shown
  // here.
  const ofWorkspace = call.authMode === 'independent' ? null : refuseWorkspace(call, code, msg)
  if (ofWorkspace) return ofWorkspace
  const message = msg || t('utils.request.operationFailed')
  if (call.showError) {
    toastPort.error(message, { onboardingLight: call.onboardingLight === true, isGeneral: !msg })
  }
  return new Refusal(message, { businessCode: code, responseData: data, responseMessage: msg })
}

/**
 * The details go to the console and into the error, while the user sees only a general message.
 */
function unexpectedAnswer(call: PreparedCall, details: string): Error {
  console.error(`[request] Unexpected answer to ${call.url}: ${details}`)
  const message = t('utils.request.requestFailed')
  if (call.showError && !call.auxiliaryRequest) {
    toastPort.error(message, { onboardingLight: call.onboardingLight === true, isGeneral: true })
  }
  return new UnexpectedAnswerError(message, details)
}

export async function receiveAnswer(response: AxiosResponse): Promise<unknown> {
  const call = response.config as PreparedCall
  followServiceClock(response)
  const envelope = readEnvelope(response.data)
  const parsed = envelope.success ? call.parseAnswer?.(envelope.data) : undefined
  // The same object goes to the diagnostics now and is linked to the final error further down.
  const cause = envelope.success ? undefined : { businessCode: envelope.code }
  // Reported before the first await, so the diagnostic doesn't include time spent storing a token.
  // A success whose data fails the schema counts as a failure.
  requestDiagnosticsPort.finishRequestDiagnostic(
    call,
    envelope.success && !parsed?.issues ? 'success' : 'failure',
    cause,
    response.status,
  )
  call.progress?.uncover()
  await takeUpNewToken(call, takeNewToken(response))
  // Asked after the await, because the signed-in user may have changed while the token was being
  // stored.
  if (identityIsGone(call)) throw new Error(SESSION_IDENTITY_CHANGED)
  // A file is handed over with its response, headers included, whatever the envelope reading made
  // of it.
  if (call.responseType === 'blob' || call.responseType === 'arraybuffer') {
    forgetCall(response)
    return response
  }
  if (parsed?.issues) throw unexpectedAnswer(call, describeIssues(parsed.issues))
  // With a schema the caller gets its output, defaults filled in; without one, the data as it
  // came.
  if (envelope.success) return parsed ? parsed.output : envelope.data
  const error = refusal(call, envelope)
  requestDiagnosticsPort.copyRealtimeDiagnosticCause(cause, error)
  throw error
}
