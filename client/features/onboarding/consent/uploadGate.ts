/** Every upload of the onboarding passes here first. */
import { getCurrentRegion } from '@/core/region'
import { isTrialError, OnboardingTrialError } from '../service/errors'
import { finishOnboardingSession } from '../service/finishSession'
import {
  acceptAiDataConsent,
  hasAiDataConsent,
  hasChosenOnboardingRegion,
  isUploadSettled,
  markUploadSettled,
  rememberRegionChoice,
} from './consent'
import { requestOnboardingRegion } from './regionRequest'
import { switchRegionForOnboardingLogin } from './regionSwitch'

type BeforeSwitch = () => unknown

export const isConsentCancelled = (error: unknown): boolean => isTrialError(error, 'consent_cancelled')

/**
 * The mark of the tab covers both answers. Without it, consent is enough only for a caller that
 * doesn't ask for the region.
 */
const mayUpload = (selectRegion: boolean): boolean =>
  isUploadSettled() || (hasAiDataConsent() && (!selectRegion || hasChosenOnboardingRegion()))

async function ask(selectRegion: boolean, beforeSwitch?: BeforeSwitch): Promise<void> {
  const region = await requestOnboardingRegion(selectRegion)
  // Another region always ends in an error, so the waiting upload never starts here. The session
  // is finished before the switch, while the region is still the one it ran in.
  if (region !== getCurrentRegion()) {
    await beforeSwitch?.()
    await finishOnboardingSession()
    const isSwitching = await switchRegionForOnboardingLogin(region)
    throw new OnboardingTrialError(isSwitching ? 'trial_region_changed' : 'trial_region_switch_failed')
  }
  acceptAiDataConsent()
  // Only consent was settled, so a later call with `selectRegion` may still ask for the region.
  if (!selectRegion) return
  rememberRegionChoice()
  markUploadSettled()
}

let asking: Promise<void> | null = null

/** Resolves when uploads may start. Callers that come together share one question and its answer. */
export async function ensureOnboardingUploadConsent(
  selectRegion = true,
  beforeSwitch?: BeforeSwitch,
): Promise<void> {
  // Checked again after each wait: a caller that needs the region may have joined a question about
  // consent alone, and then opens its own.
  while (!mayUpload(selectRegion)) {
    // Cleared on failure as well, so a cancelled question can be asked again. Only the opening
    // caller's `beforeSwitch` is used.
    if (!asking) return (asking = ask(selectRegion, beforeSwitch).finally(() => (asking = null)))
    await asking
  }
}
