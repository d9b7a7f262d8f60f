/*
 * Plays mute, unmute and ended events on a fake track and checks what the track watch makes of
 * them. A lasting mute must raise the conflict event on the window, while an ended track must be
 * handed to the recovery. Fake timers separate a short mute from a lasting one, and the mocks for
 * recovery and graph are shared, so they are cleared before each test.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import { FakeTrack, fakeStream } from '../testing/fakeStream'
import { AUDIO_CONFLICT_EVENT } from './conflict'
import { watchCaptureTracks } from './trackWatch'

/**
 * The getter is replaced because a test can't really hide its page. Each test starts with a
 * visible one.
 */
const hidden = vi.spyOn(document, 'hidden', 'get')
const onConflict = vi.fn()
const recoverAudioStream = vi.fn(async () => true)
const attemptAudioContextRecovery = vi.fn(async () => true)
let state: CaptureState
let track: FakeTrack

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  hidden.mockReturnValue(false)
  window.addEventListener(AUDIO_CONFLICT_EVENT, onConflict)
  state = createCaptureState()
  track = new FakeTrack()
  state.activeStream = fakeStream([track])
  watchCaptureTracks(state, {
    graph: { attemptAudioContextRecovery },
    pipeline: { generation: 1 },
    recovery: { recoverAudioStream },
    buildAudioDiagnosticSnapshot: () => ({}),
  })
})
afterEach(() => {
  window.removeEventListener(AUDIO_CONFLICT_EVENT, onConflict)
  vi.useRealTimers()
})

describe('a muted input', () => {
  it('is a conflict after two seconds, not before', () => {
    track.happen('mute')
    vi.advanceTimersByTime(1500)
    track.happen('unmute')
    vi.advanceTimersByTime(5000)
    expect(onConflict).not.toHaveBeenCalled()

    // The time counts from this mute alone. The 1500 ms of the earlier one were given up when the
    // track was unmuted.
    track.happen('mute')
    vi.advanceTimersByTime(2000)
    expect(onConflict).toHaveBeenCalledOnce()
    expect(state.audioConflictByMuted).toBe(true)
    track.happen('unmute')
    expect(state.audioConflictByMuted).toBe(false)
  })

  it('is a conflict at once in a hidden page', () => {
    hidden.mockReturnValue(true)
    // The clock is not moved here, so the conflict has to come without waiting for a timer.
    track.happen('mute')
    expect(onConflict).toHaveBeenCalledOnce()
  })

  it('is a conflict again when the recording goes on without a change, unless there is other sound', async () => {
    state.currentSourceType = 'microphone'
    // The flag is set without an event, so only the start of the recording can bring the muted
    // track to notice.
    track.muted = true
    state.recordingState = 'RECORDING'
    await vi.advanceTimersByTimeAsync(2000)
    expect(onConflict).toHaveBeenCalledOnce()

    state.recordingState = 'PAUSED'
    state.currentSourceType = 'mixed'
    // Lets pending callbacks run, so that the pause is seen as a change of its own before the
    // recording goes on.
    await vi.advanceTimersByTimeAsync(0)
    state.recordingState = 'RECORDING'
    await vi.advanceTimersByTimeAsync(2000)
    // Still the single call from before: the track is muted as it was, but the mixed source can
    // bring other sound.
    expect(onConflict).toHaveBeenCalledOnce()
  })

  it('stays one when its graph can not be woken afterwards', async () => {
    state.recordingState = 'RECORDING'
    state.audioContext = { state: 'suspended' } as AudioContext
    // The unmute would normally end the matter, but a graph that stays suspended still delivers
    // nothing.
    attemptAudioContextRecovery.mockResolvedValueOnce(false)
    track.happen('unmute')
    await vi.advanceTimersByTimeAsync(0)
    expect(onConflict).toHaveBeenCalledOnce()
  })
})

it('recovers an ended track, and ignores what happens to a replaced one', () => {
  track.happen('ended')
  expect(recoverAudioStream).toHaveBeenCalledExactlyOnceWith('media_track_ended')

  state.activeStream = fakeStream()
  // The old track is no longer part of the active stream. Its events must neither start a second
  // recovery nor, after the full waiting time, raise a conflict against the new stream.
  track.happen('ended')
  track.happen('mute')
  vi.advanceTimersByTime(5000)
  expect(recoverAudioStream).toHaveBeenCalledOnce()
  expect(onConflict).not.toHaveBeenCalled()
})
