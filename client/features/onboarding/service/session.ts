/** One trial session for a language pair, made when it is first needed and reused while it is open. */
import {
  createTrialSession,
  generateTrialContent,
  getTrialSession,
  type OnboardingContentResult,
  type OnboardingSession,
} from '@shared/service/onboarding'
import { getClientInstanceId } from '@/core/credentials'
import { getCurrentRegion } from '@/core/region'
import { ensureOnboardingUploadConsent } from '../consent/uploadGate'
import type { ChineseScript } from '../content/languages'
import { isTrialError } from './errors'
import { finishOnboardingSession } from './finishSession'
import { abortError, onboardingRequest, unlessAborted } from './request'
import { readStoredOnboardingSession, storeOnboardingSession } from './storedSession'

export { finishOnboardingSession }

export interface OnboardingGenerationInput {
  sourceLanguage: string
  targetLanguage: string
  /** Empty when none was chosen. */
  field: string
  /** What the user typed about their work. */
  background: string
  chineseScript?: ChineseScript | null
}

/** As it comes from the service: `validateOnboardingContent` makes it whole. */
export type ReceivedContent = Partial<OnboardingContentResult>

export const isForPair = (session: OnboardingSession, source: string, target: string): boolean =>
  session.sourceLanguage === source && session.targetLanguage === target

/** The session as the service has it now, with its transcript. */
export async function fetchOnboardingSession(session: OnboardingSession): Promise<OnboardingSession> {
  return { ...(await onboardingRequest(getTrialSession, { session })), token: session.token }
}

async function reopen(stored: OnboardingSession): Promise<OnboardingSession | null> {
  try {
    const session = await fetchOnboardingSession(stored)
    storeOnboardingSession(session)
    return session.closed ? null : session
  } catch (error) {
    if (isTrialError(error, 'trial_unauthorized')) return null
    throw error
  }
}

async function obtain(sourceLanguage: string, targetLanguage: string): Promise<OnboardingSession> {
  const stored = readStoredOnboardingSession()
  if (stored && !stored.closed) {
    if (isForPair(stored, sourceLanguage, targetLanguage)) {
      const open = await reopen(stored)
      if (open) return open
    } else await finishOnboardingSession(stored)
  }
  const session = await onboardingRequest(createTrialSession, {
    body: {
      deviceInstanceId: getClientInstanceId(),
      sourceLanguage,
      targetLanguage,
      region: getCurrentRegion(),
    },
  })
  storeOnboardingSession(session)
  return session
}

let obtaining: Promise<OnboardingSession> | null = null

export async function getOrCreateOnboardingSession(
  source: string,
  target: string,
): Promise<OnboardingSession> {
  await ensureOnboardingUploadConsent(false)
  if (obtaining) {
    await obtaining
    // It may have been for another pair.
    return getOrCreateOnboardingSession(source, target)
  }
  obtaining = obtain(source, target).finally(() => (obtaining = null))
  return obtaining
}

export async function generateOnboardingContent(
  { sourceLanguage, targetLanguage, field, background, chineseScript }: OnboardingGenerationInput,
  signal?: AbortSignal,
): Promise<ReceivedContent> {
  if (signal?.aborted) throw abortError()
  // The session is made for other callers too, so a cancellation ends only this one's wait for it.
  const session = await unlessAborted(getOrCreateOnboardingSession(sourceLanguage, targetLanguage), signal)
  const hasChinese = sourceLanguage === 'zh' || targetLanguage === 'zh'
  const body = { field, background, ...(hasChinese && chineseScript && { chineseScript }) }
  return onboardingRequest(generateTrialContent, { body, session, signal })
}
