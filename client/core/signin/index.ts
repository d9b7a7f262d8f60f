/** Sign-in with Google and Apple: the provider's side of it. */
export { handleAppleLoginCallback, startAndroidAppleBrowserLogin } from './appleBrowserLogin'
export { finishGoogleWebLogin } from './googleReturn'
export { isDesktopMacAppleSignInAvailable, SocialLoginService } from './socialLogin'
export type { AppleLoginResult } from './types'
