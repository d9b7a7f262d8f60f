/** What users do, reported to the product-analytics service, and only in the `global` region. */
import { getDiagnosticSuperProperties } from '../diagnostics/monitoring/superProperties'
import { realtimeObservation } from '../diagnostics/realtime/realtimeObserver'
import { getWebBuildVersion, getWebVersion } from '../platform/build'
import { getCurrentRegion } from '../region/region'
import { AnalyticsEvent, type AnalyticsProperties, type AnalyticsUserId } from './events'
import { setAppsFlyerCustomerUserId } from './laterReports'
import type { ProductSdkOptions, ProductVendor } from './productSdk'
import { readPlatform } from './properties'
import { type RecordedUser, recordingStartedKey, shouldRecordSession, today } from './sessionRecording'
import { productAnalyticsAccount } from './settings'

const ANONYMOUS_SAMPLE_KEY = 'posthog_anonymous_tracking_v2'
/**
 * The share of anonymous visitors who are followed, one in ten.
 */
const ANONYMOUS_SAMPLE = 0.1
/** Events that carry what the realtime observer knows of the running task. */
const OBSERVED_EVENTS = /^(translation_task_|text_display_mode_|ios_app_audio_)/

type Roles = RecordedUser['roles']
type CreateTime = RecordedUser['createTime']

/**
 * Imported on demand, so the SDK's code is loaded after the checks have passed and not for
 * visitors who stay out.
 */
const startSdk = async (options: ProductSdkOptions): Promise<ProductVendor> =>
  (await import('./productSdk')).startProductSdk(options)

export interface ProductAnalyticsOptions {
  start?: typeof startSdk
  random?: () => number
}

/**
 * The returned functions share three variables: `sdk` stays null until the SDK is fully set up,
 * `initialising` holds the attempt that runs, and `waitingForStart` holds those to be told when it
 * ends. Each call of this function makes a separate set, which lets tests work with fresh
 * instances and their own `start` and `random`.
 */
export function createProductAnalytics(options: ProductAnalyticsOptions = {}) {
  const { start = startSdk, random = Math.random } = options
  let sdk: ProductVendor | null = null
  let initialising: Promise<void> | null = null
  let waitingForStart: (() => void)[] = []

  // The region keeps equal ids of two regions apart: user 7 becomes 'global_7'.
  const distinctId = (userId: string | number): string => `${getCurrentRegion()}_${userId}`

  function isInAnonymousSample(): boolean {
    // Drawn once per browser and then kept: 0.05 is stored as '1' and 0.5 as '0', and later visits
    // follow the stored answer. Denied storage throws here, which `ensurePostHogInitialized`
    // catches.
    const decided = localStorage.getItem(ANONYMOUS_SAMPLE_KEY)
    if (decided !== null) return decided === '1'
    const chosen = random() < ANONYMOUS_SAMPLE
    localStorage.setItem(ANONYMOUS_SAMPLE_KEY, chosen ? '1' : '0')
    return chosen
  }

  function reasonToStayOff(user: RecordedUser, onboarding: boolean): string | null {
    // Region and key come first, so no sample is drawn or stored where analytics is off anyway.
    // Signed-in users and the onboarding skip the draw.
    if (getCurrentRegion() !== 'global') return 'only enabled for global region'
    if (!productAnalyticsAccount().key) return 'no project is configured'
    return user.id || onboarding || isInAnonymousSample() ? null : 'anonymous visitor is outside the sample'
  }

  async function initPostHog(user: RecordedUser, onboarding: boolean): Promise<void> {
    const reason = reasonToStayOff(user, onboarding)
    // `sdk` stays null, so a later call, for instance after a sign-in, can try again.
    if (reason) {
      console.log(`[PostHog] Skipped initialization - ${reason}`)
      return
    }
    const recordSession = shouldRecordSession(user, random)
    const platform = await readPlatform()
    const started = await start({ recordSession })
    // Registered before `sdk` is set, so no event can leave without version, platform and region.
    started.register({
      ...getDiagnosticSuperProperties(),
      app_version: getWebVersion(),
      build_version: getWebBuildVersion(),
      platform,
      region: getCurrentRegion(),
    })
    if (user.id) started.identify(distinctId(user.id))
    // Set last: until this line `call` answers false, and no event goes out before the user is
    // identified.
    sdk = started
    console.log('[PostHog] Initialized', { recordSession, user: user.id ?? 'anonymous' })
  }

  async function ensurePostHogInitialized(
    userId?: AnalyticsUserId,
    roles?: Roles,
    createTime?: CreateTime,
    { onboarding = false }: { onboarding?: boolean } = {},
  ): Promise<void> {
    // Joins a running attempt instead of starting a second one.
    if (initialising) {
      await initialising
      // The running one may have left a visitor out whom the onboarding wants in.
      if (sdk || !onboarding) return
    }
    if (sdk) {
      console.log('[PostHog] Already initialized, skipping')
      return
    }
    // Several callers may wake from the wait above one after another; `??=` lets the first begin a
    // new attempt and the others share it. Errors are logged here, so awaiting this promise
    // doesn't throw.
    initialising ??= initPostHog({ id: userId, roles, createTime }, onboarding)
      .catch((error: unknown) => console.error('[PostHog] Initialization failed:', error))
      .finally(() => {
        // Cleared after success, refusal and failure alike, so another attempt stays possible.
        // Those who wait are released in each case too, which means that an event they then send
        // may still be refused.
        initialising = null
        for (const goOn of waitingForStart) goOn()
        waitingForStart = []
      })
    await initialising
  }

  /** For what is known before analytics is ready: waits for the initialisation that runs or comes next. */
  const whenAnalyticsStarted = (): Promise<void> =>
    sdk ? Promise.resolve() : new Promise((resolve) => waitingForStart.push(resolve))

  /** Runs one call of the SDK; false before the initialisation and when the call fails. */
  function call(failure: string, run: (running: ProductVendor) => void): boolean {
    // Callers use this false to keep what they couldn't send, as the onboarding funnel does with
    // its pending steps.
    if (!sdk) return false
    try {
      run(sdk)
      return true
    } catch (error) {
      console.error(`[PostHog] ${failure}:`, error)
      return false
    }
  }

  async function identifyAnalyticsUser(
    userId: AnalyticsUserId,
    roles?: Roles,
    createTime?: CreateTime,
  ): Promise<void> {
    if (!userId) return
    // Attribution may wait long for the phone's consent dialog; nothing here depends on it.
    void setAppsFlyerCustomerUserId(distinctId(userId))
    // The initialisation may end without an SDK; the call below then does nothing.
    if (!sdk) await ensurePostHogInitialized(userId, roles, createTime)
    call('Identify user failed', (running) => {
      // Needed where the SDK already runs for an anonymous visitor; after a fresh initialisation
      // it repeats the same id.
      running.identify(distinctId(userId))
      const startedKey = recordingStartedKey(userId)
      // At most one recording is started here per user and day. The day is noted after the start,
      // so a start that throws leaves it open for another try.
      if (localStorage.getItem(startedKey) === today()) return
      if (!shouldRecordSession({ id: userId, roles, createTime }, random)) return
      running.startSessionRecording()
      localStorage.setItem(startedKey, today())
    })
  }

  function trackAnalyticsEvent(name: string, properties: AnalyticsProperties = {}): boolean {
    // Stands outside `call`, so the observer learns of the change even when no SDK is running.
    if (name === AnalyticsEvent.TEXT_DISPLAY_MODE_CHANGED) realtimeObservation.note('display_mode', 'changed')
    return call('Track event failed', (running) => {
      const context = OBSERVED_EVENTS.test(name) ? realtimeObservation.context() : {}
      // Properties of the caller win over the observed ones of the same name.
      running.capture(name, { ...context, ...properties })
    })
  }

  return {
    ensurePostHogInitialized,
    whenAnalyticsStarted,
    identifyAnalyticsUser,
    trackAnalyticsEvent,
    capturePostHogEvent: trackAnalyticsEvent,
    registerPostHogProperties: (properties: AnalyticsProperties): boolean =>
      call('Register properties failed', (running) => running.register(properties)),
    setPostHogPersonProperties: (properties: AnalyticsProperties): boolean =>
      call('Set person properties failed', (running) => running.setPersonProperties(properties)),
    resetPostHogUser(): void {
      // `reset` also clears the registered properties, so the diagnostic ones must be registered
      // after it.
      const done = call('Reset user failed', (running) => {
        running.reset()
        running.register(getDiagnosticSuperProperties())
      })
      if (done) console.log('[PostHog] User reset to anonymous')
    },
    getPostHogSessionId(): string | undefined {
      // Stays undefined before the initialisation, outside the `global` region and when the SDK
      // throws.
      let id: string | undefined
      call('Read session id failed', (running) => {
        if (getCurrentRegion() === 'global') id = running.get_session_id()
      })
      return id
    },
  }
}

/**
 * The one instance that the client shares. Its functions work on the closure and not on `this`, so
 * they can be taken apart and exported singly.
 */
export const {
  ensurePostHogInitialized,
  whenAnalyticsStarted,
  identifyAnalyticsUser,
  trackAnalyticsEvent,
  capturePostHogEvent,
  registerPostHogProperties,
  setPostHogPersonProperties,
  resetPostHogUser,
  getPostHogSessionId,
} = createProductAnalytics()
