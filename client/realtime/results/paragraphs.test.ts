// @vitest-environment node
import { describe, expect, it } from 'vitest'
import type { SentenceRecord } from './records'
import {
  DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  normalizeParagraphSegmentationPolicy,
} from './paragraphPolicy'
import { buildTranscriptParagraphs, type ParagraphOptions } from './paragraphs'

/**
 * Describes a record briefly for the tests below, which compare the sentence keys that land in
 * each paragraph. The text, lang and final fields go into the record's source, and lang also sets
 * the pair. Other fields are spread last and replace the defaults one by one, so moving startTime
 * leaves endTime where the index put it.
 */
interface Spoken extends Partial<Omit<SentenceRecord, 'source'>> {
  text?: string
  lang?: string
  final?: boolean
}

/** Sentences one second long, one after the other, unless they say otherwise. */
const transcript = (...sentences: Spoken[]): SentenceRecord[] =>
  sentences.map(({ text = 'Hello there.', lang = 'en', final = true, ...record }, index) => ({
    key: `s${index}`,
    segmentIndex: 0,
    transType: `${lang}-zh`,
    startTime: index * 1000,
    endTime: index * 1000 + 1000,
    target: null,
    source: { text, lang, sentenceEnd: final, startTime: 0, endTime: 0 },
    ...record,
  }))

/** The keys of each paragraph's sentences. */
const group = (sentenceList: SentenceRecord[], options: Partial<ParagraphOptions> = {}): string[] =>
  buildTranscriptParagraphs({ sentenceList, ...options }).map(({ sentences }) =>
    sentences.map((sentence) => sentence.key).join(' '),
  )

describe('paragraphs', () => {
  it('joins what one speaker says in one go, and names paragraphs by their first sentence', () => {
    const paragraphIdMap = new Map<string, string>()
    // The third sentence starts 7000 ms after the second ends, well over the 3000 ms limit. The
    // first has no speaker, so the paragraph's speaker comes from the second.
    const sentenceList = transcript({ text: 'One.' }, { text: 'Two.', speaker: '1' }, { startTime: 9000 })
    expect(buildTranscriptParagraphs({ sentenceList, paragraphIdMap })).toMatchObject([
      { id: 'p-s0', startTime: 0, endTime: 2000, speaker: '1', totalSourceLength: 8 },
      { id: 'p-s2' },
    ])
    // The caller's map is filled with an entry for every sentence, not just the first of a
    // paragraph.
    expect([...paragraphIdMap]).toEqual([
      ['s0', 'p-s0'],
      ['s1', 'p-s0'],
      ['s2', 'p-s2'],
    ])
  })

  // Some rows expect no split, so read the last column and not just the title. A changed lang
  // changes the pair too: the row with "auto" compares en-zh with auto-zh and still expects one
  // paragraph in multi_target mode. In the pause rows the first sentence ends at 1000, so a start
  // at 4000 is a gap of exactly 3000 ms, which still joins, and 4001 is the first that splits.
  it.each<[string, SentenceRecord[], Partial<ParagraphOptions>, string[]]>([
    [
      'speakers, when they are told apart',
      transcript({ speaker: '1' }, { speaker: '2' }),
      { diarizationEnabled: true },
      ['s0', 's1'],
    ],
    ['speakers, when they are not', transcript({ speaker: '1' }, { speaker: '2' }), {}, ['s0 s1']],
    ['a corrected language, two-way', transcript({}, { forceSegmentByLang: true }), {}, ['s0', 's1']],
    [
      'a corrected language that is the same again',
      transcript({}, { forceSegmentByLang: true }),
      { segmentationMode: 'one_way' },
      ['s0 s1'],
    ],
    ['another pair', transcript({}, { transType: 'en-ja' }), {}, ['s0', 's1']],
    ['another language', transcript({}, { lang: 'de' }), { segmentationMode: 'multi_target' }, ['s0', 's1']],
    [
      'a language that is not known',
      transcript({}, { lang: 'auto' }),
      { segmentationMode: 'multi_target' },
      ['s0 s1'],
    ],
    [
      'two letters in another language',
      transcript({}, { lang: 'de', text: 'Ja', final: false }),
      { segmentationMode: 'multi_target' },
      ['s0 s1'],
    ],
    [
      'three letters in another language',
      transcript({}, { lang: 'de', text: 'Ja, g', final: false }),
      { segmentationMode: 'multi_target' },
      ['s0', 's1'],
    ],
    ['a marked switch of language', transcript({}, { isAfterLangSwitch: true }), {}, ['s0', 's1']],
    [
      'a marked switch where both languages are shown',
      transcript({}, { isAfterLangSwitch: true }),
      { scope: 'single-panel-mixed' },
      ['s0 s1'],
    ],
    ['a pause of three seconds', transcript({}, { startTime: 4000 }), {}, ['s0 s1']],
    ['a longer pause', transcript({}, { startTime: 4001 }), {}, ['s0', 's1']],
  ])('splits at %s', (_, sentences, options, expected) => {
    expect(group(sentences, options)).toEqual(expected)
  })

  // The limits are those of the default policy: 100 and 300 at a sentence end, 150 and 450 without
  // one. Closing quotes and brackets after the end mark don't hide it, and a comma is no sentence
  // end.
  it.each([
    ['zh', '。', 100],
    ['zh-TW', '！”', 100],
    ['ja', '', 150],
    ['en', '...")', 300],
    ['en', ',', 450],
  ])('closes a paragraph in %s that ends with %j at %i characters', (lang, ending, limit) => {
    // The ending counts towards the length: at 300 characters, the five of the English ending
    // follow 295 letters.
    const ofLength = (length: number) => 'x'.repeat(length - ending.length) + ending
    // The second sentence is there to show whether the first one closed its paragraph: one
    // character below the limit it still joins.
    expect(group(transcript({ lang, text: ofLength(limit - 1) }, { lang }))).toEqual(['s0 s1'])
    expect(group(transcript({ lang, text: ofLength(limit) }, { lang }))).toEqual(['s0', 's1'])
  })

  it('sorts by time, shows one pair a panel, and leaves out an unfinished sentence before the last', () => {
    // By start time the order is s1, s2, s3, s0, s4. The unfinished s2 is left out, while s4 is
    // unfinished too but stays because it is the last.
    const sentences = transcript(
      { startTime: 5000, endTime: 5900 },
      { startTime: 500 },
      { final: false },
      { lang: 'de' },
      { startTime: 6000, final: false },
    )
    // Without s3, which belongs to de-zh, the gap from s1 to s0 runs from 2000 to 5000, exactly
    // the 3000 ms that still joins.
    expect(group(sentences, { langPair: 'en-zh' })).toEqual(['s1 s0 s4'])
    // A single channel takes in s3 despite the given pair, and its other pair splits the paragraph
    // on both sides.
    expect(group(sentences, { langPair: 'en-zh', isSingleChannel: true })).toEqual(['s1', 's3', 's0 s4'])
  })
})

describe('paragraph policy', () => {
  // Zero and 20 are the lowest values allowed for the gap and for a length, so the valid case also
  // checks both lower bounds.
  const policy = { ...DEFAULT_PARAGRAPH_SEGMENTATION_POLICY, timeGapMs: 0, eastAsianStrongEndLength: 20 }

  it('takes a valid policy field by field', () => {
    // The result is built from the known fields, so the extra one is dropped and does not cause a
    // rejection.
    expect(normalizeParagraphSegmentationPolicy({ ...policy, more: 1 })).toEqual(policy)
  })

  // Each object breaks one rule: the version, the upper bound of the gap, a number given as a
  // string, or a sentence-end length above the relaxed one. In the last row both lengths are in
  // range, and only their order is wrong.
  it.each([
    null,
    'policy',
    { ...policy, schemaVersion: 2 },
    { ...policy, timeGapMs: 30_001 },
    { ...policy, defaultRelaxedLength: '450' },
    { ...policy, eastAsianStrongEndLength: 200, eastAsianRelaxedLength: 150 },
  ])('falls back to all defaults for %j', (value) => {
    // Compares identity, not content: the shared default object itself comes back.
    expect(normalizeParagraphSegmentationPolicy(value)).toBe(DEFAULT_PARAGRAPH_SEGMENTATION_POLICY)
  })
})
