/** Install attribution: everywhere but in region `cn`, and only with the user's privacy consent. */
import { hasPrivacyConsent } from '../platform/marks'
import { getPlatform } from '../platform/native'
import { isIosApp, PHONE_PLUGIN, phonePlugin } from '../platform/plugins'
import { getCurrentRegion } from '../region/region'
import { attributionBackend } from './attributionBackends'
import type { AnalyticsProperties } from './events'

interface RovaraDirAttribution {
  /**
   * The methods are optional because a shell may lack them; callers use optional calls and treat a
   * missing one as no answer.
   */
  requestTrackingAuthorization?(): Promise<{ status?: string; advertisingId?: string | null }>
  debugAppsFlyerEvent?(event: { eventName: string }): Promise<unknown>
}

const REGISTRATION_EVENT = 'af_complete_registration'

let initialised = false
/**
 * Set only while a start is under way, so that callers arriving meanwhile wait for the same
 * result.
 */
let initialising: Promise<boolean> | null = null
let trackingAuthorization: Promise<unknown> | null = null

async function start(): Promise<boolean> {
  try {
    // Assigned before the platform is looked up for the log, so a failure of that lookup is logged
    // but the start still counts as done.
    initialised = await attributionBackend().init()
    if (initialised) console.log('[AppsFlyer] Initialized', await getPlatform())
  } catch (error) {
    console.error('[AppsFlyer] Initialization failed without blocking startup:', error)
  } finally {
    // Once the shared promise is gone, a later call either finds initialised set or begins a new
    // start.
    initialising = null
  }
  return initialised
}

/** Concurrent calls share one start; after a failure, or before the consent, a later call tries again. */
export async function initAppsFlyer(): Promise<boolean> {
  // The region comes before the initialised flag: after a change to cn the answer is false even if
  // attribution had started, and whenReady then sends nothing more.
  if (getCurrentRegion() === 'cn') {
    console.log('[AppsFlyer] Skipped: disabled for China region')
    return false
  }
  if (initialised) return true
  if (initialising) return initialising
  if (!hasPrivacyConsent()) {
    console.log('[AppsFlyer] Skipped: waiting for privacy consent')
    return false
  }
  initialising = start()
  return initialising
}

/** Runs one call once attribution is ready; a failure is only logged. */
async function whenReady(action: string, run: () => Promise<boolean>): Promise<boolean> {
  try {
    // The action runs only after a successful start. False from either one ends here without the
    // success message.
    if (!(await initAppsFlyer()) || !(await run())) return false
    console.log(`[AppsFlyer] ${action} successfully`)
    return true
  } catch (error) {
    console.error(`[AppsFlyer] Not done: ${action}:`, error)
    return false
  }
}

export const setAppsFlyerCustomerUserId = (id: string): Promise<boolean> =>
  whenReady('Customer User ID set', () => attributionBackend().setCustomerUserId(id))

const ownPlugin = (): RovaraDirAttribution | null => phonePlugin<RovaraDirAttribution>(PHONE_PLUGIN.rovaraDir)

async function noteInShell(eventName: string): Promise<void> {
  try {
    await ownPlugin()?.debugAppsFlyerEvent?.({ eventName })
  } catch (error) {
    console.debug('[AppsFlyer] The shell did not note the event:', error)
  }
}

export async function trackAppsFlyerEvent(name: string, values: AnalyticsProperties = {}): Promise<boolean> {
  const sent = await whenReady('Event sent', () => attributionBackend().logEvent(name, values))
  // The note to the shell follows only an event that was sent, and its failure is caught in
  // noteInShell, so it cannot change the result.
  if (sent && isIosApp()) await noteInShell(name)
  return sent
}

export const trackAppsFlyerRegistration = (method: string): Promise<boolean> =>
  trackAppsFlyerEvent(REGISTRATION_EVENT, { af_registration_method: method })

async function askTrackingAuthorization(): Promise<unknown> {
  try {
    // Without the plugin or the method this gives undefined, and nothing is logged as an answer.
    const answer = await ownPlugin()?.requestTrackingAuthorization?.()
    if (!answer) return undefined
    const { status, advertisingId } = answer
    // Only whether there is an advertising id goes into the log, not the id.
    console.log('[AppsFlyer] Tracking authorization', { status, hasAdvertisingId: Boolean(advertisingId) })
    return answer
  } catch (error) {
    console.error('[AppsFlyer] Tracking authorization failed:', error)
    return undefined
  }
}

/** Asks the user of an iPhone once; later calls get the first answer. */
export async function requestIosTrackingAuthorization(): Promise<unknown> {
  // Nothing is stored on this path, so a later call under other conditions can still ask.
  if (!isIosApp() || getCurrentRegion() === 'cn') return undefined
  if (!trackingAuthorization) {
    // The SDK waits by itself for the answer to the question below.
    void initAppsFlyer()
    // The promise is kept, not the answer, so calls made while the question is open share it. A
    // failed question resolves to undefined and is kept too, so it is not asked again before the
    // module is reloaded.
    trackingAuthorization = askTrackingAuthorization()
  }
  return trackingAuthorization
}
