import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMicrophoneWishes } from '../sources/microphoneWishes'
import type { SwitchRequest } from '../sources/switchRequest'
import { createCaptureState, type CaptureState } from '../state'
import { fakeStream } from '../testing/fakeStream'
import {
  AUDIO_DEVICE_SWITCHED_EVENT,
  createDeviceChangeHandler,
  type HandleAudioDeviceChange,
} from './changeHandler'

const getMicrophoneSources = vi.fn(async () => [])
const getSpeakerSources = vi.fn(async () => [])
const switchAudioSource = vi.fn(async (_request: SwitchRequest) => null)
const announced: unknown[] = []
const onSwitched = (event: Event): void => void announced.push((event as CustomEvent).detail)
let state: CaptureState
let wantedId: string | null
let handle: HandleAudioDeviceChange

beforeEach(() => {
  vi.useFakeTimers()
  // Clears the recorded calls while the implementations given above stay in place.
  vi.clearAllMocks()
  announced.length = 0
  // Poses as an iPhone, where a notice about outputs alone leaves the microphones untouched and
  // the current input is asked for its name.
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => 'ios' }
  window.addEventListener(AUDIO_DEVICE_SWITCHED_EVENT, onSwitched)
  wantedId = null
  state = createCaptureState()
  // A healthy starting point: switched on, ready and with a stream. Without it the handler would
  // reopen the microphone for that reason alone.
  Object.assign(state, { microphoneEnabled: true, deviceState: 'READY', activeStream: fakeStream() })
  handle = createDeviceChangeHandler(state, {
    buildAudioDiagnosticSnapshot: () => ({}),
    evidence: { note: vi.fn() },
    lists: { getMicrophoneSources, getSpeakerSources, isSpeakerGone: () => false },
    microphoneChoice: { findWanted: () => wantedId },
    queue: { whenIdle: async () => {} },
    selectSpeaker: vi.fn(),
    switchAudioSource,
    microphoneWishes: createMicrophoneWishes(state),
  })
})
afterEach(() => {
  window.removeEventListener(AUDIO_DEVICE_SWITCHED_EVENT, onSwitched)
  delete window.Capacitor
  vi.useRealTimers()
})

it('follows the default microphone, and names the headset that a phone moved to', async () => {
  await handle({ changeType: 'connected' }, async () => ({ name: 'Buds', type: 'BLUETOOTH_LE' }))
  // Both notices reopen the default input, but a built-in one is not announced.
  await handle({ changeType: 'connected' }, async () => ({ name: 'iPhone', type: 'builtin' }))
  expect(switchAudioSource).toHaveBeenCalledTimes(2)
  expect(announced).toEqual([{ deviceName: 'Buds', automatic: true }])
})

it('keeps a chosen microphone until it is gone, and hears nothing of new speakers', async () => {
  state.currentMicrophoneId = wantedId = 'mine'
  await handle({ changeType: 'connected' })
  await handle({ changeType: 'connected', isOutput: true, isInput: false })
  // The second notice concerns an output alone, so it refreshes the speakers and skips the
  // microphones: one reading against two.
  expect([getMicrophoneSources.mock.calls.length, getSpeakerSources.mock.calls.length]).toEqual([1, 2])
  expect(switchAudioSource).not.toHaveBeenCalled()

  // The chosen microphone can't be found any more, so the request must ask for the default one,
  // with `null` as its id.
  wantedId = null
  await handle({ changeType: 'disconnected' })
  expect(switchAudioSource.mock.lastCall![0]).toMatchObject({ useMicrophone: true, deviceId: null })
})

it('leaves a microphone that nothing can replace switched on, so that the next one is opened', async () => {
  state.currentMicrophoneId = 'mine'
  // Undoes the wish and then throws, like a switch that found no device. The handler must keep the
  // error to itself and leave the old id in place.
  switchAudioSource.mockImplementationOnce(async ({ rollBack }) => {
    rollBack?.()
    throw new DOMException('none left', 'NotFoundError')
  })
  await handle({ changeType: 'disconnected' })
  expect(state).toMatchObject({ microphoneEnabled: true, currentMicrophoneId: 'mine' })
})

it.each([
  ['switched off', { microphoneEnabled: false }],
  ['given back', { deviceState: 'NO_DEVICE' }],
])('opens nothing that was %s', async (_how, closed) => {
  Object.assign(state, closed)
  // Differs from the current microphone, so the handler would open it if the closed state did not
  // stop it first.
  wantedId = 'mine'
  await handle({ changeType: 'connected' })
  expect(switchAudioSource).not.toHaveBeenCalled()
})

it('holds the lock a second longer, also after a failure', async () => {
  // The failure comes early, while the lists are read, and the lock must still last its full time:
  // held at 999 ms, free at 1000.
  getSpeakerSources.mockRejectedValueOnce(new Error('no'))
  await handle({ changeType: 'unknown' })
  vi.advanceTimersByTime(999)
  expect(state.deviceChangeLock).toBe(true)
  vi.advanceTimersByTime(1)
  expect(state.deviceChangeLock).toBe(false)
})
