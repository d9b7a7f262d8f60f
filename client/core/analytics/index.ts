/** What the client tells analytics, attribution and the Google tag. Nothing in here ever throws. */
export {
  initAppsFlyer,
  requestIosTrackingAuthorization,
  setAppsFlyerCustomerUserId,
  trackAppsFlyerEvent,
  trackAppsFlyerRegistration,
} from './attribution'
export { trackAuthBootstrap, trackAuthLogin, trackAuthLogout } from './authAnalytics'
export {
  AnalyticsEvent,
  type AnalyticsEventName,
  type AnalyticsProperties,
  type AnalyticsUserId,
} from './events'
export { initGoogleTag, sendGa4EventOnce } from './googleTag'
export { hasUserEventMarker } from './markers'
export {
  attachOnboardingFunnelUser,
  flushOnboardingFunnel,
  type OnboardingEntryKind,
  onboardingFunnelProperties,
  type OnboardingLayout,
  startOnboardingFunnel,
  trackOnboardingTrialStarted,
} from './onboardingFunnel'
export { type ExperimentPort, experimentPort } from './ports'
export {
  capturePostHogEvent,
  ensurePostHogInitialized,
  getPostHogSessionId,
  identifyAnalyticsUser,
  registerPostHogProperties,
  resetPostHogUser,
  setPostHogPersonProperties,
  trackAnalyticsEvent,
} from './productAnalytics'
export {
  type AnalyticsDeviceInfo,
  analyticsPlatformLabel,
  buildDeviceAnalyticsProperties,
  buildViewportAnalyticsProperties,
  normalizeLanguageList,
} from './properties'
export { trackSignupSourceSelected, trackUserSignedUp } from './signupAnalytics'
export {
  type TaskEndFacts,
  type TaskStartFacts,
  trackTranslationTaskCompleted,
  trackTranslationTaskStarted,
} from './taskAnalytics'
export { getDiagnosticSuperProperties, setDiagnosticSuperProperties } from '@/core/diagnostics'
