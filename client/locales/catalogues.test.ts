/*
 * Holds the translations against the English catalogue, which is fetched once for all tests.
 * English is first checked for its own form, then each other language is compared with it key by
 * key: placeholders, plural forms, spaces, markup and completeness. Faults are gathered in lists
 * and compared with an empty one, so that a failure names all the keys concerned at once.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { type Texts, fetchTexts } from './catalogues'
import { type Locale, SUPPORTED_LOCALES } from './choice'

/**
 * Joins both parts into one map. For a key in both, the later part would win.
 */
const fetchAll = async (locale: Locale): Promise<Texts> =>
  new Map([...(await fetchTexts(locale, 'first')), ...(await fetchTexts(locale, 'later'))])

const english = await fetchAll('en-US')
const translated = SUPPORTED_LOCALES.filter((locale) => locale !== 'en-US')
const CHINESE = ['zh-CN', 'zh-TW']

/** These languages tell by how much the limit is passed, and leave the limit itself out. */
const LEFT_OUT: Record<string, { names: string[]; locales: string[] }> = {
  'structuredKeywords.limitExceededBy': { names: ['max'], locales: [...CHINESE, 'ja-JP', 'it-IT'] },
}
/** Screens ask whether these exist. */
const KEPT_OPEN: Record<string, readonly string[]> = {
  'language.languagesCompact.az': translated,
  'language.languagesCompact.zhHant': translated,
}
/** The keywords file has the same columns everywhere. */
const SAME_EVERYWHERE = ['structuredKeywords.csvHotWordHeader', 'structuredKeywords.csvTargetWordHeader']

/**
 * Names without repeats and in sorted order, so a translation may place them differently or use
 * one twice.
 */
const placeholders = (text: string): string[] =>
  [...new Set(Array.from(text.matchAll(/\{(\w+)\}/g), (match) => match[1] ?? ''))].sort()
/**
 * Both patterns also match nothing at all, so a text without outer spaces gives two empty strings.
 */
const edges = (text: string): string[] => [/^\s*/, /\s*$/].map((edge) => edge.exec(text)?.[0] ?? '')
const forms = (text: string): string[] => text.split(' | ')

describe('the English catalogue', () => {
  it('holds plain texts: whole placeholders, at most two forms, one agreed piece of markup', () => {
    const faulty = [...english].filter(([key, text]) => {
      // Takes away whole placeholders and a single separator. What is left of a broken brace or a
      // third form is then caught by the search for `{}|@<`.
      const plain = text.replace(/\{[a-z]\w*\}/gi, '').replace(' | ', '')
      const markup = key === 'auth.regionSelectionTip' ? plain.replace('<br/>', '') : plain
      // A text with one form is compared with itself and passes. With two, both have to name the
      // same placeholders.
      const [one = '', many = one] = forms(text)
      return !text.trim() || /[{}|@<]/.test(markup) || `${placeholders(one)}` !== `${placeholders(many)}`
    })
    expect(faulty).toEqual([])
  })
})

describe.each(translated)('the catalogue %s', (locale: Locale) => {
  let texts: Texts
  beforeAll(async () => {
    texts = await fetchAll(locale)
  })

  it('fits the English one, key by key', () => {
    const faults: string[] = []
    for (const [key, text] of texts) {
      const source = english.get(key)
      if (source === undefined) {
        faults.push(`${key}: unknown`)
        continue
      }
      const gap = LEFT_OUT[key]
      // An exempt name is taken out of what is expected, so these languages must leave `max` out,
      // not merely may.
      const expected = placeholders(source).filter(
        (name) => !(gap?.locales.includes(locale) && gap.names.includes(name)),
      )
      // An upper limit only: a language may have fewer forms than English, and Chinese has to have
      // a single one.
      const allowedForms = CHINESE.includes(locale) ? 1 : forms(source).length
      if (!text.trim()) faults.push(`${key}: empty`)
      if (`${placeholders(text)}` !== `${expected}`) faults.push(`${key}: placeholders`)
      if (forms(text).length > allowedForms) faults.push(`${key}: plural forms`)
      if (`${edges(text)}` !== `${edges(source)}`) faults.push(`${key}: spaces at the edges`)
      if (text.includes('<br/>') !== source.includes('<br/>')) faults.push(`${key}: markup`)
      if (KEPT_OPEN[key]?.includes(locale)) faults.push(`${key}: must stay open`)
      if (SAME_EVERYWHERE.includes(key) && text !== source) faults.push(`${key}: must be the English text`)
    }
    expect(faults).toEqual([])
  })

  it('says everything itself', () => {
    // Keys that are kept open don't count as missing, as the test above demands that they be
    // absent.
    const missing = [...english.keys()].filter((key) => !texts.has(key) && !KEPT_OPEN[key]?.includes(locale))
    expect(missing).toEqual([])
  })

  it('has one sentence for a line that is coming back', () => {
    const keys = [
      'transRecord.reconnectingBanner',
      'callLink.networkReconnecting',
      'speechShare.viewerDisconnected',
    ]
    expect(new Set(keys.map((key) => texts.get(key))).size).toBe(1)
  })

  // Two lowercase words after spaces make a sentence: "Back to the list" has three, "Weekly
  // Report" none. Short labels may therefore equal the English ones.
  it('holds no English sentence', () => {
    // Names begin with capitals.
    const isSentence = (text: string): boolean => (text.match(/ [a-z]{2,}/g)?.length ?? 0) > 1
    const inEnglish = [...texts].filter(([key, text]) => isSentence(text) && text === english.get(key))
    expect(inEnglish).toEqual([])
  })

  it('brings for the first screen what the English one brings for it', async () => {
    const [first, late] = await Promise.all([fetchTexts('en-US', 'first'), fetchTexts(locale, 'later')])
    // A key that English has in its first part may not wait in the later part of a translation, or
    // the first screen would lack it.
    expect([...late.keys()].filter((key) => first.has(key))).toEqual([])
  })

  it('has the sentence that the trial reads out in its own language', () => {
    const key = 'onboarding.translation.voiceGuide'
    // Without this line a missing text would pass, since undefined differs from the English
    // sentence too.
    expect(texts.get(key)).toEqual(expect.any(String))
    expect(texts.get(key)).not.toBe(english.get(key))
  })
})
