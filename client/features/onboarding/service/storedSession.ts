/** The trial session of this region as the device remembers it. What was said is never kept here. */
import { type OnboardingSession, onboardingSession } from '@shared/service/onboarding'
import { readStored, removeLocalText, writeLocalMark } from '@/core/platform'
import { trialSessionKey } from '../storageKeys'

export function storeOnboardingSession(session: OnboardingSession): void {
  writeLocalMark(trialSessionKey(), JSON.stringify({ ...session, content: {} }))
}

export function readStoredOnboardingSession(): OnboardingSession | null {
  const session = readStored(trialSessionKey(), onboardingSession)
  if (!session) return null
  if (Object.keys(session.content).length > 0) storeOnboardingSession(session)
  return { ...session, content: {} }
}

export function forgetOnboardingSession({ id }: Pick<OnboardingSession, 'id'>): void {
  if (readStoredOnboardingSession()?.id === id) removeLocalText(trialSessionKey())
}
