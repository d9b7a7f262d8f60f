/** What the client tells analytics, attribution and the Google tag. Nothing in here ever throws. */
export { trackAuthBootstrap, trackAuthLogin, trackAuthLogout } from './authAnalytics'
export {
  AnalyticsEvent,
  type AnalyticsEventName,
  type AnalyticsProperties,
  type AnalyticsUserId,
} from './events'
export {
  initAppsFlyer,
  initGoogleTag,
  requestIosTrackingAuthorization,
  sendGa4EventOnce,
  setAppsFlyerCustomerUserId,
  trackAppsFlyerEvent,
  trackAppsFlyerRegistration,
} from './laterReports'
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
export type { TaskEndFacts, TaskStartFacts } from './taskAnalytics'
export { trackTranslationTaskCompleted, trackTranslationTaskStarted } from './taskReports'
export { getDiagnosticSuperProperties, setDiagnosticSuperProperties } from '@/core/diagnostics'
