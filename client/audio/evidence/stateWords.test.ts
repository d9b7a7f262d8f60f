/*
 * Fills a capture state by hand, packs it into the two words and cuts the fields back out by
 * offset and width, so a field that moves or changes size fails here.
 */
import { expect, it } from 'vitest'
import { createCaptureState } from '../state'
import { FakeTrack, fakeStream } from '../testing/fakeStream'
import { readAudioEvidenceState } from './stateWords'

const bits = (word: number, from: number, count: number): number => (word >> from) & ((1 << count) - 1)

it('pictures the store and its streams in two words', () => {
  const state = createCaptureState()
  const ended = new FakeTrack()
  ended.happen('ended')
  const muted = new FakeTrack()
  muted.happen('mute')
  const microphone = fakeStream([muted])
  Object.assign(state, {
    deviceState: 'READY',
    recordingState: 'PAUSED',
    currentSourceType: 'mixed',
    systemEnabled: true,
    audioContext: { state: 'interrupted' },
    activeStream: fakeStream([muted, ended]),
    cachedMicrophoneStream: microphone,
  })
  const [store, streams] = readAudioEvidenceState(state)
  expect([bits(store, 0, 2), bits(store, 2, 4), bits(store, 6, 2)]).toEqual([2, 0b0010, 2])
  expect([bits(store, 8, 3), bits(store, 11, 2)]).toEqual([4, 3])
  // A muted track still counts as live, so the active stream sets present, ended, muted and live:
  // 0b11101. The absent system stream gives 0b00010, no tracks.
  expect([bits(streams, 0, 5), bits(streams, 5, 5), bits(streams, 10, 5)]).toEqual([
    0b11101, 0b11001, 0b00010,
  ])
  // Both streams were built around the same muted track.
  expect(bits(streams, 15, 2)).toBe(0b01)
})
