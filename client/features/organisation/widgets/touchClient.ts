import { isApp, isDesktop, isIosBrowser, isPhoneBrowser } from '@/core/platform'

/** Such clients get endless lists in place of pages, and neither import nor export files. */
export const isTouchClient = (): boolean =>
  !isDesktop() &&
  (isApp() || isPhoneBrowser() || isIosBrowser() || /android|tablet/i.test(navigator.userAgent))
