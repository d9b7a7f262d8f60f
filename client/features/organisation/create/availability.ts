import { desktopApi, isApp, isDesktop, isIosBrowser, isPhoneBrowser } from '@/core/platform'

/** Organisations are created on computers, but not in the sandboxed build for the Mac's store. */
export function isOrganizationCreationAvailable(): boolean {
  if (isDesktop()) return desktopApi()?.masFileAccessCapabilities === undefined
  return !isApp() && !isPhoneBrowser() && !isIosBrowser() && !/android|tablet/i.test(navigator.userAgent)
}
