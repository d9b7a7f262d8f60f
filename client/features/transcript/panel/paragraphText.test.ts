/*
 * Checks how sentences turn into lines of text under different selections. Each test builds a
 * paragraph from sentences, runs it through buildTextLines and compares tag, direction and joined
 * text, so a line that should be missing fails the test as much as a wrong one. The last sentence
 * type tried has a blank translation and goes through hasShownText instead.
 */
import { expect, test } from 'vitest'
import type { SentenceRecord, TranscriptParagraph } from '@/realtime/results'
import { createSentence } from '../testing/sentences'
import { buildTextLines, hasShownText, type TextSelection } from './paragraphText'

const MIXED: TextSelection = { mode: 'mixed', audienceLangs: null, mainLang: '' }
const paragraph = (...sentences: SentenceRecord[]): TranscriptParagraph => ({
  id: 'p',
  startTime: 0,
  endTime: 0,
  sentences,
  totalSourceLength: 0,
})
/**
 * Joins the pieces with the line's own gap, so a wrong gap shows up in the text. The script is
 * fixed to simplified, which is why Chinese lines are tagged zh-CN.
 */
const linesOf = (one: TranscriptParagraph, selection: TextSelection) =>
  buildTextLines(one, selection, 'simplified').map(({ tag, direction, gap, pieces }) => [
    tag,
    direction,
    pieces.map(({ text }) => text).join(gap),
  ])

test('a paragraph is one line of what was said and one of its translation, each in its own language', () => {
  const one = paragraph(
    createSentence(1, { pair: 'en-ar', source: 'Good.', target: 'جيد.' }),
    createSentence(2, { pair: 'en-ar', source: 'Let us', isFinal: false }),
  )
  expect(linesOf(one, MIXED)).toEqual([
    ['en', 'ltr', 'Good. Let us'],
    ['ar', 'rtl', 'جيد.'],
  ])
  expect(linesOf(one, { ...MIXED, mode: 'translation-only' })).toEqual([['ar', 'rtl', 'جيد.']])
  expect(linesOf(one, { ...MIXED, mode: 'original-only' })).toHaveLength(1)
})

test('a multilingual paragraph has a line for each language, but none for the one that was spoken', () => {
  const selection: TextSelection = {
    mode: 'translation-only',
    audienceLangs: ['en', 'zh', 'ja'],
    mainLang: 'en',
  }
  // The second sentence was spoken in English, so its English entry "never" must be passed over
  // and the English line holds just "Good.".
  const one = paragraph(
    createSentence(1, { pair: 'zh-en', source: '好。', target: 'Good.', targets: { ja: '良い。' } }),
    createSentence(2, { pair: 'en-zh', source: 'Yes.', targets: { en: 'never', zh: '是。' } }),
  )
  expect(linesOf(one, selection)).toEqual([
    ['en', 'ltr', 'Good.'],
    ['zh-CN', 'ltr', '是。'],
    ['ja', 'ltr', '良い。'],
  ])
  expect(hasShownText(paragraph(createSentence(3, { pair: 'zh-en', target: ' ' })), selection)).toBe(false)
})

test('what is read in the language that was spoken stands there once', () => {
  const one = paragraph(createSentence(1, { pair: 'en-en', source: 'Good.', target: 'Good.' }))
  // In mixed mode the target line is dropped as a repeat; the other modes build one kind of line.
  for (const mode of ['mixed', 'translation-only', 'original-only'] as const) {
    expect(linesOf(one, { ...MIXED, mode })).toEqual([['en', 'ltr', 'Good.']])
  }
  // Without source text nothing is repeated, so the translation must stay.
  const unheard = paragraph(createSentence(2, { pair: 'en-en', source: '', target: 'Good.' }))
  expect(linesOf(unheard, MIXED)).toEqual([['en', 'ltr', 'Good.']])
})
