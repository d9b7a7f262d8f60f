/*
 * Checks that paragraphs kept up to date step by step equal those grouped from scratch, and that
 * little is grouped again on the way. Each test starts with a new list of 500 sentences and
 * changes it in place. Such changes have to be reported with `markSentenceChanged`, because the
 * builder looks only at the list's length and its revisions. `generation` then tells whether
 * everything was grouped afresh, and `visited` how many sentences were grouped. The last test
 * compares both ways of grouping over 600 pseudo-random steps.
 */
import { beforeEach, expect, test } from 'vitest'
import {
  buildTranscriptParagraphs,
  markSentenceChanged,
  type SentenceRecord,
  type TranscriptParagraph,
} from '@/realtime/results'
import { createSentence } from '../testing/sentences'
import { createIncrementalParagraphBuilder, type ParagraphBuildOptions } from './paragraphBuilder'

/** More silence than a paragraph bears. */
const APART_MS = 10_000

let list: SentenceRecord[]
let options: ParagraphBuildOptions
beforeEach(() => {
  // Sentences start ten seconds apart, so each makes a paragraph of its own and positions in the
  // list equal positions of paragraphs.
  list = Array.from({ length: 500 }, (_, id) => createSentence(id, { startTime: id * APART_MS }))
  options = { sentenceList: list, paragraphIdMap: new Map() }
})

/**
 * By default the new sentence starts after all the others. `words` can override that, as the test
 * with speech from before the end does.
 */
const say = (id: number, words = {}): void => {
  list.push(createSentence(id, { startTime: id * APART_MS, ...words }))
  markSentenceChanged(list, list.at(-1)!.key)
}

test('new speech regroups the last paragraphs, text alone regroups nothing', () => {
  const build = createIncrementalParagraphBuilder()
  const first = build(options)
  // With no new revision and the same length, the very same result object comes back.
  expect(build(options)).toBe(first)
  expect(first).toMatchObject({ generation: 1, version: 1, visited: 500 })

  say(500)
  const appended = build(options)
  // Of 500 paragraphs the last two are grouped again, so `changedFrom` is 498, and sentences 498,
  // 499 and 500 make three visited.
  expect(appended).toMatchObject({ generation: 1, version: 2, changedFrom: 498, visited: 3 })
  expect(appended.paragraphs).toBe(first.paragraphs)
  expect(appended.paragraphs).toHaveLength(501)

  // A copy, because the builder goes on changing the same array.
  const before = [...appended.paragraphs]
  // False says that only text changed. Nothing is grouped, so `changedFrom` is the number of
  // paragraphs, 501, and paragraph 10 alone becomes a new object.
  markSentenceChanged(list, list[10]!.key, false)
  const reworded = build(options)
  expect(reworded).toMatchObject({ changedFrom: 501, visited: 0, changedParagraphs: [10] })
  expect(reworded.paragraphs.flatMap((one, at) => (one === before[at] ? [] : at))).toEqual([10])

  // Marked as a change that may move a border. Paragraphs 9 to 11 are tried again and come out the
  // same, so it is treated as text; the trial doesn't count as visited.
  list[10]!.source = { ...list[10]!.source!, text: 'Heard better.' }
  markSentenceChanged(list, list[10]!.key)
  expect(build(options)).toMatchObject({ generation: 1, visited: 0, changedParagraphs: [10] })

  // Now no silence is left before sentence 10, the trial comes out differently, and everything is
  // grouped afresh.
  list[10]!.startTime = list[9]!.endTime
  markSentenceChanged(list, list[10]!.key)
  expect(build(options)).toMatchObject({ generation: 2, changedFrom: 0, changedParagraphs: undefined })
})

test('a sentence that ends only after the next one has begun costs no more than any other', () => {
  const build = createIncrementalParagraphBuilder()
  say(500, { isFinal: false })
  build(options)
  say(501, { isFinal: false })
  // Sentence 500 is still open behind a later one and so has no paragraph: 499 stands right before
  // 501. When it ends it falls within the last two paragraphs, and the generation stays 1.
  expect(build(options).paragraphs.at(-2)!.id).toBe('p-sentence:499:0')
  list[500]!.source!.sentenceEnd = true
  markSentenceChanged(list, list[500]!.key)
  const ended = build(options)
  expect(ended.paragraphs.slice(-2).map(({ id }) => id)).toEqual(['p-sentence:500:0', 'p-sentence:501:0'])
  expect(ended.generation).toBe(1)
})

test.each<[string, () => void]>([
  ['another list', () => (options = { ...options, sentenceList: [...list] })],
  ['another map of ids', () => (options = { ...options, paragraphIdMap: new Map() })],
  ['other rules', () => (options = { ...options, diarizationEnabled: true })],
  ['a shorter list', () => list.pop()],
  ['speech from before the end', () => say(500, { startTime: 0 })],
  [
    'more changes than the list remembers',
    () => {
      // More marks than are remembered leave a gap between the last revision seen and the oldest
      // one kept, so the builder can't tell what it missed.
      for (let change = 0; change < 4200; change += 1) markSentenceChanged(list, list[10]!.key, false)
    },
  ],
])('%s groups everything afresh', (_what, change) => {
  const build = createIncrementalParagraphBuilder()
  build(options)
  change()
  expect(build(options).generation).toBe(2)
})

test('whatever a task brings, the paragraphs are those of a grouping from scratch', () => {
  // A fixed seed gives the same steps in every run, so a failure can be repeated. The products
  // stay far below 2^53 and are exact.
  let seed = 7
  const random = (below: number): number => (seed = (seed * 48_271) % 2_147_483_647) % below
  list.length = 0
  const build = createIncrementalParagraphBuilder()
  const ofPair = { ...options, langPair: 'en-zh' }
  let missed: SentenceRecord['missed']
  for (let step = 0, time = 0; step < 600; step++) {
    const newest = list.at(-1)
    if (!newest || random(4) === 0) {
      if (newest) newest.source!.sentenceEnd = true
      time += random(3) === 0 ? APART_MS : 1500
      const pair = random(5) === 0 ? 'zh-en' : 'en-zh'
      // The same object goes on to all later sentences until another replaces it, as paragraphs
      // are compared by the identity of `missed`.
      if (random(9) === 0) missed = { disconnectedMs: step }
      list.push({ ...createSentence(list.length, { startTime: time, pair, isFinal: false }), missed })
      if (newest) markSentenceChanged(list, newest.key)
    } else if (random(3) === 0) {
      const reworded = list[random(list.length)]!
      reworded.target = { ...reworded.source!, text: `translation ${step}` }
      markSentenceChanged(list, reworded.key, false)
      // Skips the comparison, so text changes pile up and the next build has to take several at
      // once.
      continue
    } else if (random(5) === 0) {
      const corrected = list[random(list.length)]!
      const text = 'Heard better. '.repeat(random(20))
      // An earlier sentence is opened again one time in five; the newest always ends here. The
      // text can be empty, when it is repeated zero times.
      corrected.source = { ...corrected.source!, text, sentenceEnd: random(5) > 0 || corrected === newest }
      // Moves the start by -10,000 to 19,999 ms, which can put a sentence before its neighbours in
      // time.
      if (random(6) === 0) corrected.startTime += random(3 * APART_MS) - APART_MS
      markSentenceChanged(list, corrected.key)
    } else newest.source = { ...newest.source!, text: `${newest.source!.text} and more.` }
    markSentenceChanged(list, list.at(-1)!.key)

    // Compares the keys in each paragraph and the gap before it. The objects themselves differ
    // between the two ways of grouping.
    const shape = (paragraphs: readonly TranscriptParagraph[]) =>
      paragraphs.map((one) => [one.missed?.disconnectedMs, ...one.sentences.map(({ key }) => key)].join(' '))
    const fresh = buildTranscriptParagraphs({ sentenceList: list, langPair: 'en-zh' })
    expect(shape(build(ofPair).paragraphs)).toEqual(shape(fresh))
  }
})
