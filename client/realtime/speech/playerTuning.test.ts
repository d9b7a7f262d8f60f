// @vitest-environment node
import { expect, it, vi } from 'vitest'
import {
  getTtsGapWaitMs,
  getTtsPlaybackRate,
  getTtsSynthesisLimit,
  isCancelledSpeechRequest,
  isSpeechLanguageChange,
  matchesSpeechPair,
  snapshotSpeechQueue,
  toTtsPlaybackControls,
} from './playerTuning'

// Three waiting clips are still unhurried. The fourth gives 1 + 0.1 × 1 = 1.1, the eighth reaches
// the cap of 1.5, and 20 clips stay there.
it('hurries when clips pile up, but not on the phone’s own player', () => {
  // The arrow function keeps the index that `map` passes out of the second parameter, `isIosApp`.
  expect([0, 3, 4, 8, 20].map((backlog) => getTtsPlaybackRate(backlog))).toEqual([1, 1, 1.1, 1.5, 1.5])
  expect(getTtsPlaybackRate(20, true)).toBe(1)
  // Each waiting clip takes 150 ms off 2000: four leave 1400. Twenty would take off 3000, but the
  // cut ends at 1500, so 500 ms remain.
  expect([0, 4, 20].map(getTtsGapWaitMs)).toEqual([2000, 1400, 500])
})

it('asks some providers for one clip at a time, all others for as many as there are', () => {
  const providers = ['qwen3', 'qwen_audio31', 'qwen_audio', 'fish', undefined]
  expect(providers.map(getTtsSynthesisLimit)).toEqual([1, 1, 1, Infinity, Infinity])
})

it('puts unheard text back in its order, without its old numbers', () => {
  const text = (id: string, seq?: number) => ({
    id,
    seq,
    sentenceKeys: [id],
    text: id,
    transType: 'en-zh',
    timestamp: 50,
  })
  // The places are c 1, e 3, b 2 and a 0; d has no number and falls back to its timestamp, 50,
  // which puts it last. Ready items get a new id from their first sentence key, or
  // `ready_unlinked` when they have none, as e does.
  const queue = snapshotSpeechQueue(
    {
      ready: [text('c', 1), { ...text('e', 3), sentenceKeys: [] }],
      inFlight: [text('b', 2)],
      pending: [text('d'), text('a', 0)],
    },
    99,
  )
  expect(queue.map((item) => item.id)).toEqual(['a', 'ready_c', 'b', 'ready_unlinked', 'd'])
  expect(queue[1]).toEqual({
    id: 'ready_c',
    sentenceKeys: ['c'],
    text: 'c',
    transType: 'en-zh',
    timestamp: 99,
  })
})

// The target is the second part between hyphens, so `en-zh-TW` still aims at zh. A pair without a
// target matches nothing by target, not even another such pair.
it.each([
  ['en-zh', 'en-zh', true, true],
  ['auto-ZH', 'en-zh', false, true],
  ['en-zh-TW', 'en-zh', false, true],
  ['en-ja', 'en-zh', false, false],
  ['en-', 'zh-', false, false],
  ['en', 'zh', false, false],
])('compares the pairs %s and %s, whole and by target', (pair, wanted, whole, byTarget) => {
  expect([matchesSpeechPair(pair, wanted), matchesSpeechPair(pair, wanted, true)]).toEqual([whole, byTarget])
})

it('notices changes that make waiting speech out of date', () => {
  // Only the target counts, and without regard to case: another source language leaves waiting
  // speech valid, and undefined means that the pair was not changed.
  expect(['de-zh', 'en-ZH', undefined].map((next) => isSpeechLanguageChange('en-zh', next))).toEqual([
    false,
    false,
    false,
  ])
  expect(isSpeechLanguageChange('en-zh', 'en-ja')).toBe(true)
})

it('tells a cancelled request from a failed one', () => {
  const cancelled = [new DOMException('', 'AbortError'), { name: 'CanceledError' }, { code: 'ERR_CANCELED' }]
  expect(cancelled.map(isCancelledSpeechRequest)).toEqual([true, true, true])
  expect([new Error('offline'), { code: 'ERR_NETWORK' }, null].map(isCancelledSpeechRequest)).toEqual([
    false,
    false,
    false,
  ])
})

it('hands out controls that keep to their player', () => {
  const player = {
    isPlaybackInterruptible: true,
    playbackHealth: 'ok',
    ttsBehindLatest: false,
    ttsBacklogCount: 0,
    pauseTtsAudio: vi.fn(),
    jumpToLatest: vi.fn(),
  }
  // Taken out of their object, the controls are called without a receiver; the recorded contexts
  // show that `this` is still the player.
  const { interrupt, jumpToLatest } = toTtsPlaybackControls(player)
  interrupt()
  expect([player.pauseTtsAudio.mock.contexts, player.jumpToLatest.mock.calls]).toEqual([[player], []])
  jumpToLatest()
  expect(player.jumpToLatest.mock.contexts).toEqual([player])
})
