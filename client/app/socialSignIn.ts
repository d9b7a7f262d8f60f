/*
 * Gathers the client IDs of the build's environment into one `initialize` call for both providers.
 * A rejection ends in a warning, so the caller's start-up goes on.
 */
import { isApp } from '@/core/platform'
import { getAppleRedirectUrl, getWebAppOrigin } from '@/core/region'
import { SocialLoginService } from '@/core/signin'

declare global {
  interface ImportMetaEnv {
    readonly VITE_GOOGLE_WEB_CLIENT_ID?: string
    readonly VITE_GOOGLE_IOS_CLIENT_ID?: string
    readonly VITE_APPLE_SERVICE_ID?: string
  }
}

const env = import.meta.env

/** Prepares Google's and Apple's sign-in. Without them every other way in still works. */
export async function initializeSocialSignIn(): Promise<void> {
  // Spreading `false` adds no key, so inside the app Google gets no `redirectUrl` at all.
  const google = {
    webClientId: env.VITE_GOOGLE_WEB_CLIENT_ID ?? '',
    iOSClientId: env.VITE_GOOGLE_IOS_CLIENT_ID ?? '',
    ...(!isApp() && { redirectUrl: getWebAppOrigin() }),
  }
  const redirectUrl = getAppleRedirectUrl()
  // Apple is configured in the app alone; elsewhere `undefined` is passed.
  const apple = isApp()
    ? { clientId: env.VITE_APPLE_SERVICE_ID ?? '', ...(redirectUrl && { redirectUrl }) }
    : undefined
  // Shows whether the IDs are there, not their values.
  console.log('[main] Social sign-in:', {
    google: Boolean(google.webClientId),
    apple: Boolean(apple?.clientId),
  })
  try {
    await SocialLoginService.initialize({ google, apple })
    console.log('[main] Social sign-in is ready')
  } catch (error) {
    console.warn('[main] Social sign-in is not available:', error)
  }
}
