/** Signing in: the dialog with all its ways, and the small pieces of it that other screens use. */
import { defineAsyncComponent } from 'vue'

export type { VerifyCodeAction, VerifyCodeRecord } from './code/verifyCode'
export { useDeviceSessions } from './devices/useDeviceSessions'
export { followPopperReference, type PopperHolder } from './language/followPopperReference'
export { UI_LOCALE_OPTIONS, type UiLocaleOption } from './language/uiLocales'
export { type SignInPort, signInPort } from './ports'

/** The sign-in dialog with the questions around it. Mount it once on a screen. */
export const SignInHost = defineAsyncComponent(() => import('./SignInHost.vue'))

export const AgreementCheckbox = defineAsyncComponent(() => import('./terms/AgreementCheckbox.vue'))
export const AgreementConfirmation = defineAsyncComponent(() => import('./terms/AgreementConfirmation.vue'))
export const LanguageSelector = defineAsyncComponent(() => import('./language/LanguageSelector.vue'))
export const SelectServerRegionDialog = defineAsyncComponent(
  () => import('./region/SelectServerRegionDialog.vue'),
)
export const SocialLoginButton = defineAsyncComponent(() => import('./social/SocialLoginButton.vue'))
export const VerifyCodeForm = defineAsyncComponent(() => import('./code/VerifyCodeForm.vue'))
