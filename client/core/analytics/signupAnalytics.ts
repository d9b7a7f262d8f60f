/** New accounts and where they came from. */
import { getCurrentRegion } from '../region/region'
import { AnalyticsEvent, type AnalyticsUserId } from './events'
import { sendGa4EventOnce, trackAppsFlyerRegistration } from './laterReports'
import { localMarker, userEventMarker } from './markers'
import { setPostHogPersonProperties, trackAnalyticsEvent } from './productAnalytics'
import { analyticsPlatformLabel } from './properties'

/** The part of the client that the new user came in by. */
function registerEntry(): string {
  const { pathname } = location
  // "/login/mail" splits into "", "login" and "mail", which gives "login"; "/" leaves an empty
  // second part and falls back to "homepage".
  return pathname === '/home' ? 'homepage' : pathname.split('/')[1] || 'homepage'
}

async function reportSignUp(userId: string | number, signupMethod: string): Promise<void> {
  await sendGa4EventOnce(`registration:${userId}`, 'sign_up', { method: signupMethod })

  const platform = await analyticsPlatformLabel()
  // Looked up after the awaits above. From the check to `set()` nothing is awaited, so no other
  // call in this window can slip in between.
  const marker = userEventMarker(AnalyticsEvent.USER_SIGNED_UP, userId)
  if (getCurrentRegion() === 'global' && !marker.isSet()) {
    trackAnalyticsEvent(AnalyticsEvent.USER_SIGNED_UP, {
      signup_method: signupMethod,
      platform,
      register_entry: registerEntry(),
    })
    marker.set()
  }

  const attributed = localMarker(`appsflyer:registration-user:${userId}`)
  // Marked only once the registration is reported as taken; otherwise a later call for the same
  // user tries again.
  if (!attributed.isSet() && (await trackAppsFlyerRegistration(signupMethod))) attributed.set()
}

/**
 * Reports under way by user id. The key is text, so the ids 7 and "7" meet in one entry.
 */
const running = new Map<string, Promise<void>>()

/** Calls for a user whose sign-up is being reported share that report. */
export function trackUserSignedUp(
  user: { id?: AnalyticsUserId } | null | undefined,
  method?: string | null,
): Promise<void> {
  const userId = user?.id
  if (!userId) return Promise.resolve()
  const key = String(userId)
  const found = running.get(key)
  if (found) return found
  // The error is caught before the entry is removed, so callers get a promise that resolves even
  // when reporting failed. Removal happens once the report has settled, hence after the `set`
  // below; from then on the markers, not this map, hold back repeats.
  const report = reportSignUp(userId, method?.trim().toLowerCase() || 'unknown')
    .catch((error: unknown) => console.error('[signupAnalytics] A sign-up was not reported:', error))
    .finally(() => running.delete(key))
  running.set(key, report)
  return report
}

export function trackSignupSourceSelected(userId: AnalyticsUserId, source: string | null | undefined): void {
  // Checked before the marker is touched, so a call without a source doesn't use up the one report
  // that each user has.
  if (getCurrentRegion() !== 'global' || !userId || !source) return
  const marker = userEventMarker(AnalyticsEvent.SIGNUP_SOURCE_SELECTED, userId)
  if (marker.isSet()) return
  setPostHogPersonProperties({ signup_source_selected: source })
  trackAnalyticsEvent(AnalyticsEvent.SIGNUP_SOURCE_SELECTED, { signup_source: source })
  marker.set()
}
