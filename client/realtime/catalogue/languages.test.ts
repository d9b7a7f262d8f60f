/*
 * Checks how language codes and pairs are read, how options are sorted, and which flag a code gets
 * before and after the pictures load. The loaded pictures are state of the flags module that all
 * tests here share and none resets. The placeholder test therefore has to run before any other
 * test that loads them. The last test needs a DOM.
 */
import { describe, expect, it } from 'vitest'
import { computed } from 'vue'
import {
  getBuiltInLanguageFlag,
  getLanguageFlagUrl,
  GLOBE_FLAG_IMAGE,
  LANGUAGE_FLAG_IMAGES,
  loadLanguageFlags,
  onFlagImageError,
} from './flags'
import {
  isTraditionalChineseAlias,
  langMatches,
  normalizeLangCode,
  parseLangPair,
  reverseLangPair,
} from './languageCodes'
import { REALTIME_V11_LANGUAGES } from './languageLists'
import { buildLanguageOptions, sortLanguageOptions } from './languages'

describe('language codes', () => {
  it.each([
    [' ZH_Hant ', 'zhHant', true],
    ['zh_TW', 'zhHant', true],
    ['zhHant', 'zhHant', true],
    // Hong Kong's tag shows Traditional script, but goes to the service as it is.
    ['zh-HK', 'zh-hk', true],
    ['zh_hant_tw', 'zh-hant-tw', false],
    ['EN', 'en', false],
    [undefined, '', false],
    [{}, '', false],
  ])('reads %j as %j', (value, code, isTraditional) => {
    expect(normalizeLangCode(value)).toBe(code)
    expect(isTraditionalChineseAlias(value)).toBe(isTraditional)
  })

  // The first hyphen splits the pair, so `zh-TW` stays whole as a target. `en- ` is trimmed first
  // and then ends in its hyphen.
  it.each([
    ['auto-JA', ['auto', 'ja']],
    ['en-zh-TW', ['en', 'zhHant']],
    ['-en', null],
    ['en-', null],
    ['en', null],
    ['en- ', null],
  ])('reads the pair %j', (pair, languages) => {
    expect(parseLangPair(pair)).toEqual(languages)
  })

  it('turns pairs round and matches regional kinds of one language', () => {
    expect(reverseLangPair('en-zh')).toBe('zh-en')
    expect(langMatches('EN-us ', 'en')).toBe(true)
    // Only a hyphen sets off a region, and `zhHant` has none.
    expect(langMatches('zhHant', 'zh')).toBe(false)
    expect(langMatches('', '')).toBe(false)
  })
})

// `af` and `sw` are not in the priority list, share the last rank and fall back to alphabetical
// order.
it('puts the frequent languages first', () => {
  const options = sortLanguageOptions(['fr', 'af', 'zh', 'sw', 'en'])
  expect(options.map((option) => option.value)).toEqual(['en', 'zh', 'fr', 'af', 'sw'])
})

describe('flags', () => {
  it('shows the placeholder until the pictures have arrived, and for unknown languages', async () => {
    const address = computed(() => getLanguageFlagUrl('ja'))
    const [option] = buildLanguageOptions(['ja'])
    // Reading the flag starts the load, but nothing can arrive before the `await`.
    expect([address.value, option?.img]).toEqual([GLOBE_FLAG_IMAGE, GLOBE_FLAG_IMAGE])
    await loadLanguageFlags()
    // The option was built before the load; its getter looks the picture up again.
    expect(option?.img).toBe(address.value)
    expect(address.value).toMatch(/^data:image\/png;base64,/)
    expect(getLanguageFlagUrl('xx')).toBe(GLOBE_FLAG_IMAGE)
    expect(getBuiltInLanguageFlag('xx')).toBeUndefined()
  })

  it('has one for each language; all kinds of Chinese share theirs', async () => {
    await loadLanguageFlags()
    const pictures = REALTIME_V11_LANGUAGES.map((code) => LANGUAGE_FLAG_IMAGES[code])
    // Sixty codes and sixty different pictures: two languages with the same one would lower the
    // count. The table has one key more, `yue`.
    expect(new Set(pictures).size).toBe(60)
    expect(Object.keys(LANGUAGE_FLAG_IMAGES)).toHaveLength(61)
    for (const code of ['yue', 'zh-TW', 'zhHant'])
      expect(getBuiltInLanguageFlag(code)).toBe(LANGUAGE_FLAG_IMAGES.zh)
  })

  it('replaces a picture that can’t be loaded, once', () => {
    const image = document.createElement('img')
    image.addEventListener('error', onFlagImageError)
    image.src = 'https://cdn.example/flag.png'
    // Dispatched by hand, so the handler has run when the next line reads `src`.
    image.dispatchEvent(new Event('error'))
    expect(image.src).toBe(GLOBE_FLAG_IMAGE)
  })
})
