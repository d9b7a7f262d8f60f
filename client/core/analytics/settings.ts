/** Accounts of the outside services. Whatever has no id here is neither loaded nor sent to. */

import { VENDOR_SCRIPTS } from '@shared/vendorScripts'

declare global {
  interface ImportMetaEnv {
    readonly VITE_POSTHOG_KEY?: string
    readonly VITE_POSTHOG_HOST?: string
    readonly VITE_POSTHOG_SDK_URL?: string
    readonly VITE_APPSFLYER_DEV_KEY?: string
    /** The number of the app in Apple's store, for the iOS app and the macOS shell. */
    readonly VITE_APPSFLYER_APPLE_APP_ID?: string
    readonly VITE_APPSFLYER_WINDOWS_APP_ID?: string
    readonly VITE_APPSFLYER_WEB_APP_ID?: string
    readonly VITE_APPSFLYER_WEB_SDK_URL?: string
    /** "G-…" */
    readonly VITE_GOOGLE_TAG_MEASUREMENT_ID?: string
    /** "AW-…" */
    readonly VITE_GOOGLE_TAG_ADS_ID?: string
    /** The one host on which the Google tag may run. */
    readonly VITE_GOOGLE_TAG_WEB_HOST?: string
  }
}

export const productAnalyticsAccount = () => ({
  key: import.meta.env.VITE_POSTHOG_KEY ?? '',
  host: import.meta.env.VITE_POSTHOG_HOST || 'https://us.i.posthog.com',
  sdkUrl: import.meta.env.VITE_POSTHOG_SDK_URL || VENDOR_SCRIPTS.productAnalytics,
})

export const attributionAccount = () => ({
  devKey: import.meta.env.VITE_APPSFLYER_DEV_KEY ?? '',
  appleAppId: import.meta.env.VITE_APPSFLYER_APPLE_APP_ID ?? '',
  windowsAppId: import.meta.env.VITE_APPSFLYER_WINDOWS_APP_ID ?? '',
  webAppId: import.meta.env.VITE_APPSFLYER_WEB_APP_ID ?? '',
  webSdkUrl: import.meta.env.VITE_APPSFLYER_WEB_SDK_URL || VENDOR_SCRIPTS.attribution,
})

export const googleTagAccount = () => ({
  measurementId: import.meta.env.VITE_GOOGLE_TAG_MEASUREMENT_ID ?? '',
  adsId: import.meta.env.VITE_GOOGLE_TAG_ADS_ID ?? '',
  webHost: import.meta.env.VITE_GOOGLE_TAG_WEB_HOST ?? '',
})
