/*
 * Follows the onboarding experiment from an accepted assignment to the requests and platform
 * events it causes. The experiment's own modules run for real on a fake clock, while the region,
 * both analytics platforms and `fetch` are replaced. `posted` collects the requests to the
 * service, `client.platform` the platform events, and `status` decides how the next request ends.
 * Delivery is asynchronous, so a test records, lets time pass with `settle` and then counts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

/**
 * Hoisted because the `vi.mock` factories are moved above the imports and may use only what exists
 * by then.
 */
const client = vi.hoisted(() => ({
  region: 'global',
  platformTakes: true,
  platform: [] as [string, Record<string, unknown>][],
}))
/**
 * Both platforms share this recorder. It notes the event even when it then refuses it, so refused
 * tries can be counted.
 */
const take = vi.hoisted(() => (name: string, properties: Record<string, unknown>) => {
  client.platform.push([name, properties])
  return client.platformTakes
})

vi.mock('../region/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => client.region,
}))
vi.mock('../region/addresses', async (original) => ({
  ...(await original<object>()),
  getCurrentApiBaseUrl: () => 'https://api.rovuze.example',
}))
vi.mock('../analytics/productAnalytics', async (original) => ({
  ...(await original<object>()),
  ensurePostHogInitialized: async () => undefined,
  capturePostHogEvent: take,
}))
vi.mock('../diagnostics/monitoring/monitoring', async (original) => ({
  ...(await original<object>()),
  ensureArmsInitialized: () => undefined,
  trackArmsCustomEvent: take,
}))

/**
 * Cut to 36 characters, a dot and 43 characters. Dropping just the first one, as a test below
 * does, is enough to have the assignment refused.
 */
const CREDENTIAL = `${'0123456789ab-'.repeat(3).slice(0, 36)}.${'a_-Z'.repeat(11).slice(0, 43)}`
/**
 * The clock starts at 0, so this end lies well beyond the longest run here, 630,000 ms, and
 * expires only where a test moves the clock there.
 */
const answer = {
  enrolled: true,
  credential: CREDENTIAL,
  assignmentId: 'as-1',
  group: 'treatment',
  layout: 'desktop',
  experimentVersion: 2,
  expiresAt: 10_000_000,
  nodeProfile: 'n1',
  clientVersion: '3.0.0',
}

// Loaded here for the first time: a hook has less patience than a file.
let experiment = await import('./experiment')
let posted: { kind: string; body: unknown; headers: Record<string, string> }[]
let status: number | 'offline'

beforeEach(async () => {
  vi.useFakeTimers({ now: 0 })
  Object.assign(client, { region: 'global', platformTakes: true, platform: [] })
  localStorage.clear()
  posted = []
  status = 200
  vi.stubGlobal('fetch', async (url: string, init: RequestInit) => {
    const kind = url.replace('https://api.rovuze.example/api/onboarding/rollout/', '')
    // Noted before the outcome is decided, so failed requests count as tries too.
    posted.push({
      kind,
      body: init.body && JSON.parse(String(init.body)),
      headers: init.headers as Record<string, string>,
    })
    // Without a network `fetch` rejects and there is no status at all, which takes the delivery
    // through its catch instead of its status checks.
    if (status === 'offline') throw new TypeError('Failed to fetch')
    return new Response(null, { status })
  })
  // Replay mode, the retry count and the retry timer live in module variables; loading the modules
  // anew keeps them from leaking into the next test.
  vi.resetModules()
  experiment = await import('./experiment')
  // Present already when the first milestone asks for it, so that the fake clock rules every wait.
  await import('./experimentDelivery')
})

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const settle = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)
const names = (): string[] => client.platform.map(([name]) => name)

test('each milestone reaches the service and the platform once, in their order', async () => {
  experiment.acceptExperiment(answer)
  // Recorded before `exposed_treatment` but posted after it: the delivery goes through the fixed
  // list of events, not through the order of recording. The repeat and the unknown name add
  // nothing.
  experiment.recordExperiment('signup_viewed')
  experiment.recordExperiment('exposed_treatment')
  experiment.recordExperiment('signup_viewed')
  experiment.recordExperiment('something_else')
  await settle(5000)
  // By now the event is listed as sent rather than pending, and that must stop it as well.
  experiment.recordExperiment('signup_viewed')
  await settle(60_000)

  expect(posted).toEqual([
    { kind: 'event', body: { event: 'exposed_treatment' }, headers: expect.anything() },
    { kind: 'event', body: { event: 'signup_viewed' }, headers: expect.anything() },
  ])
  expect(posted[0]!.headers).toMatchObject({ 'X-Onboarding-Experiment': CREDENTIAL })
  expect(client.platform).toEqual([
    ['onboarding_experiment_exposed_treatment', expect.anything()],
    [
      'onboarding_experiment_signup_viewed',
      {
        experiment_id: 'onboarding',
        experiment_version: 2,
        assignment_id: 'as-1',
        experiment_group: 'treatment',
        layout: 'desktop',
        node_profile: 'n1',
        client_version: '3.0.0',
        app_region: 'global',
        event_id: 'as-1:signup_viewed',
        environment: 'production',
        $insert_id: 'as-1:signup_viewed',
      },
    ],
  ])
})

test.each([
  ['a short credential', { credential: CREDENTIAL.slice(1) }],
  ['an unknown group', { group: 'other' }],
  ['an end in the past', { expiresAt: 0 }],
  ['no enrolment', { enrolled: false }],
])('an assignment with %s is ignored', (_case, change) => {
  // Each case spoils one field of a good answer, and that one field is enough for nothing to be
  // stored.
  experiment.acceptExperiment({ ...answer, ...change })
  expect(experiment.experimentCredential()).toBeUndefined()
})

test('an assignment belongs to its region, ends by itself and counts for nothing in a replay', () => {
  experiment.acceptExperiment(answer)
  expect(experiment.experimentCredential()).toBe(CREDENTIAL)
  // A replay only hides the assignment; it is back as soon as the replay ends.
  experiment.setExperimentReplay(true)
  expect(experiment.experimentProperties()).toEqual({})
  experiment.setExperimentReplay(false)
  client.region = 'cn'
  expect(experiment.experimentCredential()).toBeUndefined()
  client.region = 'global'
  // The end itself no longer belongs to the assignment: at exactly `expiresAt` it is gone.
  vi.setSystemTime(answer.expiresAt)
  expect(experiment.experimentCredential()).toBeUndefined()
})

test('an answer during a replay leaves what was already counted', async () => {
  experiment.acceptExperiment(answer)
  experiment.recordExperiment('signup_viewed')
  await settle()
  experiment.setExperimentReplay(true)
  // The assignment is hidden now, yet its id is compared with the stored record. Storing `as-1`
  // anew would empty its list of sent events, and the milestone would be posted twice.
  experiment.acceptExperiment(answer)
  experiment.setExperimentReplay(false)
  experiment.recordExperiment('signup_viewed')
  await settle()
  expect(posted).toHaveLength(1)
})

test('the service can end the assignment', async () => {
  // With 410 the assignment is removed, so the following minute brings no further try.
  status = 410
  experiment.acceptExperiment(answer)
  experiment.recordExperiment('signup_viewed')
  await settle(60_000)
  expect(posted).toHaveLength(1)
  expect(experiment.experimentCredential()).toBeUndefined()
})

test('a platform that refuses is asked again after 5, 10 and 15 seconds, the service is not', async () => {
  // The service takes the event at once, so only the platform is behind. Failures 1, 2 and 3 lead
  // to waits of 5, 10 and 15 seconds; the fourth exceeds the limit, and ten more minutes bring
  // nothing.
  client.platformTakes = false
  experiment.acceptExperiment(answer)
  experiment.recordExperiment('signup_viewed')
  const tries: number[] = []
  for (const wait of [0, 5000, 10_000, 15_000, 600_000]) {
    await settle(wait)
    tries.push(client.platform.length)
  }
  expect(tries).toEqual([1, 2, 3, 4, 4])
  expect(posted).toHaveLength(1)
})

test('what another window has sent is not sent again', async () => {
  // The platform takes the event but the post fails, so it stays pending and a retry is set for 5
  // seconds later.
  status = 'offline'
  experiment.acceptExperiment(answer)
  experiment.recordExperiment('signup_viewed')
  await settle()
  const key = 'onboarding_experiment_v1_global'
  const stored = JSON.parse(localStorage.getItem(key)!)
  // Plays the other window by rewriting the shared record. The retry reads storage again, finds
  // nothing pending and posts nothing.
  localStorage.setItem(key, JSON.stringify({ ...stored, pending: [], sent: ['signup_viewed'] }))
  status = 200
  posted = []
  await settle(60_000)
  expect(posted).toEqual([])
  expect(names()).toHaveLength(1)
})

test('binding tries three times and stops when the service has decided', async () => {
  experiment.acceptExperiment(answer)
  status = 'offline'
  void experiment.bindExperiment('Bearer T1')
  // Ignored, since a binding of the same assignment is under way. The three posts all come from
  // the first call, whose `Bearer` prefix is not doubled in the header.
  void experiment.bindExperiment('T1')
  await settle(10_000)
  expect(posted.map(({ kind }) => kind)).toEqual(['bind', 'bind', 'bind'])
  expect(posted[0]!.headers).toMatchObject({ Authorization: 'Bearer T1' })

  // A 403 is final for a binding, so this call adds one post to the three instead of three more.
  status = 403
  await experiment.bindExperiment('T1')
  expect(posted).toHaveLength(4)
})

test('in region cn the monitoring service is the platform', async () => {
  // Set before the assignment is accepted, because the platform is chosen by the region kept in
  // the assignment. The `$insert_id` belongs to PostHog alone and must be absent here.
  client.region = 'cn'
  experiment.acceptExperiment(answer)
  experiment.recordExperiment('entry_fallback')
  await settle()
  expect(client.platform).toEqual([
    ['onboarding_experiment_entry_fallback', expect.not.objectContaining({ $insert_id: expect.anything() })],
  ])
})
