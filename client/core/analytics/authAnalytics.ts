/** Start-ups, sign-ins and sign-outs, in the `global` region only. */
import { getClientInstanceId } from '../credentials/clientInstance'
import { readCredentials } from '../credentials/record'
import { reportableText } from '../diagnostics/values'
import { isDesktop } from '../platform/desktop'
import { readTabText, writeTabMark } from '../platform/localText'
import { getCurrentRegion } from '../region/region'
import { AnalyticsEvent, type AnalyticsEventName, type AnalyticsProperties } from './events'
import { trackAnalyticsEvent, whenAnalyticsStarted } from './productAnalytics'
import { readPlatform } from './properties'

const BOOTSTRAP_KEY = 'analytics_auth_bootstrap_tracked'

async function trackAuth(event: AnalyticsEventName, properties: AnalyticsProperties): Promise<void> {
  if (getCurrentRegion() !== 'global') return
  try {
    trackAnalyticsEvent(event, {
      app_region: getCurrentRegion(),
      platform: (await readPlatform()) || 'unknown',
      is_desktop: isDesktop(),
      client_instance_id: getClientInstanceId(),
      ...properties,
    })
  } catch (error) {
    console.debug('[authAnalytics] An event was lost:', error)
  }
}

/** Once per tab. `hasToken` is what the auth store believes, beside it goes what is really stored. */
export async function trackAuthBootstrap(hasToken: boolean): Promise<void> {
  if (getCurrentRegion() !== 'global' || readTabText(BOOTSTRAP_KEY) === '1') return
  writeTabMark(BOOTSTRAP_KEY, '1')
  const found = { has_token: hasToken, auth_storage_present: Boolean(readCredentials().token) }
  // The page starts, and users sign in, before analytics knows whom to follow.
  await whenAnalyticsStarted()
  await trackAuth(AnalyticsEvent.AUTH_BOOTSTRAP, found)
}

export async function trackAuthLogin(method: string): Promise<void> {
  await whenAnalyticsStarted()
  await trackAuth(AnalyticsEvent.AUTH_LOGIN, { method })
}

export const trackAuthLogout = (reason: string, path?: string): Promise<void> =>
  trackAuth(AnalyticsEvent.AUTH_LOGOUT, { reason, ...(path ? { path: reportableText(path) } : {}) })
