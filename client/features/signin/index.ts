/** Signing in: the dialog with all its ways, and the small pieces of it that other screens use. */
import { loadLater } from '@/kit/loadLater'

export { default as APP_LOGO_IMAGE } from './appLogo.png?inline'
export type { VerifyCodeRecord } from './code/verifyCode'
export { useDeviceSessions } from './devices/useDeviceSessions'
export { isRegionQuestionDue, REGION_ANSWERED_KEY } from './region/firstRegionQuestion'

export const AgreementCheckbox = loadLater(() => import('./terms/AgreementCheckbox.vue'))
export const AgreementConfirmation = loadLater(() => import('./terms/AgreementConfirmation.vue'))
export const LanguageSelector = loadLater(() => import('./language/LanguageSelector.vue'))
export const SelectServerRegionDialog = loadLater(() => import('./region/SelectServerRegionDialog.vue'))
export const SocialLoginButton = loadLater(() => import('./social/SocialLoginButton.vue'))
export const VerifyCodeForm = loadLater(() => import('./code/VerifyCodeForm.vue'))
