/*
 * Checks the launch from the question posted to the service up to the fields that change in the
 * store. The HTTP client's get and post are replaced, while the resolver, the asking and the owner
 * endpoints run as they are, so a case queues answers and then looks at the calls, the result and
 * the state. The owner endpoints live in their module and outlast a case, which is why they are
 * cleared after every one. The tables at the end test the reading and the matching of owner
 * addresses on their own.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { request } from '@/core/http'
import { refreshRealtimeCatalog } from '../catalogue/snapshot'
import { TransError } from '../notices/transError'
import { createRealtimeLaunchResolver } from './launchResolver'
import {
  clearSpeechShareOwnerEndpoints,
  getSpeechShareOwnerApiBase,
  getSpeechShareOwnerWsBase,
  isAllowlistedOwnerEndpoint,
  setSpeechShareOwnerEndpoints,
} from './ownerEndpoints'
import type { LaunchMeta, SelectionState } from '../selection/selectionState'

// The notices bring their toasts along.
vi.mock('@/kit/toast', () => ({ toast: {} }))

/**
 * Written without a closing slash, which is the form the endpoints are expected to come out in.
 */
const OWNER = 'https://api-cn.rovuze.example'

/**
 * Builds a new state and resolver for a case. The changes are keyed by field name and hold plain
 * values, not refs.
 */
function setUp(changes: Partial<Record<keyof SelectionState, unknown>> = {}) {
  // The values that failures are measured against: an active model of 1.1 and a socket address of
  // "old" show whether a launch touched the store.
  const state: SelectionState = {
    channelInfoList: ref([
      { langPair: 'en-zh', hide: false },
      { langPair: 'zh-en', hide: false },
    ]),
    channelMode: ref('dual'),
    localTranslationMode: ref('pair'),
    selectedModel: ref('1.1'),
    translationMode: ref('native'),
    speechShareModeEnabled: ref(false),
    speechShareModelCode: ref('1.1'),
    speechShareSourceLang: ref('auto'),
    speechShareMainTargetLang: ref('en'),
    speechShareTargetLangs: ref(['en', 'zh', 'ja']),
    activeModelCode: ref('1.1'),
    lastResolvedLaunchMeta: ref<LaunchMeta | null>(null),
    resolvedWsEndpoint: ref(''),
    resolvedWsUrl: ref('old'),
  }
  // Writes into the existing refs, so the resolver options below, which share them, see the change
  // as well.
  for (const [name, value] of Object.entries(changes))
    state[name as keyof SelectionState].value = value as never
  const resolver = createRealtimeLaunchResolver({
    state,
    normalizedSpeechShareSourceLang: state.speechShareSourceLang,
    normalizedSpeechShareAudienceTargetLangs: state.speechShareTargetLangs,
    transLangList: ['en-zh', 'zh-en'],
    getModelSelectionSource: () => 'default',
    reconcileSelectionWithCatalog: () => {},
    getClientInstanceId: () => 'ci_1',
    // With the line up a question is sent once, which keeps the counted calls exact.
    isLineLost: () => false,
    // This number has to turn up again as the account snapshot of the posted calls.
    accountId: () => 5,
    refreshSpeechShareTtsCatalog: async () => null,
  })
  return { state, ...resolver }
}

/**
 * One spy serves the whole file, so its queued answers have to be reset before each case.
 */
const post = vi.spyOn(request, 'post')

beforeEach(() => {
  // Catalogue requests get an empty answer here and never reach a network.
  vi.spyOn(request, 'get').mockResolvedValue(null)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Drops recorded calls and unused one-time answers, which would otherwise leak into the next
  // case's counts.
  post.mockReset()
})

afterEach(clearSpeechShareOwnerEndpoints)

describe('launch resolution', () => {
  it('asks for the mode’s model and keeps what the service decided', async () => {
    post.mockResolvedValue({ resolvedPublicModelCode: '1.0', launchToken: 'L1', fallbackFrom: '1.1' })
    const { state, resolveRealtimeLaunchConfig } = setUp()
    const stages: string[] = []
    const launch = await resolveRealtimeLaunchConfig(1001, (stage) => stages.push(stage))
    // Derived from the set-up: the first panel's "en-zh" gives the source "en" and the targets
    // ["zh"], and the task number 1001 is sent as the text "1001".
    expect(post).toHaveBeenCalledExactlyOnceWith(
      '/realtime/resolve',
      {
        modeCode: 'pair',
        transLangList: ['en-zh', 'zh-en'],
        sourceLang: 'en',
        targetLangs: ['zh'],
        preferredPublicModelCode: '1.1',
        modelSelectionSource: 'default',
        translationMode: 'native',
        taskId: '1001',
      },
      expect.objectContaining({ showError: false, accountContextSnapshot: 5 }),
    )
    expect(stages).toEqual(['catalog_refresh', 'launch_resolve'])
    // The answer held no socket path, so this one comes from the catalogue's knowledge of the
    // resolved model.
    expect(launch).toMatchObject({
      wsEndpoint: '/api/ws/asr',
      launchToken: 'L1',
      resolvedPublicModelCode: '1.0',
    })
    // The service's 1.0 becomes the active model, while the record of the launch still says that
    // 1.1 was asked for.
    expect(state.activeModelCode.value).toBe('1.0')
    expect(state.lastResolvedLaunchMeta.value).toMatchObject({ requestedPublicModelCode: '1.1' })
  })

  it.each([
    ['another host', { wsUrl: 'wss://evil.example/api/ws/asr' }],
    ['a host that only ends like the service', { wsUrl: 'wss://api.evilrovuze.example/api/ws/asr' }],
    ['a host that only begins like it', { wsUrl: 'wss://api-cn.rovuze.example.evil.example/api/ws/asr' }],
  ])('refuses to take the token to %s', async (_, answer) => {
    post.mockResolvedValue({ launchToken: 'L1', ...answer })
    const { state, resolveRealtimeLaunchConfig } = setUp()
    // Turns the rejection into a value, so that its class and its message can both be looked at.
    const failure = await resolveRealtimeLaunchConfig(null).catch((error: unknown) => error)
    expect(failure).toBeInstanceOf(TransError)
    expect((failure as TransError).message).toMatch(/temporarily unavailable/)
    // A refused address counts as a failed launch: the active model goes from 1.1 to null and the
    // address from "old" to empty, so nothing of the previous launch remains.
    expect([state.activeModelCode.value, state.resolvedWsUrl.value]).toEqual([null, ''])
  })

  it('keeps a socket path from becoming part of the host', async () => {
    post.mockResolvedValue({ wsEndpoint: '.evil.example/ws' })
    const { resolveRealtimeLaunchConfig } = setUp()
    expect(await resolveRealtimeLaunchConfig(null)).toMatchObject({ wsEndpoint: '/.evil.example/ws' })
  })

  // The last column is how many catalogue requests follow the failure: one after status 400, none
  // after 503.
  it.each([
    ['refused', 400, 1],
    ['was too busy', 503, 0],
  ])('fetches the catalogue anew only when the service %s', async (_what, status, times) => {
    // Loads the catalogue beforehand, so that the refresh at the start of the launch adds no
    // request to the count.
    await refreshRealtimeCatalog()
    // Forgets the request made by the line above.
    const get = vi.spyOn(request, 'get').mockClear()
    post.mockRejectedValue(Object.assign(new Error('no'), { response: { status } }))
    await expect(setUp().resolveRealtimeLaunchConfig(null)).rejects.toThrow('no')
    expect(get.mock.calls.filter(([url]) => url === '/realtime/catalog')).toHaveLength(times)
  })

  // Goes through both ways out, a success and a failure, with an owner that says no each time.
  // Both must leave 1.1 and "old" in place, yet the caller still gets the result or the error.
  it('leaves the store alone when nobody waits for the launch any more', async () => {
    const { state, resolveRealtimeLaunchConfig } = setUp()
    post.mockResolvedValue({ resolvedPublicModelCode: '1.0' })
    await resolveRealtimeLaunchConfig(null, undefined, () => false)
    post.mockRejectedValue(new Error('late'))
    await expect(resolveRealtimeLaunchConfig(null, undefined, () => false)).rejects.toThrow('late')
    expect([state.activeModelCode.value, state.resolvedWsUrl.value]).toEqual(['1.1', 'old'])
  })
})

describe('launch of a presentation', () => {
  const presentation = { speechShareModeEnabled: true }
  // The closing slash is deliberate: the second question has to go to the address without it.
  const elsewhere = { requiresOwnerResolve: true, ownerApiBaseUrl: `${OWNER}/` }

  it('asks the owner’s service again and goes on there', async () => {
    post.mockResolvedValueOnce(elsewhere)
    post.mockResolvedValueOnce({ launchToken: 'L2', wsUrl: 'wss://api-cn.rovuze.example/api/ws/asr/' })
    const { state, resolveRealtimeLaunchConfig } = setUp(presentation)
    await resolveRealtimeLaunchConfig(null)
    // The second question differs in its base address; the workspace and the silenced error
    // display stay as in the first.
    expect(post).toHaveBeenLastCalledWith(
      '/realtime/resolve',
      expect.objectContaining({ clientInstanceId: 'ci_1' }),
      expect.objectContaining({ baseURL: OWNER, showError: false, accountContextSnapshot: 5 }),
    )
    // The socket base is what is left once the endpoint's path and the slash after it are taken
    // off the full address.
    expect([getSpeechShareOwnerApiBase(), getSpeechShareOwnerWsBase()]).toEqual([
      OWNER,
      'wss://api-cn.rovuze.example',
    ])
    expect(state.resolvedWsUrl.value).toBe('wss://api-cn.rovuze.example/api/ws/asr/')
  })

  // Columns are the message, the number of questions sent and the queued answers. A refused owner
  // address stops after one question, an owner's answer without a socket after two. The last row
  // needs no second question and fails when the launch is applied.
  it.each([
    [
      'Invalid speech-share owner endpoint',
      1,
      [{ ...elsewhere, ownerApiBaseUrl: 'https://api.evilrovuze.example' }],
    ],
    ['Speech-share owner resolve did not return a launch endpoint', 2, [elsewhere, { launchToken: 'L2' }]],
    ['Speech-share owner resolve did not return complete owner endpoints', 1, [{ ownerApiBaseUrl: OWNER }]],
  ])('fails with "%s"', async (message, calls, answers) => {
    // Filled in advance, so that the empty base at the end proves the failure cleared it.
    setSpeechShareOwnerEndpoints({ apiBaseUrl: OWNER })
    for (const answer of answers) post.mockResolvedValueOnce(answer)
    await expect(setUp(presentation).resolveRealtimeLaunchConfig(null)).rejects.toThrow(message)
    expect(post).toHaveBeenCalledTimes(calls)
    expect(getSpeechShareOwnerApiBase()).toBe('')
  })
})

// Known paths are taken off whatever their case and with blanks around the address; an unknown
// path such as "/other" stays. An address that isn't accepted gives an empty base.
it.each([
  ['wss://api-cn.rovuze.example/api/ws/asr/', '/api/ws/asr', 'wss://api-cn.rovuze.example'],
  [' ws://localhost/api/ ', undefined, 'ws://localhost'],
  ['ws://localhost/API', '', 'ws://localhost'],
  ['ws://localhost/other', '/api/ws/asr', 'ws://localhost/other'],
  ['wss://evil.example/?token=&x=', '/api/ws/asr', ''],
])('takes the base out of the owner’s socket address %s', (wsBaseUrl, wsEndpoint, base) => {
  setSpeechShareOwnerEndpoints({ wsBaseUrl, wsEndpoint })
  expect(getSpeechShareOwnerWsBase()).toBe(base)
})

// Both addresses have to fit together: upper case makes no difference and localhost may use two
// ports, but "api-cn" with "api" fails, and so does an "app" host even when both sides agree.
it.each([
  [OWNER, 'wss://API-CN.rovuze.example/x', true],
  ['http://localhost:8080', 'ws://localhost:9000', true],
  [OWNER, 'wss://api.rovuze.example', false],
  ['https://app.rovuze.example', 'wss://app.rovuze.example', false],
  ['https://api.evil.example', 'wss://api.evil.example', false],
  ['', '', false],
])('decides whether %s and %s belong to the service', (http, ws, allowed) => {
  expect(isAllowlistedOwnerEndpoint(http, ws)).toBe(allowed)
})
