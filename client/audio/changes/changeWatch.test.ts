/*
 * Runs the device change watch on fake timers, with the listener mocked so that each test hands it
 * notices itself. The device list, the lock, the open stream and the wanted microphone are plain
 * variables or state that a test changes between notices. What is checked is how often the handler
 * is called and, for a flurry, with what notice.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startAudioDeviceListener, type AudioDeviceChangeEvent } from '../devices/audioDeviceListener'
import { createCaptureState, type CaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import { createDeviceChangeWatch } from './changeWatch'

vi.mock('../devices/audioDeviceListener', () => ({ startAudioDeviceListener: vi.fn(async () => {}) }))

const handleAudioDeviceChange = vi.fn(async (_notice: AudioDeviceChangeEvent) => {})
let state: CaptureState
let wantedId: string | null
let devices: string[]
let notify: (notice: AudioDeviceChangeEvent) => void

beforeEach(async () => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  wantedId = null
  devices = ['a']
  const enumerateDevices = async () => devices.map((deviceId) => ({ deviceId, kind: 'audioinput' }))
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices } })
  state = createCaptureState()
  state.activeStream = fakeStream()
  await createDeviceChangeWatch(state, {
    lists: { getMicrophoneSources: async () => [] },
    microphoneChoice: {
      // Answers truthfully only for the very array in the state; a copy or another list yields an
      // id that matches no microphone and would cause extra handling.
      findWanted: (inputs) => (inputs === state.microphoneSources ? wantedId : 'of another list'),
    },
    handleAudioDeviceChange,
    nativeCapture: { subscribeNativeMobileCapture: () => null },
  })()
  // The callback given to the mocked listener is the way in for notices. The mocks are cleared
  // first, so the last call belongs to this test's watch.
  notify = vi.mocked(startAudioDeviceListener).mock.lastCall![0]
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('handles a flurry once, after its last notice, as a change of inputs if any was one', async () => {
  notify({ changeType: 'connected', isInput: true })
  await vi.advanceTimersByTimeAsync(100)
  // Restarts the 300 ms wait, so handling is due at 400 ms and not yet at 399. This output notice
  // is the one passed on, but the input seen before it sticks, which makes both flags true.
  notify({ changeType: 'connected', isInput: false, isOutput: true })
  await vi.advanceTimersByTimeAsync(299)
  expect(handleAudioDeviceChange).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(handleAudioDeviceChange).toHaveBeenCalledExactlyOnceWith({
    changeType: 'connected',
    isInput: true,
    isOutput: true,
  })

  // No time has passed since the last handling, so the spacing of 500 ms outweighs the usual 300.
  notify({ changeType: 'disconnected' })
  await vi.advanceTimersByTimeAsync(499)
  expect(handleAudioDeviceChange).toHaveBeenCalledOnce()
  await vi.advanceTimersByTimeAsync(1)
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(2)
})

it('waits for the lock, and drops what the one who held it has seen', async () => {
  notify({ changeType: 'connected' })
  await vi.advanceTimersByTimeAsync(300)
  // This first handling also records the device ids that later notices are compared with.
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(1)

  async function changeWhileLocked(): Promise<void> {
    state.deviceChangeLock = true
    notify({ changeType: 'unknown' })
    // Long enough for the notice to meet the lock and be put off several times. The 300 ms after
    // the unlocking match the retry interval, so one more try falls within them.
    await vi.advanceTimersByTimeAsync(1500)
    state.deviceChangeLock = false
    await vi.advanceTimersByTimeAsync(300)
  }
  await changeWhileLocked()
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(1)

  // A new input id differs from the recorded one, so being put off no longer counts as having been
  // seen.
  devices = ['a', 'b']
  await changeWhileLocked()
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(2)

  state.microphoneEnabled = true
  await changeWhileLocked()
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(2)
  // The ids are the same again, but an enabled microphone without a stream is not in order.
  state.activeStream = null
  await changeWhileLocked()
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(3)

  // Gone for a moment, in which another one took its place.
  state.activeStream = fakeStream()
  wantedId = 'a'
  await changeWhileLocked()
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(4)
  // It is there and doesn't open.
  await changeWhileLocked()
  expect(handleAudioDeviceChange).toHaveBeenCalledTimes(4)
})
