import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { setDiagnosticSuperProperties } from '../diagnostics/monitoring/superProperties'
import { createProductAnalytics } from './productAnalytics'
import { cleanCapturedEvent, type ProductVendor, startProductSdk } from './productSdk'

const client = vi.hoisted(() => ({ region: 'global' }))
vi.mock('../region/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => client.region,
}))
// Lets the script "arrive" at once without a network, so `startProductSdk` goes on to the global
// that a test has put there.
vi.mock('../diagnostics/monitoring/vendorScript', () => ({ loadVendorScript: async () => {} }))

const DAY_MS = 24 * 60 * 60_000
/**
 * The epoch, 400 days before the faked present, stands for an old account.
 */
const LONG_AGO = 0
let calls: unknown[][]
let starts: { recordSession: boolean }[]
let chance: number

/**
 * All vendor calls land in the same list, which makes their order across methods comparable.
 */
function createRecorder() {
  const record =
    (name: string) =>
    (...given: unknown[]): void =>
      void calls.push([name, ...given])
  const vendor: ProductVendor = {
    init: record('init'),
    register: record('register'),
    identify: record('identify'),
    capture: record('capture'),
    reset: record('reset'),
    setPersonProperties: record('person'),
    startSessionRecording: record('recording'),
    get_session_id: () => 'ph-session',
  }
  return createProductAnalytics({
    start: async (options) => {
      starts.push(options)
      return vendor
    },
    // Reads `chance` at each draw, so a test can change it after the instance was made.
    random: () => chance,
  })
}

const called = (name: string): unknown[][] =>
  calls.filter(([call]) => call === name).map((call) => call.slice(1))

beforeEach(() => {
  // Fakes nothing but `Date`; promises and timers run as usual, so awaiting still works.
  vi.useFakeTimers({ now: 400 * DAY_MS, toFake: ['Date'] })
  vi.stubEnv('VITE_POSTHOG_KEY', 'phc_key')
  localStorage.clear()
  Object.assign(client, { region: 'global' })
  calls = []
  starts = []
  chance = 0.5
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
})

test('a signed-in user is identified by region and id, and events wait for that', async () => {
  setDiagnosticSuperProperties({ viewport_width: 1200 })
  const analytics = createRecorder()
  expect(analytics.trackAnalyticsEvent('too_early')).toBe(false)
  // Two calls at the same time share one initialisation, hence the single start below.
  await Promise.all([analytics.ensurePostHogInitialized(7), analytics.ensurePostHogInitialized(7)])
  expect(starts).toEqual([{ recordSession: false }])
  expect(called('identify')).toEqual([['global_7']])
  expect(called('register')[0]).toEqual([
    expect.objectContaining({
      app_version: '3.0.0',
      build_version: '26121200',
      region: 'global',
      viewport_width: 1200,
    }),
  ])
  expect(analytics.trackAnalyticsEvent('translation_task_started', { task_id: '1' })).toBe(true)
  expect(called('capture')[0]).toEqual([
    'translation_task_started',
    expect.objectContaining({ task_id: '1', diagnostic_version: 3 }),
  ])
  // The diagnostic properties have to be registered after the reset, which clears what was
  // registered before.
  analytics.resetPostHogUser()
  expect(calls.slice(-2)).toEqual([
    ['reset'],
    ['register', expect.objectContaining({ viewport_width: 1200 })],
  ])
})

test.each([
  ['the region is cn', () => (client.region = 'cn')],
  ['no project is configured', () => vi.stubEnv('VITE_POSTHOG_KEY', '')],
])('loads nothing when %s', async (_case, arrange) => {
  arrange()
  const analytics = createRecorder()
  // Gives every reason to start, a user, a role and the onboarding; region and key are checked
  // before these and still win.
  await analytics.ensurePostHogInitialized(7, 'ph_sr', null, { onboarding: true })
  expect(starts).toEqual([])
})

test('one anonymous visitor in ten is followed, and everyone during the onboarding', async () => {
  const analytics = createRecorder()
  // 0.5 is not below 0.1, so the visitor is left out and that is stored. The next call would pass
  // with 0, but the stored decision stands.
  await analytics.ensurePostHogInitialized()
  chance = 0
  await analytics.ensurePostHogInitialized()
  expect(starts).toEqual([])
  const visitor = analytics.ensurePostHogInitialized()
  // Waits for the visitor's attempt, which starts nothing, and then makes its own; together they
  // give one start.
  const onboarding = analytics.ensurePostHogInitialized(null, null, null, { onboarding: true })
  await Promise.all([visitor, onboarding])
  expect(starts).toHaveLength(1)

  // With the decision gone the visitor is drawn again, and 0 < 0.1 lets this one in.
  localStorage.clear()
  await createRecorder().ensurePostHogInitialized()
  expect(starts).toHaveLength(2)
})

// Columns: id, roles, creation time, chance, expected recording. The chance is set against the
// rule under test: 1 can't be what lets 4200 in, and 0 doesn't help the new account 4201. The last
// two rows enclose the limit for old accounts, 0.0009 being recorded and 0.001 not. There the
// ending 00 no longer counts.
test.each([
  ['the role asks for it', 7, ['user', 'ph_sr'], LONG_AGO, 1, true],
  ['a new account whose id ends in 00', 4200, '', 400 * DAY_MS - 1000, 1, true],
  ['any other new account', 4201, '', 400 * DAY_MS - 1000, 0, false],
  ['an old account by chance', 4201, '', LONG_AGO, 0.0009, true],
  ['an old account as a rule', 4200, '', LONG_AGO, 0.001, false],
] as const)('recording: %s', async (_case, id, roles, createTime, random, recorded) => {
  chance = random
  await createRecorder().ensurePostHogInitialized(id, roles, createTime)
  // The day's decision stands, whatever chance says later.
  chance = recorded ? 1 : 0
  await createRecorder().ensurePostHogInitialized(id, roles, createTime)
  expect(starts).toEqual([{ recordSession: recorded }, { recordSession: recorded }])
})

test('after a sign-in a recording starts at most once a day', async () => {
  const analytics = createRecorder()
  // This call also initialises the SDK. Its recording is noted for the day, so the second call
  // starts none, and the third does because the clock has moved on by a day.
  await analytics.identifyAnalyticsUser(7, 'ph_sr')
  await analytics.identifyAnalyticsUser(7, 'ph_sr')
  expect(called('recording')).toHaveLength(1)
  vi.setSystemTime(401 * DAY_MS)
  await analytics.identifyAnalyticsUser(7, 'ph_sr')
  expect(called('recording')).toHaveLength(2)
})

test('a storage or an SDK that fails is no matter of the caller', async () => {
  vi.stubGlobal('localStorage', undefined)
  // Reading the sample decision throws without storage, but inside the initialisation, which logs
  // the error and still resolves.
  await expect(createRecorder().ensurePostHogInitialized()).resolves.toBeUndefined()
  vi.unstubAllGlobals()
  expect(starts).toEqual([])

  // After a failed start no SDK is kept, so the event is answered with false instead of an error.
  const broken = createProductAnalytics({ start: () => Promise.reject(new Error('blocked')) })
  await expect(broken.identifyAnalyticsUser(7)).resolves.toBeUndefined()
  expect(broken.trackAnalyticsEvent('event')).toBe(false)
})

test('addresses that the SDK adds by itself leave without their codes', () => {
  // The codes sit in a path, in a query and in the nested `$set_once`, so cleaning has to reach
  // all three; the plain number must survive.
  const cleaned = cleanCapturedEvent({
    properties: { $current_url: 'https://app.rovuze.example/global/call/ROOM42?code=ONCE', count: 1 },
    $set_once: { $initial_pathname: '/cn/speech-share/SHARE1' },
  })
  expect(JSON.stringify(cleaned)).not.toMatch(/ROOM42|ONCE|SHARE1/)
  expect(cleaned.properties).toMatchObject({ count: 1 })
})

test('recordings hold no text, picture or code of an attribute, and keep the look', async () => {
  const init = vi.fn()
  vi.stubGlobal('posthog', { init })
  await startProductSdk({ recordSession: true })
  vi.unstubAllGlobals()
  // Takes the masking function out of the options given to `init`, its second argument, and so
  // tests what the SDK would really be handed.
  const { maskAttributeFn: clean } = init.mock.calls[0]![1].session_recording
  const recorded = [
    ['title', 'Board meeting'],
    ['aria-label', 'Rename Ada'],
    ['data-copy', 'What Ada said'],
    ['src', 'data:image/png;base64,QR'],
    ['href', 'https://app.rovuze.example/global/call/ROOM42'],
    ['class', 'title'],
  ].map(([name, value]) => clean(name, value))
  // Attributes with text or a picture come back empty, the address loses its last part, and
  // `class` stays because the look depends on it.
  expect(recorded).toEqual(['', '', '', '', 'https://app.rovuze.example/global/call/~', 'title'])
})
