/*
 * Checks that whoever follows the revision log of a sentence list ends up with the same records as
 * someone who rescans the list. A model reader keeps copies and refreshes them from the log alone,
 * first on small hand-made lists, then on seeded random messages sent through a transcript's
 * handlers. The views of one language pair are followed in the same way, through a log of their
 * own. The last test counts element reads to show that the cost of a result doesn't grow with the
 * transcript.
 */
import { computed } from 'vue'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { getSentencesForTransType } from './pairViews'
import type { SentenceRecord } from './records'
import {
  CHANGE_LOG_LIMIT,
  findSentenceByKey,
  getSentenceRevisionIndex,
  markSentenceChanged,
  sentenceSegmentationSignature,
} from './revision'
import { createLoneTranscript } from './testing/loneTranscript'

const record = (id: number, transType = 'en-zh'): SentenceRecord => ({
  key: `sentence:${id}:0`,
  sentenceId: id,
  segmentIndex: 0,
  transType,
  startTime: id * 1000,
  endTime: id * 1000 + 900,
  source: null,
  target: null,
})

const listOf = (length: number): SentenceRecord[] => Array.from({ length }, (_, id) => record(id))

/**
 * A reader as screens are: it copies what changed since it last looked, and rebuilds when it fell
 * behind. It relies on the log's word that a change of text moves no paragraph boundary.
 */
function createReader(read: () => readonly SentenceRecord[]) {
  let list: readonly SentenceRecord[] = []
  // Lies below revision 0, so on the first look every change still in the log counts as unseen.
  let seen = -1
  let copies: SentenceRecord[] = []
  return function follow(): SentenceRecord[] {
    const current = read()
    const { revision, changes } = getSentenceRevisionIndex(current)
    // With 2049 as the oldest logged revision, a reader at 2048 can still follow and one at 2047
    // can't. When the log is empty the current revision stands in: after a reset from 1 to 3, a
    // reader at 1 is behind because 1 < 2.
    const isBehind = seen < (changes[0]?.revision ?? revision) - 1
    if (current !== list || current.length < copies.length || isBehind) copies = structuredClone([...current])
    const recent = changes.filter((change) => change.revision > seen)
    // Several changes of one record may be pending, but only its latest state can be copied. One
    // segmentation change among them therefore exempts that position from the signature check.
    const moved = new Set(recent.filter((change) => change.segmentation).map((change) => change.index))
    for (const { index } of recent) {
      const before = copies[index]
      const after = structuredClone(current[index]!)
      if (before && !moved.has(index)) {
        expect(sentenceSegmentationSignature(after)).toBe(sentenceSegmentationSignature(before))
      }
      copies[index] = after
    }
    list = current
    seen = revision
    return copies
  }
}

beforeEach(() => {
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})

describe('revision log', () => {
  it('logs changes by position, wakes its readers, and sends those who fell behind back to the start', () => {
    const list = listOf(3)
    // The list is a plain array, so only the reactive counter inside the log can make this
    // computed value stale.
    const revision = computed(() => getSentenceRevisionIndex(list).revision)
    expect(revision.value).toBe(0)
    markSentenceChanged(list, 'sentence:2:0', false)
    // A key that isn't in the list logs nothing, which is why the revision stays at 1 below.
    markSentenceChanged(list, 'unknown')
    expect(revision.value).toBe(1)
    expect(getSentenceRevisionIndex(list).changes).toEqual([{ revision: 1, index: 2, segmentation: false }])

    // Together with the change above this makes 4097 entries. Passing the limit cuts the oldest
    // 2048, which leaves revisions 2049 to 4097.
    for (let change = 0; change < CHANGE_LOG_LIMIT; change++) markSentenceChanged(list, 'sentence:0:0')
    const { changes } = getSentenceRevisionIndex(list)
    expect([changes.length, changes[0]?.revision]).toEqual([2049, 2049])
  })

  it('starts over when records are taken out of a list', () => {
    const list = listOf(3)
    const follow = createReader(() => list)
    markSentenceChanged(list, 'sentence:2:0')
    follow()
    list.splice(0, 2)
    // This lookup has to come before the push: it notices the shorter list, clears the log and
    // moves the revision from 1 to 3. Without a look in between, the list would be back at length
    // 3 and the loss would go unnoticed.
    expect(findSentenceByKey(list, 'sentence:2:0')).toBe(list[0])
    expect(findSentenceByKey(list, 'sentence:0:0')).toBeUndefined()
    // Grown back to its old length before the reader looks again.
    list.push(record(7), record(8))
    expect(follow()).toEqual(list)
  })
})

/** The same random numbers for a seed on every machine. */
function randomFrom(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    // The unsigned shift keeps the state from 0 to 2 ** 32 - 1, so the quotient stays below 1 and
    // the result below the given bound.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return Math.floor((state / 2 ** 32) * below)
  }
}

describe.each(['pair', 'one_way', 'multi_target', 'speech_share'] as const)(
  'results in any order: %s',
  (mode) => {
    it.each([1, 2, 3])('shows followers of the log what a rescan shows (seed %i)', (seed) => {
      const random = randomFrom(seed)
      const pick = <T>(...values: T[]): T => values[random(values.length)]!
      const { sentenceList, clearTranscript, ...handlers } = createLoneTranscript({
        speechShareModeEnabled: mode === 'speech_share',
        isLocalMultiTargetMode: mode === 'multi_target',
        localTranslationMode: mode,
        transcriptSegmentationMode: mode === 'speech_share' ? 'pair' : mode,
        // Draws anew at each call, so the main language may change between two results.
        normalizedSpeechShareMainTargetLang: () => pick('en', 'zh'),
      })
      // Forty ids with two segments give 80 possible sentences, so 400 steps keep hitting existing
      // ones. Times, language and pair are drawn independently: an end may precede its start, and
      // the language may contradict the pair.
      const message = () => ({
        transType: pick('en-zh', 'zh-en', 'auto-ja', 'en-ja'),
        sentenceId: random(40),
        segmentIndex: random(2),
        text: pick('Hello', '你好', '。', '', 'Yes, of course'),
        lang: pick('en', 'zh', 'ja', 'auto', ''),
        sentenceEnd: random(2) === 0,
        startMs: random(9000),
        endMs: random(9000),
        speaker: pick(undefined, '1', '2'),
      })
      const followAll = createReader(() => sentenceList.value)
      const followPair = createReader(() => getSentencesForTransType(sentenceList.value, 'en-zh'))

      for (let step = 0; step < 400; step++) {
        const action = random(20)
        if (action < 9) handlers.handleAsr(message())
        else if (action < 17) handlers.handleTranslation(message())
        else if (action < 18)
          handlers.handleTranscript({ transType: 'en-zh', result: { transcriptionResult: message() } })
        else if (action < 19) handlers.projectSpeechShareDisplayTarget()
        else if (random(10) === 0) clearTranscript()
        // Readers look at about one step in four, so that several changes pile up between looks.
        if (random(4) > 0) continue
        expect(followAll()).toEqual(sentenceList.value)
        const scanned = sentenceList.value.filter((sentence) => sentence.transType === 'en-zh')
        expect(getSentencesForTransType(sentenceList.value, 'en-zh')).toEqual(scanned)
        expect(followPair()).toEqual(scanned)
      }
    })
  },
)

describe('views of a pair', () => {
  it('keeps its list while records only come and change, and starts a new one when a record moves', () => {
    const list = [record(1), record(2, 'zh-en')]
    const view = getSentencesForTransType(list, 'en-zh')
    list.push(record(3), record(4, 'zh-en'), record(5))
    markSentenceChanged(list, 'sentence:1:0', false)
    // The same object must come back, since a log belongs to its list object and a new list would
    // make followers rebuild.
    expect(getSentencesForTransType(list, 'en-zh')).toBe(view)
    expect(view.map((sentence) => sentence.sentenceId)).toEqual([1, 3, 5])
    // Revisions and positions are the view's own: sentences 3 and 5 stand at 1 and 2 here, though
    // at 2 and 4 in the full list.
    expect(getSentenceRevisionIndex(view).changes).toEqual([
      { revision: 1, index: 0, segmentation: false },
      { revision: 2, index: 1, segmentation: true },
      { revision: 3, index: 2, segmentation: true },
    ])

    // Sentence 4 now belongs between 3 and 5, a place that appending to the old view can't give
    // it.
    list[3]!.transType = 'en-zh'
    markSentenceChanged(list, 'sentence:4:0')
    const rebuilt = getSentencesForTransType(list, 'en-zh')
    expect(rebuilt).not.toBe(view)
    expect(rebuilt.map((sentence) => sentence.sentenceId)).toEqual([1, 3, 4, 5])
  })
})

it('touches no more records of a long transcript than of a short one', () => {
  function countReads(length: number): number {
    const { sentenceList, ...handlers } = createLoneTranscript()
    let reads = 0
    sentenceList.value = new Proxy(listOf(length), {
      get(target, key, receiver) {
        // Array positions reach the trap as strings of digits; 'length' and method names aren't
        // counted.
        if (typeof key === 'string' && /^\d+$/.test(key)) reads++
        return Reflect.get(target, key, receiver)
      },
    })
    const speak = (sentenceId: number) => {
      const result = { transType: 'en-zh', sentenceId, text: 'Yes', lang: 'en', sentenceEnd: true }
      handlers.handleAsr(result)
      handlers.handleTranslation(result)
      return getSentencesForTransType(sentenceList.value, 'en-zh')
    }
    // The first look at a list indexes all its records, which does depend on the length. It is
    // done before the counter is reset.
    speak(1)
    reads = 0
    // Ids run from 0 to length - 1, so this one names a record near the end, and the next call one
    // that the list doesn't have yet.
    speak(length - 2)
    speak(length)
    return reads
  }
  expect(countReads(50_000)).toBe(countReads(100))
})
