/*
 * Starts the client: the texts load while region, layout mode and credentials are settled, then
 * the app is created, configured and mounted once texts and router are ready. Work that the first
 * screen can do without follows the mount. A step run through `tolerate` only logs its failure,
 * while a rejection of another awaited step leaves `bootstrapApp` for its caller.
 */
import { until } from '@vueuse/core'
import { createPinia } from 'pinia'
import { createApp, type App as Application } from 'vue'
import { initAppsFlyer } from '@/core/analytics'
import { createPersistence } from '@/core/account'
import { ensureClientInstanceId, initAuthCredentialStore, readCredentials } from '@/core/credentials'
import { runDeferredSetup } from '@/core/deferredSetup'
import { ensureArmsInitialized } from '@/core/diagnostics'
import {
  applyIosSafeAreaContainerMode,
  hasPrivacyConsent,
  installButtonHaptics,
  isAndroidApp,
  isApp,
  isBrowser,
  isDesktop,
  PRIVACY_CONSENT_EVENT,
} from '@/core/platform'
import { initRegion } from '@/core/region'
import { ATTEMPTS_WHILE_WAITING, retryLoading } from '@/core/retryLoading'
import { useVersionStore } from '@/core/versions'
import { useOnboardingStore } from '@/features/onboarding'
import { i18n, loadFirstTexts, withAllTexts } from '@/locales'
import App from './App.vue'
import { renderBootFailure } from './bootFailure'
import { installAll } from './install'
import { useNativeAppearanceSync } from '@/kit'
import { beginFetchingAhead } from '@/kit/fetchAhead'
import { router } from './router'
import { initializeSocialSignIn } from './socialSignIn'
import { markBootPhase, startBootWatchdog } from './watchdog'

const ATTRIBUTION_DELAY_MS = 800

/** Set once the root view stands: a later failure no longer takes the page away. */
let mounted = false
export const isMounted = (): boolean => mounted

/** The wording by which credential coordination says that the browser has no cross-window locks. */
const isCoordinationUnavailable = (error: unknown): boolean =>
  error instanceof Error && error.message === 'auth_coordination_unavailable'

/**
 * Takes a function and not a promise, so that a step that throws at once is caught as well.
 */
async function tolerate(what: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step()
  } catch (error) {
    console.error(`[main] Failed to initialize ${what}:`, error)
  }
}

/**
 * Answers whether the start may go on. Only missing locks end it with a failure page; any other
 * error is thrown on.
 */
async function coordinateCredentials(texts: Promise<unknown>): Promise<boolean> {
  try {
    await ensureClientInstanceId()
    await initAuthCredentialStore()
    return true
  } catch (error) {
    if (!isCoordinationUnavailable(error)) throw error
    markBootPhase('auth_coordination_unavailable')
    // The failure page needs its wording. The caller passes the settled promise, so texts that
    // failed to load don't reject here.
    await texts
    renderBootFailure('unsupported')
    return false
  }
}

/**
 * The order counts: the stores are registered before `installAll` runs, and the router comes after
 * the installers and the phone's preparation, because `app.use(router)` begins the first
 * navigation.
 */
async function configure(app: Application): Promise<void> {
  const pinia = createPinia()
  pinia.use(createPersistence())
  app.use(pinia)
  installAll()
  useNativeAppearanceSync()
  if (isApp()) {
    await useVersionStore().initNativeCapabilities()
    const { preparePhone } = await import('./phone/beforeMount')
    preparePhone()
  }
  app.use(router)
  app.use(i18n)
  const { token, userId } = readCredentials()
  // The earlier call in `bootstrapApp` knew no user; with a stored token the user's id is passed
  // along.
  if (token) ensureArmsInitialized({ userName: userId, platform: null, version: null })
}

async function connectPhoneShell(): Promise<void> {
  const phone = await retryLoading('links and widgets', () =>
    withAllTexts(() => import('./phone/afterMount')),
  )
  await phone.startPhoneServices(router)
}

/**
 * With consent already given the delay starts now, otherwise at the consent event, which is heard
 * once so that a repeated event starts no second timer.
 */
function startAttributionAfterConsent(): void {
  if (!isAndroidApp() && !isBrowser() && !isDesktop()) return
  const start = (): void => void setTimeout(() => void initAppsFlyer(), ATTRIBUTION_DELAY_MS)
  if (hasPrivacyConsent()) start()
  else window.addEventListener(PRIVACY_CONSENT_EVENT, start, { once: true })
}

/**
 * Waits for the onboarding to finish opening, then for a frame. Fetching ahead begins only after
 * the deferred set-up has resolved.
 */
async function setUpAfterFirstScreen(): Promise<void> {
  const onboarding = useOnboardingStore()
  await until(() => onboarding.isOpening).toBe(false)
  requestAnimationFrame(() => void runDeferredSetup().then(beginFetchingAhead))
}

/** Brings the client from an empty page to a mounted root view, each step after the one before. */
export async function bootstrapApp(): Promise<void> {
  // Not awaited here, so the steps below run while the texts load. `allSettled` also handles an
  // early rejection, which would otherwise count as unhandled until the texts are awaited before
  // the mount.
  const texts = retryLoading('the texts', loadFirstTexts, ATTEMPTS_WHILE_WAITING)
  // The failure screens bring their English texts along.
  const textsSettled = Promise.allSettled([texts])
  await tolerate('device region', initRegion)
  await tolerate('iOS status bar layout mode', applyIosSafeAreaContainerMode)
  ensureArmsInitialized()
  startBootWatchdog()
  if (!(await coordinateCredentials(textsSettled))) return

  console.log('[main] Creating app...')
  const app = createApp(App)
  markBootPhase('ui_app_created')
  await configure(app)
  markBootPhase('ui_app_configured')

  if (isApp()) {
    markBootPhase('native_social_login_initializing')
    await initializeSocialSignIn()
  }
  // The loading cover stays until there is a page to show.
  await Promise.all([texts, router.isReady()])
  console.log('[main] Mounting app...')
  markBootPhase('ui_mount_started')
  app.mount('#app')
  // Comes after `mount`, so an error thrown by it still finds the flag false.
  mounted = true

  installButtonHaptics()
  // In the apps this was done before the mount; elsewhere the page doesn't wait for it.
  if (!isApp()) await initializeSocialSignIn()
  void setUpAfterFirstScreen()
  if (isApp()) await tolerate('links and widgets', connectPhoneShell)
  startAttributionAfterConsent()
}
