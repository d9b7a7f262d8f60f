/*
 * Checks which times stand beside the lines of a call and which line counts as being spoken, on
 * hand-made lines.
 */
import { expect, it } from 'vitest'
import type { CallSpeaker, CallTranscriptLine } from '../runtime/lines'
import { findHeardLine, getShownTimes } from './panelView'

const line = (order: number, speaker: CallSpeaker, final: boolean, atMs = 0): CallTranscriptLine => ({
  key: String(order),
  speaker,
  source: 'words',
  translation: '',
  final,
  translationFinal: final,
  order,
  atMs,
})

it('tells the time of a burst once', () => {
  const lines = [1000, 61_000, 61_200, 61_900, 62_000].map((atMs, at) => line(at, 'me', true, atMs))
  // 61,000, 61,200 and 61,900 ms all round down to 01:01, so only the first of them shows it.
  expect([...getShownTimes(lines).values()]).toEqual(['00:01', '01:01', '', '', '01:02'])
})

it.each([
  ['the one who goes on while the other has ended', [line(1, 'me', false), line(2, 'peer', true)], '1'],
  ['the newer of two who speak at once', [line(1, 'me', false), line(2, 'peer', false)], '2'],
  ['nobody after words that were never finished', [line(1, 'me', false), line(2, 'me', true)], undefined],
])('hears %s', (_who, lines, key) => {
  expect(findHeardLine(lines)?.key).toBe(key)
})
