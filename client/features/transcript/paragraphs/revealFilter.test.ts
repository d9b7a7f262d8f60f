/*
 * Runs the real incremental paragraph builder into the reveal filter and edits sentences between
 * calls. Each edit is marked on the list, and the next `show` builds and filters once. The steps
 * share one list and depend on their order, since versions and generations add up.
 */
import { expect, test } from 'vitest'
import { markSentenceChanged, type TranscriptParagraph } from '@/realtime/results'
import { createSentence } from '../testing/sentences'
import { createIncrementalParagraphBuilder } from './paragraphBuilder'
import { createParagraphRevealFilter } from './revealFilter'

const isTranslated = ({ sentences }: TranscriptParagraph): boolean => sentences.some(({ target }) => target)

test('late translations show their paragraphs where they belong, and say where', () => {
  const list = Array.from({ length: 20 }, (_, id) =>
    createSentence(id, { startTime: id * 10_000, target: id % 2 ? undefined : 'shown' }),
  )
  const options = { sentenceList: list, paragraphIdMap: new Map<string, string>() }
  const build = createIncrementalParagraphBuilder()
  const filter = createParagraphRevealFilter()
  const show = () => filter(build(options), 'translated', isTranslated)
  const translate = (...ids: number[]): void => {
    for (const id of ids) {
      list[id]!.target = { ...list[id]!.source!, text: 'late' }
      markSentenceChanged(list, list[id]!.key, false)
    }
  }
  const shownIds = () => show().paragraphs.map(({ sentences }) => sentences[0]!.sentenceId)

  expect(shownIds()).toEqual([0, 2, 4, 6, 8, 10, 12, 14, 16, 18])
  expect(show()).toBe(show())
  expect(show().revealedAt).toBeUndefined()

  translate(11, 5)
  // Three paragraphs (0, 2, 4) were shown before 5 and six before 11; the smaller position is
  // reported.
  expect(show()).toMatchObject({ revealedAt: 3, generation: 1, version: 2 })
  expect(shownIds()).toEqual([0, 2, 4, 5, 6, 8, 10, 11, 12, 14, 16, 18])

  // A copy, because the filter changes its list in place.
  const before = [...show().paragraphs]
  translate(4)
  expect(show().paragraphs.flatMap((one, at) => (one === before[at] ? [] : at))).toEqual([2])

  list[8]!.target = null
  markSentenceChanged(list, list[8]!.key, false)
  expect(shownIds()).not.toContain(8)

  translate(1)
  // This build bypasses the filter, which then sees the version jump by two and filters everything
  // afresh, hence the new generation.
  build(options)
  translate(3)
  expect(show().generation).toBe(2)
  expect(shownIds()).toEqual([0, 1, 2, 3, 4, 5, 6, 10, 11, 12, 14, 16, 18])
})
