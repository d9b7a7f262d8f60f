/*
 * Gives trial failures a code that callers can test and that can be turned into text for the user.
 * `OnboardingTrialError` carries the code, `isTrialError` and `isWorthRetrying` decide on it, and
 * `onboardingTrialMessage` finds its translation. Codes without a message of their own, including
 * ones the client does not know, get the general "unavailable" text.
 */
import { type MessageKey, t } from '@/locales'

const MESSAGES = {
  trial_exhausted: 'onboarding.translation.trialEnded',
  trial_playback_failed: 'onboarding.trialMessages.playbackFailed',
  trial_start_timeout: 'onboarding.trialMessages.startTimeout',
  trial_disabled: 'onboarding.trialMessages.disabled',
  trial_save_pending: 'onboarding.trialMessages.savePending',
  trial_region_mismatch: 'onboarding.trialMessages.regionMismatch',
  device_trial_limit: 'onboarding.trialMessages.deviceLimit',
  trial_busy: 'onboarding.trialMessages.busy',
  microphone_denied: 'onboarding.microphone.denied',
  microphone_unavailable: 'onboarding.microphone.unavailable',
  connection_lost: 'onboarding.trialMessages.connectionLost',
  line_too_slow: 'onboarding.trialMessages.lineTooSlow',
  no_answer_yet: 'transRecord.noAnswerYet',
} satisfies Record<string, MessageKey>

/** The codes that the client knows. The service may send others. */
export type OnboardingTrialErrorCode =
  | keyof typeof MESSAGES
  | 'trial_unavailable'
  | 'trial_unauthorized'
  | 'trial_paused'
  | 'trial_no_audio_source'
  | 'consent_cancelled'
  | 'trial_region_changed'
  | 'trial_region_switch_failed'
  | 'knowledge_changed'

export class OnboardingTrialError extends Error {
  override readonly name = 'OnboardingTrialError'

  /**
   * The type keeps completion for known codes yet accepts any string, and zero seconds stands for
   * no waiting time given.
   */
  constructor(
    readonly code: OnboardingTrialErrorCode | (string & {}),
    readonly retryAfterSeconds = 0,
  ) {
    super(code)
  }
}

/** Another try would get the same answer. */
const LASTING: ReadonlySet<string> = new Set<OnboardingTrialErrorCode>([
  'trial_disabled',
  'trial_save_pending',
  'trial_region_mismatch',
  'device_trial_limit',
])

/**
 * Only a trial error with a lasting code is ruled out. `trial_disabled` gives false, while
 * `trial_busy` or a plain network error gives true.
 */
export const isWorthRetrying = (error: unknown): boolean =>
  !(error instanceof OnboardingTrialError && LASTING.has(error.code))

export const isTrialError = (error: unknown, code: OnboardingTrialErrorCode): boolean =>
  error instanceof OnboardingTrialError && error.code === code

export function onboardingTrialMessage(code: string): string {
  // Searching own entries keeps a code such as "constructor" from matching an inherited property,
  // as a direct lookup would.
  const known = Object.entries(MESSAGES).find(([name]) => name === code)
  return t(known?.[1] ?? 'onboarding.trialMessages.unavailable')
}
