import { isApp } from '@/core/platform'
import { isDesktopMacAppleSignInAvailable } from '@/core/signin'

export type SocialProvider = 'google' | 'apple'

declare global {
  interface ImportMetaEnv {
    readonly VITE_GOOGLE_WEB_CLIENT_ID?: string
    readonly VITE_APPLE_SERVICE_ID?: string
    /** Another place for Apple's sign-in script. */
    readonly VITE_APPLE_SIGN_IN_SCRIPT?: string
  }
}

const env = import.meta.env

/** Apple's sheet of the phone or the Mac, instead of its page. */
export const hasNativeApple = (): boolean => isApp() || isDesktopMacAppleSignInAvailable()

/** A provider is offered only where the product is known to it. */
export function isProviderAvailable(provider: SocialProvider): boolean {
  if (isApp()) return true
  return provider === 'google'
    ? Boolean(env.VITE_GOOGLE_WEB_CLIENT_ID)
    : hasNativeApple() || Boolean(env.VITE_APPLE_SERVICE_ID)
}
