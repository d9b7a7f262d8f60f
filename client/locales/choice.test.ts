/*
 * Pins down how a browser tag or a stored value becomes an interface language, with plain
 * arguments in place of localStorage and navigator.
 */
import { describe, expect, it } from 'vitest'
import { chooseInitialLocale, normalizeUiLocale } from './choice'

describe('the language that a window starts with', () => {
  // The order of prefixes matters here: zh-Hans-HK becomes zh-hans-hk, matches none of the four
  // traditional prefixes and falls through to plain zh, hence zh-CN.
  it.each([
    ['zh-Hant-HK', 'zh-TW'],
    ['zh-HK', 'zh-TW'],
    ['zh-MO', 'zh-TW'],
    ['zh-SG', 'zh-CN'],
    ['zh-Hans-HK', 'zh-CN'],
    ['zh_TW', 'zh-CN'],
    ['pt-BR', 'pt-PT'],
    ['EN-gb', 'en-US'],
    ['es-419', 'es-ES'],
    ['kok', 'ko-KR'],
    ['nl-NL', null],
    ['', null],
    [undefined, null],
  ])('reads the browser language %s as %s', (tag, locale) => {
    expect(normalizeUiLocale(tag)).toBe(locale)
  })

  // Stored values are compared exactly, so en-us fails against en-US and de-AT decides through its
  // de prefix.
  it.each([
    ['a stored choice wins', 'ja-JP', ['de-DE'], 'ja-JP'],
    ['a stored value that is no exact code is ignored', 'en-us', ['de-AT'], 'de-DE'],
    ['the first known browser language counts', null, ['nl-NL', 'de-AT', 'fr'], 'de-DE'],
    ['English remains', null, ['nl-NL'], 'en-US'],
  ])('%s', (_, stored, preferred, locale) => {
    expect(chooseInitialLocale(stored, preferred)).toBe(locale)
  })
})
