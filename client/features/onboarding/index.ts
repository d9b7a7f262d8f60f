/** The first minutes of a new user: onboarding, trial, the import after the sign-in, and the guides. */
import { loadDialog, loadLater } from '@/kit/loadLater'
export { useOnboardingStore } from './host/store'

export const AiDataConsentDialog = loadDialog(() => import('./consent/AiDataConsentDialog.vue'))
/** Stays mounted beside the flows and the main screen, for the dialogs that follow a first run. */
export const OnboardingFollowUp = loadLater(() => import('./host/OnboardingFollowUp.vue'))
export const OnboardingView = loadLater(() => import('./host/OnboardingView.vue'))

export const CallModeTutorialDialog = loadDialog(() => import('./guides/CallModeTutorialDialog.vue'))
export const SpeechShareFeatureGuideDialog = loadDialog(
  () => import('./guides/SpeechShareFeatureGuideDialog.vue'),
)
export const WelcomeGuideDialog = loadDialog(() => import('./guides/WelcomeGuideDialog.vue'))
