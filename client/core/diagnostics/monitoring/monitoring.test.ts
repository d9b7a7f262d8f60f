/*
 * Follows monitoring from the first early event to a running SDK, with the real start code and a
 * fake vendor. Region and platform come from mocks, accounts from stubbed environment variables.
 * The vendor script arrives only when a test calls `arrive`, which makes the time before it
 * observable. What the vendor is told lands in `config` and `sent`, and both are reset with a new
 * monitoring instance before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMonitoring } from './monitoring'
import type { MonitoringConfig } from './monitoringConfig'
import { type MonitoringVendor, startMonitoringSdk } from './monitoringSdk'
import { setDiagnosticSuperProperties } from './superProperties'
import type { MonitoringEvent } from '../types'

/**
 * Vitest lifts vi.mock above the imports, so the object that the factories use has to be hoisted
 * as well.
 */
const client = vi.hoisted(() => ({ region: 'global', phone: false }))

vi.mock('../../region/region', async (original) => ({
  ...(await original<object>()),
  // Read at each call, so a test can change the region after the modules are loaded.
  getCurrentRegion: () => client.region,
}))
vi.mock('../../platform/plugins', async (original) => ({
  ...(await original<object>()),
  isApp: () => client.phone,
}))

let config: MonitoringConfig | null
let sent: MonitoringEvent[]
let loaded: string[]
/**
 * Set only once loading has begun; call it after ensureArmsInitialized.
 */
let arrive: () => Promise<void>
let monitoring: ReturnType<typeof createMonitoring>

/** A vendor script that arrives when the test says so, and records what it is told. */
function createRecorder(): typeof monitoring {
  config = null
  sent = []
  loaded = []
  const vendor: MonitoringVendor = {
    init: (given) => void (config = given),
    getConfig: () => config!,
    setConfig: (given) => void (config = given),
    sendCustom: (event) => void sent.push(event),
    getSession: () => ({ sessionId: 'session-1' }),
  }
  const load = (url: string): Promise<MonitoringVendor> => {
    loaded.push(url)
    return new Promise((resolve) => {
      arrive = async () => {
        resolve(vendor)
        // Resolving the promise doesn't run init at once: the start code continues in a later
        // microtask. Waiting for the config keeps the tests from looking too early.
        await vi.waitFor(() => expect(config).not.toBeNull())
      }
    })
  }
  // A new instance has its own state and waiting list, so a start or failure in one test doesn't
  // reach the next.
  return createMonitoring((settings, identity) => startMonitoringSdk(settings, identity, load))
}

beforeEach(() => {
  Object.assign(client, { region: 'global', phone: false })
  vi.stubEnv('VITE_API_BASE_URL', 'https://api.rovuze.example')
  vi.stubEnv('VITE_ARMS_APP_ID_GLOBAL', 'account@global')
  vi.stubEnv('VITE_ARMS_ENDPOINT_GLOBAL', 'https://us.collector.example')
  monitoring = createRecorder()
})

afterEach(() => vi.unstubAllEnvs())

test('starts once, keeps early events until the SDK is there, and follows the user', async () => {
  // These properties live in a module-wide object and are merged each time an identity is learned.
  setDiagnosticSuperProperties({ viewport_width: 1200 })
  // Before initialisation this call refuses the event instead of keeping it.
  expect(monitoring.trackArmsCustomEvent('too_early', {})).toBe(false)
  expect(monitoring.getArmsDiagnosticIdentity()).toBeNull()

  monitoring.ensureArmsInitialized()
  expect(
    monitoring.trackArmsCustomEvent('app_boot_timeout', { phase: 'mount' }, { type: 'boot_diagnostic' }),
  ).toBe(true)
  // The start is already under way, so this call only updates the known identity. The config is
  // built when the script arrives and therefore names user 7, though loading began without a user.
  monitoring.ensureArmsInitialized({ userName: '7', platform: 'mac' })
  await arrive()
  expect(loaded).toHaveLength(1)
  expect(config).toMatchObject({
    pid: 'account@global',
    endpoint: 'https://us.collector.example',
    env: 'prod',
    tracing: false,
    collectors: { api: true, action: false },
    user: { name: '7' },
    properties: { region: 'global', platform: 'mac', viewport_width: 1200 },
  })
  // The waiting event was completed on its way in: value 1 and the default group were added, the
  // given type was kept.
  expect(sent).toEqual([
    {
      name: 'app_boot_timeout',
      type: 'boot_diagnostic',
      group: 'distribution_channel',
      value: 1,
      properties: { phase: 'mount' },
    },
  ])

  // No user name or platform is given here, so those learned earlier stay, while version and
  // channel are added.
  monitoring.ensureArmsInitialized({ version: 'v3.0.0', properties: { channel: 'official' } })
  expect(config).toMatchObject({
    user: { name: '7' },
    properties: { platform: 'mac', version: 'v3.0.0', channel: 'official' },
  })
  expect(monitoring.getArmsDiagnosticIdentity()).toBe('global:7')
  expect(monitoring.getArmsSessionId()).toBe('session-1')
})

test.each([
  ['the region has no account', () => (client.region = 'cn')],
  [
    'a browser talks to the test environment',
    () => vi.stubEnv('VITE_API_BASE_URL', 'https://api-test.rovuze.example'),
  ],
])('loads and sends nothing when %s', (_case, arrange) => {
  arrange()
  monitoring.ensureArmsInitialized({ userName: '7' })
  expect(monitoring.trackArmsCustomEvent('event', {})).toBe(false)
  // This call would let an event wait even before initialisation; here it refuses because there
  // are no settings for an account.
  expect(monitoring.sendMonitoringEvent({ name: 'event', type: 't', group: 'g', properties: {} })).toBe(false)
  expect(loaded).toEqual([])
})

test('a phone against the test environment reports as a field test', async () => {
  // The same address in a browser switches monitoring off; the app is what turns it into a field
  // test.
  client.phone = true
  vi.stubEnv('VITE_API_BASE_URL', 'https://api-test.rovuze.example')
  monitoring.ensureArmsInitialized({ userName: '7' })
  await arrive()
  expect(config).toMatchObject({
    env: 'daily',
    remoteConfig: false,
    collectors: { api: false, jsError: false, action: false },
    user: { name: 'test:7' },
    properties: { diagnostic_environment: 'test' },
  })
})

test('an SDK that can’t be loaded stops nobody', async () => {
  const failing = createMonitoring(() => Promise.reject(new Error('blocked')))
  failing.ensureArmsInitialized({ userName: '7' })
  // Until the rejection is handled, events are accepted to wait and the call returns true. Hence
  // the repeated check instead of a single one.
  await vi.waitFor(() => expect(failing.trackArmsCustomEvent('event', {})).toBe(false))
  expect(failing.getArmsDiagnosticIdentity()).toBeNull()
})
