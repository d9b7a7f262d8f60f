/*
 * Tells the service that a trial is over and, separately, that it counts for an experiment. Both
 * retry a few times with a short limit per try, and neither passes a failed request on as an
 * error: the first answers false, the second gives up silently.
 */
import {
  completeTrialExperiment,
  finishTrialSession,
  ONBOARDING_EXPERIMENT_HEADER,
  type OnboardingSession,
} from '@shared/service/onboarding'
import { sleep } from '@shared/util/time'
import { experimentCredential } from '@/core/flags'
import { isTrialError } from './errors'
import { abortable, addressOf, credentialHeaders, onboardingRequest } from './request'
import { readStoredOnboardingSession, storeOnboardingSession } from './storedSession'

const TRY_TIMEOUT_MS = 3000
const FINISH_TRIES = 2
const COMPLETION_TRIES = 3
const COMPLETION_PAUSE_MS = 1000
/** Asking again would get the same answer. */
const FINAL_STATUSES = new Set([400, 401, 403, 410])

/** False when the service could not be told. The session is not used again either way. */
export async function finishOnboardingSession(
  session: OnboardingSession | null = readStoredOnboardingSession(),
): Promise<boolean> {
  if (!session) return true
  // Marked before the first request, so the session stays closed even if the service is never
  // reached. The id check keeps a newer stored session from being overwritten.
  if (readStoredOnboardingSession()?.id === session.id) storeOnboardingSession({ ...session, closed: true })
  for (let tries = 0; tries < FINISH_TRIES; tries++) {
    try {
      await onboardingRequest(finishTrialSession, { body: {}, session, timeoutMs: TRY_TIMEOUT_MS })
      return true
    } catch (error) {
      // The service does not accept this session any more, so there is nothing left to finish.
      if (isTrialError(error, 'trial_unauthorized')) return true
      console.warn('[Onboarding] The trial was not finished:', error)
    }
  }
  return false
}

/** Lets the trial count for the experiment that this installation is in. Never fails. */
export async function sendExperimentCompletion(session: OnboardingSession | null): Promise<void> {
  const credential = experimentCredential()
  if (!credential || !session) return
  const { method, url } = addressOf(completeTrialExperiment, session)
  const headers = { [ONBOARDING_EXPERIMENT_HEADER]: credential, ...credentialHeaders(session) }
  for (let tries = 0; tries < COMPLETION_TRIES; tries++) {
    // Pauses come only between tries: at worst three tries of 3 seconds and two pauses of 1, about
    // 11 seconds.
    if (tries > 0) await sleep(COMPLETION_PAUSE_MS)
    const response = await abortable(TRY_TIMEOUT_MS, undefined, (signal) =>
      fetch(url, { method, headers, signal, credentials: 'omit' }),
    ).catch(() => null)
    // Network failures, timeouts and other statuses, such as 500, lead to another try.
    if (response && (response.ok || FINAL_STATUSES.has(response.status))) return
  }
}
