import { getAppPlatform, isAndroidApp } from '@/core/platform'

declare global {
  interface ImportMetaEnv {
    /** The page of the Android app in its store. */
    readonly VITE_GOOGLE_PLAY_URL?: string
  }
}

export const GOOGLE_PLAY_URL =
  import.meta.env.VITE_GOOGLE_PLAY_URL || 'https://play.google.com/store/apps/details?id=com.rovuze.app'

/** The app came from Google's store, which forbids some things and brings the updates itself. */
export function isGooglePlayDistribution(): boolean {
  const channel = getAppPlatform()?.trim().toLowerCase() ?? ''
  return isAndroidApp() && ['google', 'google_play'].includes(channel)
}
