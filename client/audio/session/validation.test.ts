/*
 * Exercises the check before a recording against a state that would pass, changed a little for
 * each case. The first test covers states that must be let through; the table covers obstacles,
 * with the error's key, part of its text and the stage noted as evidence.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import { FakeTrack, fakeStream } from '../testing/fakeStream'
import { createValidation } from './validation'

let state: CaptureState
const note = vi.fn()
const ended = (): MediaStream => {
  const track = new FakeTrack()
  track.happen('ended')
  return fakeStream([track])
}

// The baseline is rebuilt for each test, so a row names just the fields that create its obstacle.
beforeEach(() => {
  state = createCaptureState()
  state.deviceState = 'READY'
  state.currentSourceType = 'microphone'
  state.activeStream = fakeStream()
  state.audioContext = { state: 'suspended' } as AudioContext
})

describe('before a recording', () => {
  it('takes a sleeping graph, native capture, and Windows sound without a stream of its own', () => {
    const validate = createValidation(state, { note })
    expect(validate).not.toThrow()
    // The mix has no system stream here; the native Windows flag stands in for it, while the
    // microphone must still be live.
    Object.assign(state, { currentSourceType: 'mixed', cachedMicrophoneStream: fakeStream() })
    state.nativeWindowsSystemAudioActive = true
    expect(validate).not.toThrow()
    Object.assign(state, { activeStream: null, nativeMacVoiceMicActive: true })
    expect(validate).not.toThrow()
  })

  // In the mixed row the active stream and the system stream are both live and only the microphone
  // has ended, so the failure must come from the separate check of the inputs.
  it.each<[string, Partial<CaptureState>, string, string]>([
    ['device_not_ready', { deviceState: 'ERROR' }, 'uiText.audioDeviceNotReady', '音频设备未就绪'],
    ['no_stream', { activeStream: null }, 'uiText.audioNoActiveStream', '无活动音频流'],
    ['no_tracks', { activeStream: fakeStream([]) }, 'uiText.audioNoTrack', '无可用音频轨道'],
    ['ended', { activeStream: ended() }, 'uiText.audioTrackEnded', '音频轨道已结束'],
    [
      'mixed_ended',
      { currentSourceType: 'mixed', cachedMicrophoneStream: ended(), lastValidSystemStream: fakeStream() },
      'uiText.audioTrackEnded',
      '音频轨道已结束',
    ],
    ['no_context', { audioContext: null }, 'transRecord.audioInitFailed', '音频上下文未初始化'],
    [
      'closed_context',
      { audioContext: { state: 'closed' } as AudioContext },
      'transRecord.audioInitFailed',
      '音频上下文已关闭',
    ],
  ])('says %s', (stage, change, userMessageKey, message) => {
    Object.assign(state, change)
    expect(() => createValidation(state, { note })(8)).toThrow(
      expect.objectContaining({ userMessageKey, message: expect.stringContaining(message) }),
    )
    // The mock is shared by the tests and not cleared, so the last call is the one that counts.
    expect(note).toHaveBeenLastCalledWith('validate', { word: stage, context: 8 })
  })
})
