/*
 * Checks the model catalogue through its public functions, with the region, the clock and the HTTP
 * answers under the test's control. The catalogue module keeps its state from one test to the
 * next, so the setup moves the clock on, empties the storage and changes the region to get rid of
 * it. The first part tests the built-in lists, the second publishes catalogues and follows them
 * through filtering, caching and fetching.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { request } from '@/core/http'
import * as region from '@/core/region'
import type { RealtimeCatalog } from './catalog'
import * as catalogue from '.'
import { getPairTargetEntry } from './modelChoice'
import { getModelWsEndpoint } from './modelInfo'

// Vitest lifts this above the imports, so the catalogue gets the mocked region too. The rest of
// the region module stays real.
vi.mock('@/core/region', async (original) => ({
  ...(await original<typeof region>()),
  getCurrentRegion: vi.fn(),
}))

const inRegion = (name: region.Region) => vi.mocked(region.getCurrentRegion).mockReturnValue(name)
const get = vi.spyOn(request, 'get')

const model = (publicModelCode: string, more: object = {}) => ({
  publicModelCode,
  visible: true,
  available: true,
  ...more,
})

/**
 * Runs on through the whole file and is never set back, since the catalogue remembers across tests
 * when it last fetched.
 */
let now = Date.now()
/** What was fetched before is no longer fresh. */
const passMinute = (): unknown => vi.setSystemTime((now += 60_000))

/** Publishes a catalogue as the service would, and takes it up. */
async function publish(answer: unknown): Promise<RealtimeCatalog> {
  // Without this step the refresh could settle for the previous fetch, and the queued answer would
  // be left for a later request.
  passMinute()
  get.mockResolvedValueOnce(answer)
  return catalogue.refreshRealtimeCatalog()
}

/**
 * Builds the nested form from flat keys: en-zh and en-ja become one source en with the targets zh
 * and ja. A code that itself has a hyphen won't do here, as en-zh-TW would be cut to the target
 * zh.
 */
const pairs = (cells: Record<string, object>) => {
  const bySource: Record<string, { targets: Record<string, object> }> = {}
  for (const [pair, cell] of Object.entries(cells)) {
    const [source = '', target = ''] = pair.split('-')
    ;(bySource[source] ??= { targets: {} }).targets[target] = cell
  }
  return { enabled: true, bySource }
}

beforeEach(() => {
  passMinute()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Each test begins in a region without a cached catalogue.
  localStorage.clear()
  inRegion('cn')
  // Reading in another region and then back in global makes the catalogue let go of what it holds
  // in memory. Clearing the storage alone would leave the last test's catalogue in place.
  catalogue.getRealtimeCatalog()
  inRegion('global')
  catalogue.getRealtimeCatalog()
})

afterEach(() => {
  // Undoes the set date and also the fake timers of the last test.
  vi.useRealTimers()
  get.mockReset()
})

// Case and outer spaces don't count, old names map to codes, and an empty or absent name means
// 1.1. An unknown code such as 1.1B3 passes unchanged.
it.each([
  [' SONIOX ', '1.1'],
  ['', '1.1'],
  [undefined, '1.1'],
  ['Whisper-RT', '1.1F'],
  ['Doubao-2.0', 'doubao-2.0-realtime-asr'],
  ['1.1B3', '1.1B3'],
])('reads the model %j as %s', (value, code) => {
  expect(catalogue.normalizeModelCode(value)).toBe(code)
})

describe('built-in catalogue', () => {
  it.each([
    ['cn', 'zh', 'en', ['1.1B2', '1.1', '1.0']],
    ['cn', 'zh', 'ja', ['1.1', '1.1B2', '1.0']],
    ['cn', 'yue', 'en', ['1.0']],
    ['cn', 'en', 'de', ['1.1', '1.1B2']],
    ['cn', 'sw', 'en', ['1.1']],
    ['global', 'zh', 'en', ['1.1', '1.1B2']],
    ['global', 'yue', 'en', []],
  ] as const)('offers in %s from %s to %s: %j', (where, source, target, models) => {
    inRegion(where)
    expect(catalogue.getPairModelCandidates(source, target)).toEqual(models)
    // The default is the first candidate. From yue in global there is none, and 1.1 is still
    // returned.
    expect(catalogue.getDefaultModelForPair(source, target, where)).toBe(models[0] ?? '1.1')
  })

  it('serves several targets only where all of them can be spoken, ten at most', () => {
    const languages = catalogue.SPEECH_SHARE_LANGUAGE_CODES
    expect(catalogue.getModelCandidates('multi_target', 'auto', ['en', 'zh'])).toEqual(['1.1', '1.1B2'])
    expect(catalogue.getModelCandidates('multi_target', 'auto', ['en', 'sw'])).toEqual(['1.1'])
    // Eleven targets are one more than DEFAULT_MAX_TARGET_LANGS allows, so no model remains.
    expect(catalogue.getModelCandidates('multi_target', 'auto', languages.slice(0, 11))).toEqual([])
    // The same target sw that rules out 1.1B2 among several targets doesn't do so in one_way.
    expect(catalogue.getModelCandidates('one_way', 'auto', ['sw'])).toEqual(['1.1', '1.1B2'])
    expect(catalogue.isSpeechShareTargetLanguage('yue')).toBe(false)
    expect(catalogue.isSpeechShareSourceLanguage('AUTO')).toBe(true)
  })
})

describe('published catalogue', () => {
  it('offers only models that can be had, once each, and drops what is left without any', async () => {
    await publish({
      models: [model('1.1', { wsEndpoint: '' }), model('1.0'), model('1.1B', { available: false }), null, {}],
      modes: {
        pair: pairs({
          'en-zh': { candidates: ['soniox', '1.1B', '1.1', '1.0'], defaultModel: '1.1B' },
          'en-ja': { candidates: ['1.1B'] },
          'de-fr': { candidates: ['1.1B', 7], defaultModel: 'soniox' },
          'fr-en': { candidates: ['1.1', '1.0'], defaultModel: '1.1', automaticCandidates: ['1.1B'] },
          'it-en': { candidates: ['1.1', '1.0'], automaticCandidates: ['1.0'] },
        }),
        speechShare: { enabled: true, models: [{ publicModelCode: '1.1B' }] },
      },
    })
    // For en-zh, soniox is read as 1.1, 1.1B is unavailable and the second 1.1 is a duplicate,
    // which leaves 1.1 and 1.0. The unavailable default gives way to the first of them.
    expect(catalogue.getRealtimeCatalog().modes.pair?.bySource).toMatchObject({
      en: { targets: { zh: { candidates: ['1.1', '1.0'], defaultModel: '1.1' } } },
      fr: { targets: { en: { defaultModel: '' } } },
    })
    // ja and de are gone because their only cells lost all candidates. A usable defaultModel, as
    // de-fr has, doesn't save a cell.
    expect(catalogue.getCatalogLanguages()).toEqual(['en', 'zh', 'fr', 'it'])
    // An automatic list without any candidate says "none"; without a list the first candidate is taken.
    expect(catalogue.getAutomaticModel('pair', 'fr', ['en'])).toBe('')
    expect(catalogue.getAutomaticModel('pair', 'it', ['en'])).toBe('1.0')
    expect(catalogue.getAutomaticModel('pair', 'en', ['zh'])).toBe('1.1')
    expect(catalogue.getDefaultModelForPair('fr', 'en', 'global')).toBe('1.1')
    expect(catalogue.getSpeechShareModels()).toEqual([])
    // Neither model was published with a path, so the built-in ones answer, even for the
    // unavailable 1.1B.
    expect(getModelWsEndpoint('1.0')).toBe('/api/ws/speech')
    expect(getModelWsEndpoint('1.1B')).toBe('/api/ws/asr')
    // Plain objects inherit a constructor property, which must not pass for a published source
    // language.
    expect(getPairTargetEntry('constructor', 'prototype')).toBeUndefined()
  })

  it('narrows a presentation’s models to those that serve every target', async () => {
    const served = { sourceLangs: ['en'], targetLangs: ['zh', 'ja', 'zh-TW'], maxTargetLangs: 3 }
    await publish({
      models: ['1.1', '1.1B2', '1.0'].map((code) => model(code)),
      modes: {
        pair: pairs({}),
        speechShare: {
          ...pairs({
            'en-zh': { candidates: ['1.1B2', '1.0', '1.1'], automaticCandidates: ['1.1', '1.1B2'] },
            'en-ja': { candidates: ['1.1', '1.1B2'], automaticCandidates: ['1.1B2'] },
          }),
          models: ['1.1', '1.1B2'].map((publicModelCode) => ({ publicModelCode, ...served })),
        },
      },
    })
    // 1.0 drops out because en-ja lacks it. The rest keep the order of the first target, zh.
    expect(catalogue.getModelCandidates('speech_share', 'en', ['zh', 'ja'])).toEqual(['1.1B2', '1.1'])
    // The automatic lists are narrowed in the same way: only 1.1B2 is in both.
    expect(catalogue.getAutomaticModel('speech_share', 'en', ['zh', 'ja'])).toBe('1.1B2')
    // The published models neither list auto as a source nor set allowAutoSource.
    expect(catalogue.getModelCandidates('speech_share', 'auto', ['zh'])).toEqual([])
    expect(catalogue.getSpeechShareModel('1.1').targetLangs).toEqual(['zh', 'ja'])
  })

  it('is kept for the next start in its region, and a useless answer changes nothing', async () => {
    const published = await publish({
      models: [model('1.0')],
      modes: { pair: pairs({ 'en-zh': { candidates: ['1.0'] } }) },
    })
    // None of these has both a list of models and modes. The same object must come back, not a
    // copy.
    for (const answer of [null, { models: [] }, { models: 3, modes: { pair: {} } }]) {
      expect(await publish(answer)).toBe(published)
    }
    passMinute()
    get.mockRejectedValueOnce(new Error('offline'))
    expect(await catalogue.refreshRealtimeCatalog()).toBe(published)

    inRegion('cn')
    expect(catalogue.getRealtimeCatalog().source).toBe('legacy_fallback')
    inRegion('global')
    // Coming back to the region reads the stored copy, hence equality with a JSON round trip and
    // not identity.
    expect(catalogue.getRealtimeCatalog()).toEqual(JSON.parse(JSON.stringify(published)))
    // Cut-off JSON in the storage must lead to the built-in catalogue, not to an exception.
    localStorage.setItem('rovuze_realtime_catalog_v1:cn', '{"models":')
    inRegion('cn')
    expect(catalogue.getRealtimeCatalog().source).toBe('legacy_fallback')
  })

  it('drops an answer for a region that was left meanwhile', async () => {
    // The region changes while the request is under way, before its answer is handed over.
    get.mockImplementationOnce(async () => {
      inRegion('cn')
      return { models: [model('1.0')], modes: { pair: pairs({}) } }
    })
    await catalogue.refreshRealtimeCatalog()
    expect(catalogue.getRealtimeCatalog().source).toBe('legacy_fallback')
    // The late answer is stored for neither region.
    expect(localStorage.length).toBe(0)
  })

  it('is fetched once for all who want it within seconds', async () => {
    get.mockResolvedValue({ models: [], modes: { pair: pairs({}) } })
    await Promise.all([catalogue.refreshRealtimeCatalog(), catalogue.refreshRealtimeCatalog()])
    await catalogue.refreshRealtimeCatalog()
    expect(get).toHaveBeenCalledOnce()
    passMinute()
    await catalogue.refreshRealtimeCatalog()
    expect(get).toHaveBeenCalledTimes(2)
  })

  it('is fetched once also when that takes minutes', async () => {
    let arrive = (_answer: unknown): void => {}
    get.mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)))
    const wanted = [catalogue.refreshRealtimeCatalog()]
    // The first request is now a minute old but still open, so the next caller has to join it.
    passMinute()
    wanted.push(catalogue.refreshRealtimeCatalog())
    arrive({ models: [], modes: { pair: pairs({}) } })
    await Promise.all([...wanted, catalogue.refreshRealtimeCatalog()])
    // Freshness counts from the arrival. Counted from the start of the request, this call would
    // fetch again.
    await catalogue.refreshRealtimeCatalog()
    expect(get).toHaveBeenCalledOnce()
  })

  it('is asked for until the service answers, so that languages get their names', async () => {
    vi.useFakeTimers({ now })
    get.mockRejectedValue(new Error('timeout'))
    // The clock must advance while the refresh is pending, since its waits run on fake timers.
    // Until an answer comes, a language is shown by its code.
    await Promise.all([catalogue.refreshRealtimeCatalog(), vi.advanceTimersByTimeAsync(8000)])
    expect(catalogue.getLanguageDisplayName('zh')).toBe('zh')
    const languages = [{ code: 'zh', name: 'Chinese' }]
    get.mockResolvedValue({ models: [], modes: { pair: pairs({}) }, languages })
    // Nobody calls refresh again here: the catalogue's own timer makes the request that succeeds.
    await vi.advanceTimersByTimeAsync(60_000)
    expect(catalogue.getLanguageDisplayName('zh')).toBe('Chinese')
    // Three requests in all, and no timer left once the service has answered.
    expect([get.mock.calls.length, vi.getTimerCount()]).toEqual([3, 0])
  })
})
