/*
 * Checks that milestones such as tasks, sign-ins, sign-ups and onboarding steps are reported the
 * right number of times, through the real folder index and with real browser storage. The modules
 * at the edges are replaced by mocks that read their answers from the shared `client` object and
 * write down there what they were given. Tests steer that object, call the reports and compare the
 * lists. `reload` stands for a new page load: memory is lost, storage stays, which tells the two
 * kinds of memory apart.
 */
import { beforeEach, expect, test, vi } from 'vitest'

/**
 * `vi.mock` factories are lifted above the imports, so the state they share has to be hoisted with
 * them.
 */
const client = vi.hoisted(() => ({
  region: 'global',
  captures: true,
  sent: [] as [string, Record<string, unknown>][],
  person: [] as unknown[],
  attributed: [] as string[],
  experiment: [] as string[],
  started: Promise.resolve(),
}))

vi.mock('../region/region', async (original) => ({
  ...(await original<object>()),
  getCurrentRegion: () => client.region,
}))
vi.mock('../credentials/clientInstance', async (original) => ({
  ...(await original<object>()),
  getClientInstanceId: () => 'ci_1',
}))
vi.mock('../credentials/record', async (original) => ({
  ...(await original<object>()),
  readCredentials: () => ({ token: null }),
}))
vi.mock('./productAnalytics', () => ({
  trackAnalyticsEvent: (name: string, properties: Record<string, unknown>) => {
    // With `captures` off an event is neither listed nor acknowledged, which is how the real
    // function answers before the SDK runs.
    if (client.captures) client.sent.push([name, properties])
    return client.captures
  },
  whenAnalyticsStarted: () => client.started,
  // `push` returns the new length, so this answers true every time.
  setPostHogPersonProperties: (properties: unknown) => client.person.push(properties) > 0,
}))
vi.mock('./attribution', () => ({
  // `push` returns the new length: the first registration gives 1 > 1, false, and the second 2 >
  // 1, true. Attribution thus refuses once and then accepts.
  trackAppsFlyerRegistration: async (method: string) => client.attributed.push(method) > 1,
}))

// Loaded here for the first time: a hook has less patience than a file.
let analytics = await import('./index')
const names = (): string[] => client.sent.map(([name]) => name)

/** A page load: everything but the stored marks begins again. */
async function reload(): Promise<void> {
  // Drops the loaded modules, so the next import gets fresh module variables, sets and maps.
  // Storage is left as it is.
  vi.resetModules()
  analytics = await import('./index')
  // The fresh import has a port of its own that does nothing yet, so the recorder must be put in
  // after each reload.
  analytics.experimentPort.recordExperiment = (event) => void client.experiment.push(event)
}

beforeEach(async () => {
  // Changes the object in place, because the mocks hold on to this very object.
  Object.assign(client, {
    region: 'global',
    captures: true,
    sent: [],
    person: [],
    attributed: [],
    experiment: [],
  })
  localStorage.clear()
  sessionStorage.clear()
  await reload()
})

/**
 * The languages hold a hyphen and a blank on purpose: they are expected to be sent as 'en_US,zh',
 * without the blank one.
 */
const start = {
  taskId: 12,
  translateLanguage: ['en-US', ' ', 'zh'],
  modelVersion: '1.1',
  requestedModelVersion: '1.1C',
  isFirstTask: true,
}

test('a task is reported once at each end, the end filled up from the start', async () => {
  await analytics.trackTranslationTaskStarted(7, start)
  await analytics.trackTranslationTaskStarted(7, start)
  // The end is reported by another page load than the start, so whatever it adds from the start
  // must come out of browser storage.
  await reload()
  // Passes neither language, model nor first-task flag; all three are expected in the event all
  // the same. The 61.4 seconds are expected as 61.
  const end = { taskId: 12, taskDurationSeconds: 61.4, completionStatus: 'completed' } as const
  await analytics.trackTranslationTaskCompleted(end)
  await analytics.trackTranslationTaskCompleted(end)

  // Compares the whole list, so a repeated event, an additional property or another order fails
  // the test as well.
  expect(client.sent).toEqual([
    [
      'translation_task_started',
      {
        task_id: '12',
        translate_language: 'en_US,zh',
        platform: 'web',
        is_first_task: true,
        model_version: '1.1',
        requested_model_version: '1.1C',
        resolved_model_version: '1.1',
        model_selection_source: 'unknown',
      },
    ],
    [
      'user_activated',
      { activation_type: 'first_translation_task', platform: 'web', translate_language: 'en_US,zh' },
    ],
    [
      'translation_task_completed',
      {
        task_id: '12',
        platform: 'web',
        task_duration_seconds: 61,
        is_first_task: true,
        completion_status: 'completed',
        model_version: '1.1',
        translate_language: 'en_US,zh',
      },
    ],
  ])
  expect(analytics.hasUserEventMarker('user_activated', 7)).toBe(true)
})

test('a start that was not captured is tried again, an end is not', async () => {
  client.captures = false
  await analytics.trackTranslationTaskStarted(7, start)
  // This refused end counts as reported: the same call further down, with capturing on again,
  // sends nothing. The refused start leaves no such trace and goes out at the second try.
  await analytics.trackTranslationTaskCompleted({ taskId: 12, completionStatus: 'failed' })
  client.captures = true
  await analytics.trackTranslationTaskStarted(7, start)
  await analytics.trackTranslationTaskCompleted({ taskId: 12, completionStatus: 'failed' })
  expect(names()).toEqual(['translation_task_started', 'user_activated'])
})

test('in region cn only the experiment counts tasks', async () => {
  client.region = 'cn'
  await analytics.trackTranslationTaskStarted(7, start)
  await analytics.trackTranslationTaskCompleted({ taskId: 12, completionStatus: 'failed' })
  await analytics.trackAuthLogin('email')
  // Would send an event at once in the `global` region; here `isEnabled` stops it before a record
  // is made.
  analytics.startOnboardingFunnel('desktop', 'initial', 7)
  expect(client.sent).toEqual([])
  // The experiment hears of both task calls, and the status 'failed' reaches it as an event of its
  // own name.
  expect(client.experiment).toEqual(['translation_started', 'translation_failed'])
})

test('the start of a page is reported once a tab, when analytics has started', async () => {
  let start = (): void => undefined
  // The executor runs at once, so `start` already resolves the promise when the next line is
  // reached. It hides the task of the same name above.
  client.started = new Promise((resolve) => (start = resolve))
  // The first call marks the tab before it waits, so the second ends at that mark although nothing
  // was sent yet.
  const reports = [analytics.trackAuthBootstrap(true), analytics.trackAuthBootstrap(true)]
  await Promise.resolve()
  expect(client.sent).toEqual([])
  start()
  await Promise.all(reports)
  // The two facts differ here: the caller claims a token, while the mocked credentials hold none.
  expect(client.sent).toEqual([
    ['auth_bootstrap', expect.objectContaining({ has_token: true, auth_storage_present: false })],
  ])
})

test('a sign-up is reported once a user; attribution is tried until it took it', async () => {
  const first = analytics.trackUserSignedUp({ id: 7 }, ' Google ')
  // `toBe` asks for the very same promise: a second report for a user whose first is still running
  // joins it. ' Google ' and 'google' count as one method.
  expect(analytics.trackUserSignedUp({ id: 7 }, 'google')).toBe(first)
  await first
  await analytics.trackUserSignedUp({ id: 7 }, 'google')
  await analytics.trackUserSignedUp({ id: 7 }, 'google')
  expect(client.sent).toEqual([
    ['user_signed_up', { signup_method: 'google', platform: 'web', register_entry: 'homepage' }],
  ])
  // Three rounds ran in all. Attribution refused the first and took the second, so the third no
  // longer asked it, while the event itself left once.
  expect(client.attributed).toEqual(['google', 'google'])

  analytics.trackSignupSourceSelected(7, 'friend,press')
  // A second choice of the same user changes nothing, neither the person's properties nor the
  // events.
  analytics.trackSignupSourceSelected(7, 'friend')
  expect(client.person).toEqual([{ signup_source_selected: 'friend,press' }])
  expect(names()).toEqual(['user_signed_up', 'signup_source_selected'])
})

test('the steps of the onboarding leave in order, once, and only for their user', async () => {
  // With capturing off both steps stay pending in the stored record, and the reload proves that
  // they don't depend on memory.
  client.captures = false
  analytics.startOnboardingFunnel('desktop', 'initial')
  analytics.trackOnboardingTrialStarted('trial-1')
  await reload()
  client.captures = true
  analytics.attachOnboardingFunnelUser(7)
  // Finds nothing pending any more, and the call for user 8 ends because the record now belongs to
  // 7.
  analytics.flushOnboardingFunnel(7)
  analytics.flushOnboardingFunnel(8)

  expect(names()).toEqual(['onboarding_started', 'onboarding_trial_started'])
  const [, trial] = client.sent[1]!
  const flow = trial.onboarding_flow_id
  // The insert id is made of the flow id and the event name, so another try of the same step would
  // carry the same id.
  expect(trial).toMatchObject({ trial_id: 'trial-1', $insert_id: `${flow}:onboarding_trial_started` })
  expect(trial.observed_at).toEqual(expect.any(Number))
  expect(analytics.onboardingFunnelProperties(7)).toMatchObject({
    onboarding_flow_id: flow,
    onboarding_entry_kind: 'initial',
  })
  expect(analytics.onboardingFunnelProperties(8)).toEqual({})
})

test('without storage the onboarding lives on in memory', () => {
  // Takes the storage away altogether, so the record can be found again just in the module's own
  // map.
  vi.stubGlobal('localStorage', undefined)
  analytics.startOnboardingFunnel('mobile', 'replay', 7)
  analytics.attachOnboardingFunnelUser(7)
  expect(analytics.onboardingFunnelProperties(7)).toMatchObject({ onboarding_layout: 'mobile' })
  vi.unstubAllGlobals()
  expect(names()).toEqual(['onboarding_started'])
})

// None of the three values is a plain record, so `isCurrent` turns the stored run down. The new
// run gets its own flow id and sends its first event at once.
test.each([[true], ['text'], [[]]])('a stored funnel whose waiting events are %j begins anew', (pending) => {
  const record = { flowId: 'old', region: 'global', entryKind: 'initial', sent: [], pending }
  localStorage.setItem('onboarding_analytics_v1_global_initial', JSON.stringify(record))
  analytics.startOnboardingFunnel('desktop', 'initial')
  expect(client.sent).toHaveLength(1)
  expect(client.sent[0]![1].onboarding_flow_id).not.toBe('old')
})
