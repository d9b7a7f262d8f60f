/** Where a review of this copy of the client goes. */
import {
  desktopApi,
  getAppPlatform,
  isAndroidApp,
  isIosApp,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  phonePlugin,
} from '@/core/platform'
import { openUrlInOtherBrowser, useVersionStore } from '@/core/versions'

declare global {
  interface ImportMetaEnv {
    /** The application's number in Apple's store. */
    readonly VITE_APP_STORE_ID?: string
    readonly VITE_MICROSOFT_STORE_PRODUCT_ID?: string
  }
}

const APP_STORE_ID = import.meta.env.VITE_APP_STORE_ID || '0000000000'
const MICROSOFT_PRODUCT_ID = import.meta.env.VITE_MICROSOFT_STORE_PRODUCT_ID || '000000000000'
const APP_STORE_REVIEW_URL = `itms-apps://itunes.apple.com/app/id${APP_STORE_ID}?action=write-review`
const MICROSOFT_STORE_REVIEW_URL = `ms-windows-store://review/?ProductId=${MICROSOFT_PRODUCT_ID}`

export type ReviewTarget = () => Promise<unknown>

const isGoogleBuild = (): boolean => isAndroidApp() && getAppPlatform() === 'google'
const isMacStoreBuild = (): boolean =>
  desktopApi()?.platform === 'darwin' && useVersionStore().distributionChannel === 'apple_app_store'

/** The phone's own prompt. */
export function phoneReview(): ReviewTarget | undefined {
  if (!isIosApp() && !isGoogleBuild()) return undefined
  const plugin = phonePlugin<{ requestReview: ReviewTarget }>('InAppReview')
  return plugin ? () => plugin.requestReview() : undefined
}

/** Shells may grant the capability while their bridge lacks the call. */
function macReview(): ReviewTarget | undefined {
  const bridge: { platform?: string; requestDesktopMacAppReview?: ReviewTarget } | null | undefined =
    desktopApi()
  if (bridge?.platform !== 'darwin') return undefined
  return isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_MAC_APP_REVIEW)
    ? bridge.requestDesktopMacAppReview
    : undefined
}

function microsoftReview(): ReviewTarget | undefined {
  const isStoreBuild =
    desktopApi()?.platform === 'win32' &&
    useVersionStore().distributionChannel === 'microsoft_store' &&
    isNativeFeatureSupported(NATIVE_FEATURE.DESKTOP_WINDOWS_STORE_REVIEW)
  return isStoreBuild ? () => openUrlInOtherBrowser(MICROSOFT_STORE_REVIEW_URL) : undefined
}

export const hasReviewTarget = (): boolean =>
  isIosApp() || isGoogleBuild() || Boolean(macReview() ?? microsoftReview())

/** For a prompt that the user did not ask for. */
export const automaticReview = (): ReviewTarget | undefined =>
  phoneReview() ?? macReview() ?? microsoftReview()

/** Apple rations its own prompt, so whoever asks to rate is led to the store's page. */
export function requestedReview(): ReviewTarget | undefined {
  if (isIosApp() || isMacStoreBuild()) return () => openUrlInOtherBrowser(APP_STORE_REVIEW_URL)
  return phoneReview() ?? microsoftReview()
}
