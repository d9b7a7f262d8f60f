/*
 * Checks the speech module through its index, save for one direct voice lookup: fetching and
 * caching the product catalogue, choosing voices, language codes, cloning and provider
 * availability. HTTP calls are answered by spies on the shared `request` object, region and locale
 * come from mocks, and fake timers hold the clock still. The catalogue store lives in module
 * variables that outlast a test, so before each one a switch of place makes it start again from
 * emptied storage. Tests that need voices first load the `published` fixture through a real
 * refresh. Provider availability has no such reset.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { BusinessError, request } from '@/core/http'
import * as region from '@/core/region'
import * as locales from '@/locales'
import * as speech from '.'
import { findProductVoice } from './voices'

// Vitest lifts this above the imports, so the store already meets the mock when it restores its
// state on loading. The mock returns undefined until `enter` gives it a value; the rest of the
// module stays real.
vi.mock('@/core/region', async (original) => ({
  ...(await original<typeof region>()),
  getCurrentRegion: vi.fn(),
}))
vi.mock('@/locales', async (original) => ({
  ...(await original<typeof locales>()),
  getCurrentLocale: vi.fn(),
}))

/**
 * One spy serves all tests. The reset before each test clears its calls and queued answers, so
 * call counts start at zero.
 */
const get = vi.spyOn(request, 'get')

/**
 * Key and id differ on purpose of the lookup tests: they show by which of the two a voice was
 * found.
 */
const voice = (key: string, provider = 'qwen_audio') => ({
  key,
  voiceId: `id-${key}`,
  displayName: key,
  provider,
})

/**
 * Holds the awkward cases too: `gone` is listed but has no voice, `odd` is no voice record, zhHant
 * names no default, de has no preset voices and fr is switched off though it lists both a voice
 * and a clone provider. `more` replaces whole top-level fields and does not merge into them.
 */
const published = (more: object = {}) => ({
  scope: 'product',
  schemaVersion: 2,
  catalogVersion: '7',
  region: 'GLOBAL',
  locale: 'en-US',
  languages: {
    en: {
      enabled: true,
      presetSupported: true,
      voiceKeys: ['ann', 'gone', 'Bob'],
      defaultVoiceKey: 'Bob',
      cloneProviders: ['fish', 'qwen3'],
    },
    zhHant: { enabled: true, presetSupported: true, voiceKeys: ['ann'] },
    de: { enabled: true, presetSupported: false, voiceKeys: ['ann'] },
    fr: { enabled: false, presetSupported: true, voiceKeys: ['ann'], cloneProviders: ['fish'] },
  },
  voices: { ann: voice('ann'), Bob: voice('Bob', 'fish'), odd: 3 },
  ...more,
})

/**
 * The fixture says GLOBAL, but writing and reading both normalise the region, so they meet under
 * this key.
 */
const CACHE_KEY = 'rovuze_tts_catalog_v3:product:global:en-US'

function enter(name: region.Region, locale: locales.Locale): void {
  vi.mocked(region.getCurrentRegion).mockReturnValue(name)
  vi.mocked(locales.getCurrentLocale).mockReturnValue(locale)
  // Called for its side effect: the status is computed from the stored state alone and would not
  // notice the new place until something makes the store compare itself with it.
  speech.isTtsLanguageEnabled('en')
}

beforeEach(() => {
  // The cache tests reckon their ages from this same moment.
  vi.useFakeTimers({ now: 1_000_000_000_000 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // Must come before the switch of place, which would otherwise bring back a catalogue that an
  // earlier test stored.
  localStorage.clear()
  // Coming back makes the store read its cache anew.
  enter('cn', 'ja-JP')
  enter('global', 'en-US')
  get.mockReset()
})

afterEach(() => {
  vi.useRealTimers()
})

describe('product voice catalogue', () => {
  it('is fetched at most every 15 seconds once it is there, by one request at a time', async () => {
    get.mockResolvedValue(published())
    // The second call is forced, yet it joins the request under way: `force` skips the check of
    // freshness, not the pending promise.
    const both = await Promise.all([speech.refreshProductTtsCatalog(), speech.refreshProductTtsCatalog(true)])
    expect(both[0]).toBe(both[1])
    expect(get).toHaveBeenCalledExactlyOnceWith(
      '/tts/catalog',
      expect.objectContaining({ params: { scope: 'product', locale: 'en-US' }, showError: false }),
    )
    // The wait counts from the arrival of the answer. After 14,999 ms the copy is still fresh; at
    // exactly 15,000 it no longer is.
    vi.advanceTimersByTime(14_999)
    await speech.refreshProductTtsCatalog()
    expect(get).toHaveBeenCalledTimes(1)
    vi.advanceTimersByTime(1)
    await speech.refreshProductTtsCatalog()
    expect(get).toHaveBeenCalledTimes(2)
  })

  // `ANN` is the key of the voice whose id is `id-ann`, so it is no change despite the different
  // text. A change that names neither voice nor cloning leaves the speaker as it was.
  it.each([
    [{}, false],
    [{ voice: 'id-ann' }, false],
    [{ voice: 'ANN' }, false],
    [{ voice: 'Bob' }, true],
    [{ voice: 'id-Bob' }, true],
    [{ voice: 'unknown' }, true],
    [{ voiceCloneEnabled: true }, true],
  ])('tells whether %j is another voice than the one that speaks', async (next, isOther) => {
    get.mockResolvedValue(published())
    await speech.refreshProductTtsCatalog()
    const speaking = { voice: 'id-ann', voiceCloneEnabled: false }
    expect(speech.isSpeechVoiceChange(speaking, next)).toBe(isOther)
  })

  // A failure also notes its time, but the 15 seconds protect only a ready catalogue, so the
  // second call goes out at once. Its answer has too old a schema, is refused by the parser and
  // ends the same way as a lost connection.
  it('asks again at every call while there is none', async () => {
    get
      .mockRejectedValueOnce(new Error('offline'))
      .mockResolvedValueOnce({ ...published(), schemaVersion: 1 })
    for (const _ of [1, 2]) {
      expect(await speech.refreshProductTtsCatalog()).toBeNull()
      expect(speech.productTtsCatalogStatus.value).toBe('unavailable')
    }
    expect(get).toHaveBeenCalledTimes(2)
  })

  it('forgets its copy when the service is still building its own, and lets every language be tried', async () => {
    get.mockResolvedValueOnce(published())
    await speech.refreshProductTtsCatalog()
    expect(localStorage.getItem(CACHE_KEY)).not.toBeNull()
    // The fixture does not list ja, so a ready catalogue rules it out.
    expect(speech.isTtsAvailableForLanguage('ja')).toBe(false)

    get.mockRejectedValueOnce(new BusinessError('', { businessCode: 2020 }))
    // Needs `force`: no time has passed since the first load, and a plain call would be answered
    // from memory.
    await speech.refreshProductTtsCatalog(true)
    expect(speech.productTtsCatalogStatus.value).toBe('notReady')
    expect(localStorage.getItem(CACHE_KEY)).toBeNull()
    expect(speech.isTtsAvailableForLanguage('ja')).toBe(true)
    // Without a catalogue there is nothing to check the wanted voice against, so it passes through
    // unchanged and does not count as a fallback.
    expect(speech.resolveVoiceId('ja', 'Any')).toEqual({ voiceId: 'Any', usedRuntimeFallback: false })
  })

  it('drops an answer for an interface language that was left meanwhile', async () => {
    // Sets the mock directly instead of calling `enter`, so the store learns of the new locale
    // only when the answer arrives and is compared with the place it was asked for.
    get.mockImplementationOnce(async () => {
      vi.mocked(locales.getCurrentLocale).mockReturnValue('de-DE')
      return published()
    })
    expect(await speech.refreshProductTtsCatalog()).toBeNull()
    expect(speech.isTtsLanguageEnabled('en')).toBe(false)
  })

  // The limit is inclusive: an age of exactly 86,400,000 ms still counts, one millisecond more
  // does not. A record without `savedAt` already fails the schema of the cache.
  it.each([
    ['a day old', { savedAt: 1_000_000_000_000 - 86_400_000, catalog: published() }, 'ready'],
    ['older', { savedAt: 1_000_000_000_000 - 86_400_001, catalog: published() }, 'unavailable'],
    [
      'of an old format',
      { savedAt: 1_000_000_000_000, catalog: published({ schemaVersion: 1 }) },
      'unavailable',
    ],
    [
      'in another language',
      { savedAt: 1_000_000_000_000, catalog: published({ locale: 'de-DE' }) },
      'unavailable',
    ],
    ['without its time', { catalog: published() }, 'unavailable'],
  ])('starts with a cached copy %s', (_, record, status) => {
    localStorage.setItem(CACHE_KEY, JSON.stringify(record))
    // The store reads its cache only on entering a place, so it has to leave and return after the
    // record was written.
    enter('cn', 'ja-JP')
    enter('global', 'en-US')
    expect(speech.productTtsCatalogStatus.value).toBe(status)
  })
})

describe('voices', () => {
  // Runs after the outer `beforeEach`, so the voices are loaded into a store that was just
  // emptied.
  beforeEach(async () => {
    get.mockResolvedValueOnce(published())
    await speech.refreshProductTtsCatalog()
  })

  it('finds a voice by key or id, else the default, else the first', () => {
    // `gone` is left out, since no voice stands behind its key.
    expect(speech.getTtsVoices('en').map((option) => option.id)).toEqual(['id-ann', 'id-Bob'])
    expect(findProductVoice('en', ' ANN ')?.key).toBe('ann')
    expect(findProductVoice('en', 'unknown')?.key).toBe('Bob')
    expect(findProductVoice('zh-TW')?.key).toBe('ann')
    expect(findProductVoice('de')).toBeUndefined()
    expect(speech.resolveVoiceId('en', 'ID-bob')).toEqual({ voiceId: 'id-Bob', usedRuntimeFallback: false })
    // For the same unknown name `findProductVoice` gives the default, Bob, while this gives
    // `id-ann` and flags the fallback. The two cannot stand in for each other.
    expect(speech.resolveVoiceId('en', 'unknown')).toEqual({ voiceId: 'id-ann', usedRuntimeFallback: true })
    expect(speech.getVoiceProvider('bob')).toBe('fish')
    expect(speech.getTtsVoices('zh-TW')[0]).toMatchObject({
      language: 'Chinese(Mandarin)',
      targetLanguage: 'zhHant',
    })
    // Were there an empty list of addresses, nobody would look for a sample by its path.
    expect(speech.getTtsVoices('en')[0]?.previewUrls).toBeUndefined()
  })

  // qwen3 is refused although the fixture lists it for en, so the catalogue's list alone does not
  // decide. For fr the listed provider does not help, because the language is switched off.
  it.each([
    ['en', 'fish', true],
    ['en', undefined, true],
    ['en', 'qwen3', false],
    ['en', 'qwen_audio', false],
    ['fr', 'fish', false],
    ['de', undefined, false],
  ])('knows whether a voice in %s can be cloned by %s', (language, provider, supported) => {
    expect(speech.supportsVoiceCloneProvider(language, provider)).toBe(supported)
  })
})

// `zh-Hans` has no alias and is merely put in lower case; having no English name either, it lands
// in the mandarin group, which takes whatever is not Cantonese or dialect. `Chinese(Dialect)` is a
// name, not a code, and is recognised as it stands.
it.each([
  ['zh_TW', 'zhHant', 'mandarin'],
  ['ZH-HK', 'yue', 'cantonese'],
  ['cmn', 'zh', 'mandarin'],
  ['zh-Hans', 'zh-hans', 'mandarin'],
  ['Chinese(Dialect)', 'chinese(dialect)', 'dialect'],
])('speaks %s as %s', (value, code, group) => {
  expect(speech.normalizeTtsLanguageCode(value)).toBe(code)
  expect(speech.getChineseVoiceGroup(value)).toBe(group)
})

describe('cloned voice', () => {
  // A provider that is not used in the region gives way to the one used there, qwen_audio in cn
  // and fish in global, and the clone made with the former is given up with it.
  it.each<[region.Region, object, string, boolean]>([
    ['cn', { provider: 'fish', hasClone: true }, 'qwen_audio', false],
    ['global', { provider: 'fish', hasClone: true }, 'fish', true],
    ['global', { provider: 'qwen3', hasClone: true }, 'fish', false],
    ['global', { provider: 'qwen_audio', hasClone: true }, 'qwen_audio', true],
    ['cn', { clonedVoiceId: ' QWEN-abc', hasClone: true }, 'qwen_audio', false],
  ])('stays in %s only with a provider in use there: %j', (name, config, provider, hasClone) => {
    enter(name, 'en-US')
    expect(speech.normalizeVoiceCloneConfig(config)).toEqual({ provider, hasClone, clonedVoiceId: '' })
  })

  it('tells what went wrong in the user’s words', () => {
    // Two codes have texts of their own, any other shows the service's message and not `raw`, and
    // an error without any message gets the general sentence.
    const failure = (businessCode: number) =>
      new BusinessError('raw', { businessCode, responseMessage: 'Said' })
    expect(speech.voiceCloneErrorMessage(failure(2012))).toMatch(/^No valid voice detected/)
    expect(speech.voiceCloneErrorMessage(failure(2013))).toMatch(/^Voice cloning failed\. /)
    expect(speech.voiceCloneErrorMessage(failure(9))).toBe('Said')
    expect(speech.voiceCloneErrorMessage(new Error(''))).toBe('Voice cloning failed to start.')
  })

  it('sends the recording as a file and names the provider only when there is one', async () => {
    const post = vi.spyOn(request, 'post').mockResolvedValue(null)
    await speech.voiceCloneApi.create(new Blob(['x']))
    const form = post.mock.calls[0]![1] as FormData
    expect((form.get('audio') as File).name).toBe('sample.wav')
    // The field must be absent: FormData would turn undefined into the text "undefined".
    expect(form.has('provider')).toBe(false)
    await speech.voiceCloneApi.reset('fish')
    expect(post).toHaveBeenLastCalledWith(
      '/voice-clone/reset',
      { provider: 'fish' },
      expect.objectContaining({ showError: true }),
    )
  })
})

it('asks for the providers’ state every 15 seconds, also after a failure', async () => {
  get
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ providers: { fish: { available: true } } })
  await expect(speech.fetchTtsProviderAvailability(true)).rejects.toThrow('offline')
  // The failed attempt counts as well, so this unforced call sends nothing and returns the map
  // from before, which is still empty.
  expect(await speech.fetchTtsProviderAvailability()).toEqual({})
  vi.advanceTimersByTime(15_000)
  // The first call starts the request and the forced one joins it, which makes two requests in all
  // with the failed one.
  const both = [speech.fetchTtsProviderAvailability(), speech.fetchTtsProviderAvailability(true)]
  const state = { fish: { available: true } }
  expect(await Promise.all(both)).toEqual([state, state])
  expect(get).toHaveBeenCalledTimes(2)
})
