/*
 * Tests the periodic health check and the recovery it starts, with the graph and the reopening of
 * sources mocked. The state is a healthy microphone recording, so the check runs every 3000 ms
 * from creation on. Tests break the state by suspending the context or stopping the only track,
 * then advance one period per check. The outcome is read from the mocks, from the state and from
 * the conflict event on the window.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createCaptureState, isInputRecovering, type CaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import { AUDIO_CONFLICT_EVENT } from './conflict'
import { createStreamRecovery } from './recovery'

const attemptAudioContextRecovery = vi.fn(async () => true)
const forceReinitializeAudioStream = vi.fn(async () => true)
let state: CaptureState

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  state = createCaptureState()
  Object.assign(state, {
    microphoneEnabled: true,
    currentSourceType: 'microphone',
    deviceState: 'READY',
    recordingState: 'RECORDING',
    activeStream: fakeStream(),
    audioContext: { state: 'running' },
  })
  // The returned object is not needed: the watchers set up in here start the timer by themselves,
  // as the state is already recording.
  createStreamRecovery(state, {
    evidence: { note: vi.fn(), nextOperation: () => 1 },
    graph: { attemptAudioContextRecovery },
    share: { dropEndedShare: vi.fn() },
    forceReinitializeAudioStream,
    buildAudioDiagnosticSnapshot: () => ({}),
  })
})
afterEach(() => vi.useRealTimers())

it('wakes a graph that fell asleep, and opens the sources again only when they are broken', async () => {
  await vi.advanceTimersByTimeAsync(3000)
  expect(attemptAudioContextRecovery).not.toHaveBeenCalled()
  state.audioContext = { state: 'suspended' } as AudioContext
  await vi.advanceTimersByTimeAsync(3000)
  expect(attemptAudioContextRecovery).toHaveBeenCalledOnce()
  expect(forceReinitializeAudioStream).not.toHaveBeenCalled()

  // With its only track stopped the stream is invalid, which waking the graph can't mend.
  state.activeStream!.getTracks()[0]!.stop()
  await vi.advanceTimersByTimeAsync(3000)
  expect(forceReinitializeAudioStream).toHaveBeenCalledOnce()
})

it('tells that nothing is heard until a recovery succeeds', async () => {
  const told: boolean[] = []
  const tell = () => told.push(isInputRecovering(state))
  state.activeStream!.getTracks()[0]!.stop()
  for (const deviceState of ['ERROR', 'READY'] as const) {
    tell()
    forceReinitializeAudioStream.mockImplementationOnce(async () => {
      tell()
      state.deviceState = deviceState
      return deviceState === 'READY'
    })
    await vi.advanceTimersByTimeAsync(3000)
  }
  tell()
  // The stopped track alone does not count yet, hence the first false. Then come the first
  // attempt, the error it leaves behind and the second attempt, all true, until the device is
  // READY again.
  expect(told).toEqual([false, true, true, true, false])

  // The user switched on a microphone that was refused, and has no other source.
  Object.assign(state, { microphoneEnabled: false, deviceState: 'ERROR' })
  expect(isInputRecovering(state)).toBe(false)
})

it('raises the conflict after three failed recoveries in a row, not for single ones', async () => {
  const onConflict = vi.fn()
  window.addEventListener(AUDIO_CONFLICT_EVENT, onConflict)
  state.activeStream!.getTracks()[0]!.stop()
  // The success in third place sets the count back to zero, so the two failures before it don't
  // add up with those after it. Only the sixth check completes three in a row. The track stays
  // stopped throughout, so every check tries again.
  for (const isRecovered of [false, false, true, false, false, false]) {
    expect(onConflict).not.toHaveBeenCalled()
    forceReinitializeAudioStream.mockResolvedValueOnce(isRecovered)
    await vi.advanceTimersByTimeAsync(3000)
  }
  expect(onConflict).toHaveBeenCalledOnce()

  // Resumed after that loss, the next one is given as much time.
  state.recordingState = 'PAUSED'
  // Each change of the recording state clears the count at once, because the watcher is
  // synchronous. The failure that follows is therefore the first of three, not the fourth, and
  // raises nothing.
  state.recordingState = 'RECORDING'
  forceReinitializeAudioStream.mockResolvedValueOnce(false)
  await vi.advanceTimersByTimeAsync(3000)
  expect(onConflict).toHaveBeenCalledOnce()
  window.removeEventListener(AUDIO_CONFLICT_EVENT, onConflict)
})
