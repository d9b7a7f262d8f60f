/*
 * Drives attribution and the Google tag through the analytics index, with only the region and the
 * vendor script loader replaced. Each test sets up a browser, a desktop shell or an iPhone by
 * placing globals on window, then checks which scripts were asked for and which calls arrived.
 * Module state would leak between tests, so the hook before each one resets the globals, the
 * storage and the modules and imports the index again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DesktopApi } from '@shared/desktopApi'

/**
 * Vitest moves vi.mock above the imports, so the state its factories use has to be hoisted as
 * well.
 */
const client = vi.hoisted(() => ({ region: 'global', scripts: [] as string[] }))
vi.mock('../region/region', async (original) => ({
  ...(await original<object>()),
  // Read at call time, so a test can change the region halfway through.
  getCurrentRegion: () => client.region,
}))
vi.mock('../diagnostics/monitoring/vendorScript', async (original) => ({
  ...(await original<object>()),
  // Notes the address and resolves at once; no script is fetched.
  loadVendorScript: async (address: string) => void client.scripts.push(address),
}))

// Loaded here for the first time: a hook has less patience than a file.
let analytics = await import('./index')

beforeEach(async () => {
  Object.assign(client, { region: 'global', scripts: [] })
  localStorage.clear()
  localStorage.setItem('privacy_agreed', 'true')
  // The window outlives a module reset, so a shell or queue left by one test would otherwise be
  // found by the next.
  for (const name of ['AF', 'gtag', 'dataLayer', 'desktopAPI', 'Capacitor'] as const) delete window[name]
  vi.stubEnv('VITE_APPSFLYER_DEV_KEY', 'dev-key')
  vi.stubEnv('VITE_APPSFLYER_APPLE_APP_ID', '123')
  vi.stubEnv('VITE_APPSFLYER_WINDOWS_APP_ID', 'nativepc-rovuze')
  vi.stubEnv('VITE_APPSFLYER_WEB_APP_ID', 'web app')
  vi.stubEnv('VITE_GOOGLE_TAG_MEASUREMENT_ID', 'G-1')
  vi.stubEnv('VITE_GOOGLE_TAG_ADS_ID', 'AW-2')
  vi.stubEnv('VITE_GOOGLE_TAG_WEB_HOST', location.host)
  // The flags and shared promises of attribution live in module variables. Without a fresh import,
  // a start that succeeded in one test would count as done in the next.
  vi.resetModules()
  analytics = await import('./index')
})

afterEach(() => vi.unstubAllEnvs())

/** A desktop shell that notes what attribution asks of it. */
function installShell(
  platform: string,
  capability: boolean,
  answers: { success: boolean; error?: string }[] = [],
) {
  const calls: unknown[][] = []
  const answer = (name: string) => async (given: unknown) => {
    calls.push([name, given])
    // Answers are used up in order, whichever method is called; once the list is empty, every call
    // succeeds.
    return answers.shift() ?? { success: true }
  }
  window.desktopAPI = {
    appsFlyer: {
      init: answer('init'),
      setCustomerUserId: answer('user'),
      logEvent: answer('event'),
    },
    getSystemInfo: async () => ({
      platform,
      appVersionCode: 1,
      nativeCapabilities: { desktop_mac_appsflyer: capability, desktop_windows_appsflyer: capability },
    }),
  } as unknown as DesktopApi
  return calls
}

test('nothing is loaded in region cn, before the consent or without an id', async () => {
  // One condition is broken at a time and restored before the next, so each false has a single
  // cause.
  client.region = 'cn'
  expect(await analytics.initAppsFlyer()).toBe(false)
  client.region = 'global'
  localStorage.removeItem('privacy_agreed')
  expect(await analytics.trackAppsFlyerRegistration('email')).toBe(false)
  localStorage.setItem('privacy_agreed', 'true')
  vi.stubEnv('VITE_APPSFLYER_WEB_APP_ID', '')
  expect(await analytics.initAppsFlyer()).toBe(false)
  expect(client.scripts).toEqual([])
  expect(window.AF).toBeUndefined()
})

test('a browser queues its calls until the web SDK has arrived', async () => {
  expect(await analytics.trackAppsFlyerRegistration('email')).toBe(true)
  await analytics.setAppsFlyerCustomerUserId('global_7')
  // The configured id "web app" contains a space, so the expected "web%20app" also shows that the
  // id is encoded.
  expect(client.scripts).toEqual([expect.stringMatching(/\?st=pba&af_id=web%20app$/)])
  // The first entry of each queued call is cut off before comparing; the rest must be in the order
  // of the calls.
  expect(window.AF?.q?.map((call) => call.slice(1))).toEqual([
    [
      'pba',
      'event',
      {
        eventType: 'EVENT',
        eventName: 'af_complete_registration',
        eventValue: { af_registration_method: 'email' },
      },
    ],
    ['pba', 'setCustomerUserId', 'global_7'],
  ])
})

test('the desktop shell starts attribution once, again after a failure', async () => {
  const calls = installShell('win32', true, [{ success: false, error: 'offline' }])
  // Both callers share one start, so the single failing answer reaches both and init is called
  // once.
  expect(await Promise.all([analytics.initAppsFlyer(), analytics.initAppsFlyer()])).toEqual([false, false])
  expect(calls).toHaveLength(1)
  // The failed start left nothing behind, so this event first starts attribution again, now with
  // success, and is then sent.
  expect(await analytics.trackAppsFlyerEvent('opened', { count: 1 })).toBe(true)
  expect(calls.slice(1)).toEqual([
    ['init', { devKey: 'dev-key', appId: 'nativepc-rovuze', region: 'global' }],
    ['event', { eventName: 'opened', eventValues: { count: 1 } }],
  ])
})

// The first case has a known system but no capability. The second has the capability, but "linux"
// is not among the desktop targets. In neither may the bridge be called.
test.each([
  ['without the capability', 'darwin', false],
  ['on another system', 'linux', true],
])('a desktop shell %s has no attribution', async (_case, platform, capability) => {
  const calls = installShell(platform, capability)
  expect(await analytics.initAppsFlyer()).toBe(false)
  expect(calls).toEqual([])
})

test('an iPhone is asked for tracking once, and its SDK waits for the answer', async () => {
  const calls: unknown[][] = []
  // Each plugin method notes its name and argument. Only the question about tracking has a
  // meaningful answer, and a refusal must not keep the SDK from starting.
  const note = (name: string) => async (given?: unknown) => {
    calls.push([name, given])
    return name === 'ask' ? { status: 'denied' } : {}
  }
  window.Capacitor = {
    isNativePlatform: () => true,
    getPlatform: () => 'ios',
    Plugins: {
      RovaraDir: {
        requestTrackingAuthorization: note('ask'),
        getNativeCapabilities: async () => ({ ios_appsflyer: true }),
      },
      AppsFlyerPlugin: { initSDK: note('init'), setAdditionalData: note('data') },
    },
  }
  await Promise.all([
    analytics.requestIosTrackingAuthorization(),
    analytics.requestIosTrackingAuthorization(),
  ])
  // The question and the SDK start run side by side, so the names are sorted instead of relying on
  // an order. Two requests must still leave a single "ask".
  await vi.waitFor(() => expect(calls.map(([name]) => name).sort()).toEqual(['ask', 'data', 'init']))
  expect(calls.find(([name]) => name === 'init')![1]).toMatchObject({
    appID: '123',
    waitForATTUserAuthorization: 60,
    registerOnDeepLink: false,
  })
})

test('the Google tag waits for the consent and takes each conversion once', async () => {
  localStorage.removeItem('privacy_agreed')
  // The address holds a room name while the tag is configured, so that the check below can show
  // that it stays out of the configuration.
  history.replaceState(null, '', '/global/call/ROOM42')
  await analytics.initGoogleTag()
  // Sent before the consent, this must neither load anything nor use up the key, since the same
  // key has to work further down.
  await analytics.sendGa4EventOnce('registration:7', 'sign_up')
  expect(client.scripts).toEqual([])
  expect(window.gtag).toBeUndefined()

  localStorage.setItem('privacy_agreed', 'true')
  window.dispatchEvent(new Event('rovuze:privacy-consent-accepted'))
  // Checked without waiting: the script has to be requested while the consent event is being
  // dispatched.
  expect(client.scripts).toEqual(['https://www.googletagmanager.com/gtag/js?id=G-1'])
  const configured = window.dataLayer!.map((call) => JSON.stringify(call)).join()
  expect(configured).toContain('AW-2')
  expect(configured).not.toContain('ROOM42')
  history.replaceState(null, '', '/')
  // The queue also holds configuration commands, so only the entries that start with "event" are
  // kept, each spread into a plain array for comparing.
  const events = (): unknown[][] =>
    window.dataLayer!.map((call) => [...(call as unknown[])]).filter(([command]) => command === 'event')
  await analytics.sendGa4EventOnce('registration:7', 'sign_up', { method: 'email' })
  await analytics.sendGa4EventOnce('registration:7', 'sign_up', { method: 'email' })
  // A fresh module has no memory of the earlier calls, so the key must be remembered outside it.
  // Three calls after the consent still give one event.
  vi.resetModules()
  await (await import('./index')).sendGa4EventOnce('registration:7', 'sign_up', { method: 'email' })
  expect(events()).toEqual([
    ['event', 'sign_up', { method: 'email', platform: 'web', is_desktop: false, send_to: 'G-1' }],
  ])
})

// Each case spoils one condition after the hook has set all of them up, with the consent already
// given.
test.each([
  ['in region cn', () => (client.region = 'cn')],
  ['on another host', () => vi.stubEnv('VITE_GOOGLE_TAG_WEB_HOST', 'app.rovuze.example')],
  ['without an id', () => vi.stubEnv('VITE_GOOGLE_TAG_MEASUREMENT_ID', '')],
])('there is no Google tag %s', async (_case, arrange) => {
  arrange()
  await analytics.initGoogleTag()
  expect(client.scripts).toEqual([])
  expect(window.gtag).toBeUndefined()
})
