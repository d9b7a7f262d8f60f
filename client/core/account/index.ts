/** The signed-in account: sign-in and sign-out, workspaces, invitations, devices, and the shared dialogs' flags. */
export type { AccountErrorOptions } from './accountErrors'
export { useAuthStore } from './authStore'
export { type SwitchOptions, useAccountContextStore } from './contextStore'
export { deviceSessionApi } from './deviceSessionApi'
export type { AppUpdateInfo, LiveUpdateBundle, PendingConfirmation, SwitchEnterpriseInfo } from './dialogs'
export { enterpriseInvitationApi } from './invitationApi'
export {
  useEnterpriseInvitationStore,
  useEnterpriseInvitationStore as useInvitationStore,
} from './invitationStore'
export { isLoginManagementRequired } from './login'
export {
  createOnboardingLightMessage,
  injectOnboardingLight,
  isOnboardingLightActive,
  type OnboardingLightMessage,
  provideOnboardingLight,
  trackOnboardingLightScope,
  useOnboardingLightClass,
  useOnboardingLightMessage,
} from './onboardingLight'
export { type AccountPort, accountPort, type ToastRecord, type ToastType } from './ports'
export { whenSignedOut } from './signOut'
export { isSpeechShareGuideAutoDismissed, markSpeechShareGuideAutoDismissed } from './speechShareGuide'
export type * from './types'
export { useUiStore } from './uiStore'
export { independentAuthRequestOptions, userApi } from './userApi'
