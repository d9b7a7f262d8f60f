/** Hands the stored trial session to the account. One that the service no longer knows counts as none. */
import { claimTrial, previewTrialClaim } from '@shared/service/onboarding'
import { isTrialError } from '../service/errors'
import { onboardingRequest, type SessionCredential } from '../service/request'
import { forgetOnboardingSession, readStoredOnboardingSession } from '../service/storedSession'

async function withSession<Answer>(
  ask: (session: SessionCredential) => Promise<Answer>,
): Promise<Answer | null> {
  const session = readStoredOnboardingSession()
  if (!session) return null
  try {
    return await ask(session)
  } catch (error) {
    if (!isTrialError(error, 'trial_unauthorized')) throw error
    forgetOnboardingSession(session)
    return null
  }
}

/**
 * Empty without a session. The knowledge in the preview is left aside: it is from the trial's start, and what was
 * removed since must not come back.
 */
export async function previewRevision(): Promise<string> {
  const preview = await withSession((session) => onboardingRequest(previewTrialClaim, { session, body: {} }))
  return preview?.revision ?? ''
}

/** Null without a session; `changed` when the revision is stale. */
export const claim = (revision: string, { keywords, context }: { keywords: string; context: string }) =>
  withSession(async (session): Promise<'saved' | 'changed'> => {
    try {
      await onboardingRequest(claimTrial, {
        session,
        body: { saveKnowledge: true, revision, keywords, context },
      })
    } catch (error) {
      if (isTrialError(error, 'knowledge_changed')) return 'changed'
      throw error
    }
    forgetOnboardingSession(session)
    return 'saved'
  })
