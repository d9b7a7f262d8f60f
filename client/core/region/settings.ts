/**
 * Every address that a build is configured with, from `VITE_…` variables. The reserved domain stands
 * until a deployment names its own.
 */

declare global {
  interface ImportMetaEnv {
    /** Base of the HTTP API, without `/api` at its end. Decides the environment of the build. */
    readonly VITE_API_BASE_URL?: string
    /** Base of the sockets; by default the same host as the API. */
    readonly VITE_WS_BASE_URL?: string
    /** The domain that all hosts of the service belong to. */
    readonly VITE_SERVICE_DOMAIN?: string
    readonly VITE_API_HOST_CN?: string
    readonly VITE_API_HOST_GLOBAL?: string
    /** Serves region `cn` beside a base that is none of the hosts, as on another port. Its path is ignored. */
    readonly VITE_API_ORIGIN_CN?: string
    /** Both test hosts carry `api-test` in their names. */
    readonly VITE_API_TEST_HOST_CN?: string
    readonly VITE_API_TEST_HOST_GLOBAL?: string
    /** Where the web client is served, for links that other people open. */
    readonly VITE_WEB_APP_ORIGIN?: string
    /** The product's web site with the legal documents and the downloads. */
    readonly VITE_WEBSITE_ORIGIN?: string
    readonly VITE_TRUST_CENTER_URL?: string
  }
}

const env = import.meta.env

const RESERVED_DOMAIN = 'rovuze.example'
export const SERVICE_DOMAIN = env.VITE_SERVICE_DOMAIN || RESERVED_DOMAIN

/** The hosts that the deployment has named itself. */
export const NAMED_API_HOSTS = {
  test: { cn: env.VITE_API_TEST_HOST_CN, global: env.VITE_API_TEST_HOST_GLOBAL },
  production: { cn: env.VITE_API_HOST_CN, global: env.VITE_API_HOST_GLOBAL },
} as const

export const API_HOSTS = {
  test: {
    cn: NAMED_API_HOSTS.test.cn || `api-test-cn.${SERVICE_DOMAIN}`,
    global: NAMED_API_HOSTS.test.global || `api-test.${SERVICE_DOMAIN}`,
  },
  production: {
    cn: NAMED_API_HOSTS.production.cn || `api-cn.${SERVICE_DOMAIN}`,
    global: NAMED_API_HOSTS.production.global || `api.${SERVICE_DOMAIN}`,
  },
} as const

export const WEB_APP_ORIGINS = {
  local: env.VITE_WEB_APP_ORIGIN || 'http://localhost:8000',
  test: env.VITE_WEB_APP_ORIGIN || `https://app-test.${SERVICE_DOMAIN}`,
  production: env.VITE_WEB_APP_ORIGIN || `https://app.${SERVICE_DOMAIN}`,
  custom: env.VITE_WEB_APP_ORIGIN || `https://app.${SERVICE_DOMAIN}`,
} as const

const website = env.VITE_WEBSITE_ORIGIN || `https://www.${SERVICE_DOMAIN}`

export const DOCUMENT_URLS = {
  termsChinese: `${website}/zh/terms-of-service/`,
  termsInternational: `${website}/terms-of-service/`,
  privacyChinese: `${website}/zh/privacy-policy/`,
  privacyInternational: `${website}/privacy-policy/`,
  trustCenterCn: `${website}/trust-center/`,
  trustCenterGlobal: env.VITE_TRUST_CENTER_URL || `https://trust.${SERVICE_DOMAIN}/`,
} as const

export const WEBSITE_URLS = {
  home: `${website}/`,
  releaseNotes: `${website}/release-notes/`,
  academy: `${website}/academy/`,
  contact: `${website}/contact/`,
} as const

/** Where people download the product by hand. */
export const DOWNLOAD_PAGE_URL = `${website}/download/`

/** The host of the API, which is the page's own when the base is only a path. */
export const socketBaseOf = (apiBaseUrl: string): string =>
  (apiBaseUrl.startsWith('/') ? location.origin : apiBaseUrl.trim()).replace(/^http/i, 'ws')

/** Whether the deployment has named a base of its own. */
export function hasOwnBase(): boolean {
  const base = import.meta.env.VITE_API_BASE_URL
  return Boolean(base && !base.includes(RESERVED_DOMAIN))
}

/** The pair of bases that this build carries. A release carries those of region `cn`. */
export function configuredBases(): { apiBaseUrl: string; wsBaseUrl: string } {
  const apiBaseUrl = import.meta.env.VITE_API_BASE_URL || `https://${API_HOSTS.production.cn}`
  return { apiBaseUrl, wsBaseUrl: import.meta.env.VITE_WS_BASE_URL || socketBaseOf(apiBaseUrl) }
}
