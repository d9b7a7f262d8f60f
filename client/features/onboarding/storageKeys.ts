import { getCurrentRegion } from '@/core/region'

/** What the onboarding keeps in local storage. Both layouts use the keys that begin with "mobile". */
export const ONBOARDING_KEY = {
  /** "true" once it is finished; it is not offered again. */
  COMPLETE: 'mobile_onboarding_v1_complete',
  /** What follows it: `login` or `product`. */
  DESTINATION: 'mobile_onboarding_v1_destination',
  DESKTOP_DRAFT: 'onboarding_desktop_draft_v1',
  MOBILE_DRAFT: 'onboarding_mobile_draft_v1',
  LANGUAGES: 'onboarding_language_preference_v1',
  PENDING_KNOWLEDGE: 'mobile_onboarding_pending_knowledge',
  POST_LOGIN_STEP: 'mobile_onboarding_post_login',
  POST_LOGIN_OWNER: 'mobile_onboarding_post_login_owner',
  ENTRY: 'mobile_onboarding_entry',
} as const

export const trialSessionKey = (): string => `onboarding_trial_v1_${getCurrentRegion()}`
