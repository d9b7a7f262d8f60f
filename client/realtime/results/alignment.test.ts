// @vitest-environment node
import { describe, expect, it } from 'vitest'
import { alignTextToSentences, tokenizeForAlignment } from './alignment'
import { mergePunctuationOnlyFinal } from './finalText'
import { isSentencePlaying } from './playback'

/**
 * Cuts the tokens back out of the original text, so a wrong offset or length shows up even where
 * the normalised text is right.
 */
const tokensOf = (text: string): string[] =>
  tokenizeForAlignment([{ key: 'a', text }]).tokens.map(({ offset, length }) =>
    text.slice(offset, offset + length),
  )

describe('alignment of spoken text', () => {
  // A sign, digit separators and an exponent stay inside a number, and an apostrophe, ++ or #
  // inside a word. Characters of unspaced scripts and symbols such as € stand alone, while
  // punctuation gives no token at all.
  it.each([
    ['Hello, it’s C++ and C#!', ['Hello', 'it’s', 'C++', 'and', 'C#']],
    ['Costs −1,250.5 or 3e-5, .5 too', ['Costs', '−1,250.5', 'or', '3e-5', '.5', 'too']],
    ['你好 world 100€', ['你', '好', 'world', '100', '€']],
    ['サンノゼ ไทย', ['サ', 'ン', 'ノ', 'ゼ', 'ไ', 'ท', 'ย']],
    ['…，。 ', []],
  ])('cuts %j into tokens', (text, tokens) => {
    expect(tokensOf(text)).toEqual(tokens)
  })

  it('finds the spoken part over sentence borders, whatever the punctuation', () => {
    const sentences = [
      { key: 'a', text: 'Well. Hello,' },
      { key: 'b', text: 'world! Yes?' },
      { key: 'c', text: 'Hello world' },
    ]
    // Sentence c is not among the keys; with it, "helloworld" would occur twice and nothing would
    // be returned. The match covers ten normalised characters, so "hello" takes the audio from 0
    // to 0.5 and "world" the rest. Start and end count in each sentence's own text, where "Hello"
    // begins at 6.
    expect(alignTextToSentences(sentences, 'hello WORLD', ['a', 'b'])).toEqual(
      new Map([
        ['a', { start: 6, end: 11, audioStart: 0, audioEnd: 0.5 }],
        ['b', { start: 0, end: 5, audioStart: 0.5, audioEnd: 1 }],
      ]),
    )
  })

  // "a bc" and "ab c" both normalise to "abc", but their token borders lie at 1 and 2, so the
  // match is refused. "good" ends at 4, which is no border in "goodness".
  it.each([
    ['found twice', 'yes yes', 'yes'],
    ['found inside a word', 'goodness', 'good'],
    ['cut differently', 'a bc', 'ab c'],
    ['not found', 'yes', 'no'],
    ['without anything to say', 'yes', '…'],
  ])('gives nothing for a text %s', (_, shown, spoken) => {
    expect(alignTextToSentences([{ key: 'a', text: shown }], spoken, ['a']).size).toBe(0)
  })
})

// Punctuation is appended only at a sentence end, to a text that has letters or digits and doesn't
// already end with it. A blank result is not punctuation, so it replaces the text.
it.each([
  ['Hello', '。', true, 'Hello。'],
  ['Hello。', '。', true, 'Hello。'],
  ['Hello', '。', false, '。'],
  ['...', '。', true, '。'],
  ['Hello', ' ', true, ' '],
  ['Hello', 'Hello there.', true, 'Hello there.'],
  [undefined, '。', true, '。'],
])(
  'puts a final result of punctuation behind the text before: %j, %j',
  (previous, next, sentenceEnd, text) => {
    expect(mergePunctuationOnlyFinal(previous, next, sentenceEnd)).toBe(text)
  },
)

it('highlights a sentence in the panel whose language is being spoken', () => {
  const question = {
    sentenceKey: 'a',
    displayTransType: 'en-zh',
    playingSentenceKeys: ['a'],
    playingTransType: 'auto-ja',
  }
  expect(isSentencePlaying({ ...question, mode: 'pair' })).toBe(false)
  // The pair matches despite capitals and a trailing space.
  expect(isSentencePlaying({ ...question, mode: 'pair', playingTransType: 'EN-ZH ' })).toBe(true)
  // The pairs still differ here, en-zh against auto-ja; the displayed target is what matches.
  expect(isSentencePlaying({ ...question, mode: 'one_way', displayTargetLang: 'ja' })).toBe(true)
  expect(isSentencePlaying({ ...question, mode: 'one_way' })).toBe(false)
  const multi = { ...question, mode: 'multi_target', displayTargetLang: 'ja' } as const
  // With several targets the active language decides, although the panel and the playing pair stay
  // the same.
  expect(isSentencePlaying({ ...multi, activeTargetLang: 'ja' })).toBe(true)
  expect(isSentencePlaying({ ...multi, activeTargetLang: 'zh' })).toBe(false)
})
