/*
 * Checks what the entries hold for hand-made sentences: texts, timestamps, interim ranges and
 * speaker fields. The cases run through a fresh incremental builder, which passes its paragraphs
 * on to the function that the first test also calls directly. Options left out fall back to their
 * defaults, so a case names just what it is about.
 */
import { expect, test } from 'vitest'
import type { SentenceRecord } from '@/realtime/results'
import { createSentence } from '../testing/sentences'
import { buildPipEntries, createPipEntriesBuilder, type PipEntriesOptions } from './pipEntries'

const entriesOf = (sentenceList: SentenceRecord[], options: Partial<PipEntriesOptions> = {}) =>
  createPipEntriesBuilder()({ sentenceList, paragraphIdMap: new Map(), ...options }).entries

test('shows the last ten paragraphs that have any text', () => {
  const list = Array.from({ length: 25 }, (_, id) =>
    createSentence(id, { startTime: id * 10_000, source: id === 20 ? ' ' : ` said\r\n\n${id}  times ` }),
  )
  // The window of ten is ids 15 to 24, and the blank 20 is dropped after that, so nine entries
  // remain and 14 doesn't move up.
  const entries = entriesOf(list)
  expect(entries.map(({ sourceText }) => sourceText)).toEqual(
    [15, 16, 17, 18, 19, 21, 22, 23, 24].map((id) => `said${id} times`),
  )
  // Id 15 starts at 150,000 ms, hence 02:30. A start of 0 counts as no time and gives an empty
  // text.
  expect(entries[0]!.timestampText).toBe('02:30')
  expect(buildPipEntries({ sentenceList: list.slice(0, 1), paragraphIdMap: new Map() }).entries).toEqual([
    expect.objectContaining({ timestampText: '' }),
  ])
})

test('has one line for each language of the audience, without the one that was spoken', () => {
  const list = [
    createSentence(1, {
      source: 'Hello.',
      target: '你好。',
      targets: { ja: 'こんにちは。', 'de-AT': 'Servus.' },
    }),
  ]
  // `en` gets no line as the spoken language and `fr` none for want of a translation, while `de`
  // finds the text stored under `de-AT`.
  const [entry] = entriesOf(list, {
    targetLangs: ['en', 'ja', ' ', 'en-US', 'de', 'zh', 'fr'],
    maxTextLength: 40,
  })
  expect(entry!.targetText).toBe('こんにちは。\nServus.\n你好。')
})

test('sentences of a paragraph stand apart where their script has spaces', () => {
  const list = [
    createSentence(1, { source: 'Good morning.', target: '早上好。' }),
    createSentence(2, { source: 'We can hear you.', target: '我们听得很清楚。' }),
  ]
  expect(entriesOf(list)).toMatchObject([
    { sourceText: 'Good morning. We can hear you.', targetText: '早上好。我们听得很清楚。' },
  ])
})

test('tells which words of each line may still change', () => {
  // Cuts the ranges out of the finished text, so a wrong offset shows up as wrong words. The gap
  // before a sentence belongs to its range, hence the trim.
  const interim = (sentences: SentenceRecord[], targetLangs?: string[]) =>
    entriesOf(sentences, { targetLangs }).map((entry) => [
      entry.sourceInterim!.map(([start, end]) => entry.sourceText.slice(start, end).trim()),
      entry.targetInterim!.map(([start, end]) => entry.targetText.slice(start, end).trim()),
    ])
  const list = [
    createSentence(1, { source: 'Good  morning. ', target: '早上好。', targets: { ja: 'お早う。' } }),
    createSentence(2, { source: ' We  can', target: '我们', targets: { ja: '聞こ' }, isFinal: false }),
  ]
  expect(interim(list)).toEqual([[['We can'], ['我们']]])
  expect(interim(list, ['ja', 'fr', 'zh'])).toEqual([[['We can'], ['聞こ', '我们']]])

  // A translation may come later than those after it.
  const late = createSentence(1, { source: 'One.', target: '一', isFinal: false })
  // Ends the source alone: each side has its own `sentenceEnd`, so the translation stays interim.
  late.source!.sentenceEnd = true
  expect(interim([late, createSentence(2, { target: '二。' })])).toEqual([[[], ['一']]])
})

test('names the speaker only where speakers are told apart and can be shown', () => {
  const speakers = [{ id: '1', name: 'Omar', color: '#5dade2' }]
  const options = { speakers, diarizationEnabled: true, resolveSpeakerId: () => ' 1 ' }
  const list = [createSentence(1)]
  expect(entriesOf(list, { ...options, speakerLabelsEnabled: true })[0]).toMatchObject({
    speakerId: '1',
    speakerName: 'Omar',
    speakerColor: '#5dade2',
  })
  expect(entriesOf(list, options)[0]).toMatchObject({ speakerId: '', speakerName: '', speakerColor: '' })
})
