/** The signed-in account: sign-in and sign-out, workspaces, invitations, devices and settings. */
export type { AccountErrorOptions } from './accountErrors'
export { useAuthStore } from './authStore'
export { type SwitchOptions, useAccountContextStore } from './contextStore'
export { deviceSessionApi } from './deviceSessionApi'
export { enterpriseInvitationApi } from './invitationApi'
export { useEnterpriseInvitationStore } from './invitationStore'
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
export { createPersistence } from './persistence'
export { type AccountPort, accountPort, type ToastRecord, type ToastType } from './ports'
export { whenSignedOut } from './signOut'
export type * from './types'
export { independentAuthRequestOptions, UserApi } from './userApi'
export { useUserSettingsStore } from './userSettings'
export { isSameId } from './workspace'
