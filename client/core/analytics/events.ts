/** Names of the product-analytics events, as they are sent. */
export const AnalyticsEvent = {
  ONBOARDING_STARTED: 'onboarding_started',
  ONBOARDING_TRIAL_STARTED: 'onboarding_trial_started',
  AUTH_BOOTSTRAP: 'auth_bootstrap',
  AUTH_LOGOUT: 'auth_logout',
  AUTH_LOGIN: 'auth_login',
  USER_SIGNED_UP: 'user_signed_up',
  SIGNUP_SOURCE_SELECTED: 'signup_source_selected',
  TRANSLATION_TASK_STARTED: 'translation_task_started',
  USER_ACTIVATED: 'user_activated',
  TRANSLATION_TASK_COMPLETED: 'translation_task_completed',
  TEXT_DISPLAY_MODE_CHANGED: 'text_display_mode_changed',
  APP_DISTRIBUTION_CHANNEL_DETECTED: 'app_distribution_channel_detected',
  IOS_APP_AUDIO_EVENT_QUEUE_DROPPED: 'ios_app_audio_event_queue_dropped',
} as const

export type AnalyticsEventName = (typeof AnalyticsEvent)[keyof typeof AnalyticsEvent]

export type AnalyticsProperties = Record<string, unknown>

/** Ids arrive as the service sends them; nobody signed in has none. */
export type AnalyticsUserId = string | number | null | undefined
