/** Addresses of pages: links that other people open, the sign-in redirect and the legal documents. */
import { getCurrentLocale } from '@/locales'
import { isAndroidApp, isApp } from '../platform/plugins'
import { getCurrentApiBaseUrl } from './addresses'
import { classifyApiEnvironment, type Region } from './endpoints'
import { getCurrentRegion } from './region'
import { configuredBases, DOCUMENT_URLS, WEB_APP_ORIGINS } from './settings'

const publicOrigin = (): string => WEB_APP_ORIGINS[classifyApiEnvironment(configuredBases().apiBaseUrl)]

/** The page's own origin where others can open it, else the origin of the public web client. */
export const getWebAppOrigin = (): string =>
  !isApp() && /^https?:$/.test(window.location.protocol) ? window.location.origin : publicOrigin()

export function buildSpeechShareViewerUrl(shareCode: string): string {
  const code = shareCode.trim()
  return code && `${getWebAppOrigin()}/${getCurrentRegion()}/speech-share/${encodeURIComponent(code)}`
}

/** Where Apple sends the browser after a sign-in; the iOS app needs no such address. */
export function getAppleRedirectUrl(): string | undefined {
  if (!isApp()) return publicOrigin()
  return isAndroidApp() ? `${getCurrentApiBaseUrl()}/api/user/apple/callback` : undefined
}

export const getTermsOfServiceUrl = (region: Region = getCurrentRegion()): string =>
  region === 'cn' || getCurrentLocale().startsWith('zh')
    ? DOCUMENT_URLS.termsChinese
    : DOCUMENT_URLS.termsInternational

export const getPrivacyPolicyUrl = (region: Region = getCurrentRegion()): string =>
  region === 'cn' ? DOCUMENT_URLS.privacyChinese : DOCUMENT_URLS.privacyInternational

export const getTrustCenterUrl = (): string =>
  getCurrentRegion() === 'cn' ? DOCUMENT_URLS.trustCenterCn : DOCUMENT_URLS.trustCenterGlobal
