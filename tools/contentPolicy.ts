import type { Plugin } from 'vite'
import { PLACEHOLDER_DOMAIN } from '../src/shared/desktop/buildSettings.ts'
import { RECORDING_SCHEME } from '../src/shared/recordingStorage.ts'
import { VENDOR_SCRIPTS } from '../src/shared/vendorScripts.ts'

/** A service on this machine speaks plain http, which the policy otherwise refuses. */
const LOOPBACK = ['http://127.0.0.1:*', 'ws://127.0.0.1:*', 'http://localhost:*', 'ws://localhost:*']

/** The `VITE_…` settings of a build. */
export type BuildSettings = Record<string, string | undefined>

/** The scripts of those vendors whose ids are set. */
function vendorScripts(env: BuildSettings): string[] {
  const vendors = [
    [env.VITE_APPLE_SERVICE_ID, env.VITE_APPLE_SIGN_IN_SCRIPT || VENDOR_SCRIPTS.appleSignIn],
    [env.VITE_APPSFLYER_WEB_APP_ID, env.VITE_APPSFLYER_WEB_SDK_URL || VENDOR_SCRIPTS.attribution],
    [env.VITE_GOOGLE_TAG_MEASUREMENT_ID, VENDOR_SCRIPTS.googleTag],
    [
      env.VITE_ARMS_APP_ID_CN || env.VITE_ARMS_APP_ID_GLOBAL,
      env.VITE_ARMS_SDK_URL || VENDOR_SCRIPTS.monitoring,
    ],
    [env.VITE_POSTHOG_KEY, env.VITE_POSTHOG_SDK_URL || VENDOR_SCRIPTS.productAnalytics],
    [env.VITE_CAPTCHA_SCRIPT, env.VITE_CAPTCHA_SCRIPT ?? ''],
  ] as const
  return vendors.filter(([id]) => id).map(([, script]) => script)
}

const listIn = (setting = ''): string[] => setting.match(/\S+/g) ?? []

/** What is named by its path alone lies on the page's own origin. */
const originsOf = (addresses: string[]): string[] =>
  addresses.filter((address) => URL.canParse(address)).map((address) => new URL(address).origin)

const scriptOrigins = (env: BuildSettings): string[] => [
  ...new Set([...originsOf(vendorScripts(env)), ...listIn(env.VITE_SCRIPT_HOSTS)]),
]

/**
 * The service names the addresses of portraits, logos, flags and notes of updates. From any other host a picture
 * could carry away what a page shows, by its very address.
 */
function pictureOrigins(env: BuildSettings): string[] {
  const service = originsOf([env.VITE_API_BASE_URL ?? '', env.VITE_API_ORIGIN_CN ?? ''])
  const domain = `https://*.${env.VITE_SERVICE_DOMAIN || PLACEHOLDER_DOMAIN}`
  return [...new Set([domain, ...service, ...listIn(env.VITE_IMAGE_HOSTS)])]
}

/** What the page may load and run: scripts from its own origin and of the configured vendors only. */
export function contentPolicy(env: BuildSettings): string {
  const isLocal = /^https?:\/\/(127\.0\.0\.1|localhost)\b/.test(env.VITE_API_BASE_URL ?? '')
  const rules: Record<string, string[]> = {
    'default-src': ["'self'"],
    'script-src': ["'self'", ...scriptOrigins(env)],
    'worker-src': ["'self'"],
    // Controls are placed by style attributes; a style can't run anything.
    'style-src': ["'self'", "'unsafe-inline'"],
    'img-src': ["'self'", 'data:', 'blob:', ...pictureOrigins(env), ...(isLocal ? LOOPBACK : [])],
    'font-src': ["'self'", 'data:'],
    'media-src': ["'self'", 'data:', 'blob:', 'https:', `${RECORDING_SCHEME}:`, ...(isLocal ? LOOPBACK : [])],
    // A phone's own player takes sound that the page has made, and so has to read it.
    'connect-src': [
      "'self'",
      'blob:',
      'https:',
      'wss:',
      `${RECORDING_SCHEME}:`,
      ...(isLocal ? LOOPBACK : []),
    ],
    'frame-src': ['https:'],
    'object-src': ["'none'"],
    'base-uri': ["'none'"],
    'form-action': ["'self'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}

export function contentPolicyPlugin(env: BuildSettings): Plugin {
  return {
    name: 'rovuze-content-policy',
    transformIndexHtml: () => [
      {
        tag: 'meta',
        attrs: { 'http-equiv': 'Content-Security-Policy', content: contentPolicy(env) },
        injectTo: 'head-prepend',
      },
    ],
  }
}
