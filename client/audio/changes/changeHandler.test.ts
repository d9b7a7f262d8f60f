import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createCaptureState, type CaptureState } from '../state'
import {
  AUDIO_DEVICE_SWITCHED_EVENT,
  createDeviceChangeHandler,
  type HandleAudioDeviceChange,
} from './changeHandler'

const getMicrophoneSources = vi.fn(async () => [])
const getSpeakerSources = vi.fn(async () => [])
const switchAudioSource = vi.fn(async () => null)
const toggleMicrophone = vi.fn(async () => {})
const announced: unknown[] = []
const onSwitched = (event: Event): void => void announced.push((event as CustomEvent).detail)
let state: CaptureState
let handle: HandleAudioDeviceChange

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  announced.length = 0
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => 'ios' }
  window.addEventListener(AUDIO_DEVICE_SWITCHED_EVENT, onSwitched)
  state = createCaptureState()
  Object.assign(state, { microphoneEnabled: true, deviceState: 'READY' })
  handle = createDeviceChangeHandler(state, {
    buildAudioDiagnosticSnapshot: () => ({}),
    evidence: { note: vi.fn() },
    lists: { getMicrophoneSources, getSpeakerSources, isSpeakerGone: () => false },
    queue: { whenIdle: async () => {} },
    recovery: { isActiveStreamInvalid: () => false },
    selectSpeaker: vi.fn(),
    switchAudioSource,
    toggleMicrophone,
  })
})
afterEach(() => {
  window.removeEventListener(AUDIO_DEVICE_SWITCHED_EVENT, onSwitched)
  delete window.Capacitor
  vi.useRealTimers()
})

it('follows the default microphone, and names the headset that a phone moved to', async () => {
  await handle({ changeType: 'connected' }, async () => ({ name: 'Buds', type: 'BLUETOOTH_LE' }))
  await handle({ changeType: 'connected' }, async () => ({ name: 'iPhone', type: 'builtin' }))
  expect(switchAudioSource).toHaveBeenCalledTimes(2)
  expect(announced).toEqual([{ deviceName: 'Buds', automatic: true }])
})

it('keeps a chosen microphone until it is gone, and hears nothing of new speakers', async () => {
  state.currentMicrophoneId = 'mine'
  state.microphoneSources = [{ deviceId: 'mine', label: 'Mine' }]
  await handle({ changeType: 'connected' })
  await handle({ changeType: 'connected', isOutput: true, isInput: false })
  expect([getMicrophoneSources.mock.calls.length, getSpeakerSources.mock.calls.length]).toEqual([1, 2])
  expect(toggleMicrophone).not.toHaveBeenCalled()

  state.microphoneSources = [{ deviceId: 'other', label: 'Other' }]
  await handle({ changeType: 'disconnected' })
  expect(toggleMicrophone).toHaveBeenCalledOnce()
  expect(switchAudioSource).not.toHaveBeenCalled()
})

it('holds the lock a second longer, also after a failure', async () => {
  getSpeakerSources.mockRejectedValueOnce(new Error('no'))
  await handle({ changeType: 'unknown' })
  vi.advanceTimersByTime(999)
  expect(state.deviceChangeLock).toBe(true)
  vi.advanceTimersByTime(1)
  expect(state.deviceChangeLock).toBe(false)
})
