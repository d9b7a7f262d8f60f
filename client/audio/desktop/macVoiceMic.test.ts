/*
 * Runs the voice microphone against a fake desktop bridge, a fresh capture state and fake timers.
 * The cases cover the choice between native and page microphone, a start that fails or is
 * overtaken by the helper's end, and the report about a missing first chunk. Results are read from
 * the shared capture state and from the mocked reporter.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useUserConfigStore } from '@/core/deviceSettings'
import { reportAudioDiagnostic } from '@/core/diagnostics'
import { createCaptureState, type CaptureState } from '../state'
import { installFakeDesktop, type FakeDesktop } from '../testing/fakeDesktop'
import { createMacVoiceMic, type MacVoiceMic } from './macVoiceMic'

// Only the reporting function is replaced; the rest of the module stays real.
vi.mock('@/core/diagnostics', async (original) => ({
  ...(await original<object>()),
  reportAudioDiagnostic: vi.fn(),
}))

let state: CaptureState
let desktop: FakeDesktop
let microphone: MacVoiceMic
/**
 * The fake bridge hands out this same object, so a case changes the answer by mutating it, and
 * beforeEach has to set it back to granted.
 */
const access = { microphoneAccess: 'granted' }

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useUserConfigStore().setNativeMacVoiceMicEnabled(true)
  access.microphoneAccess = 'granted'
  desktop = installFakeDesktop('darwin', { requestMacMicrophoneAccess: async () => access as never })
  state = createCaptureState()
  // With isDelivering false, a pushed chunk updates the levels and the log but stops before
  // deliverNative.
  microphone = createMacVoiceMic(state, {
    pipeline: { isDelivering: () => false, buildNativeFrameMeta: vi.fn(), deliverNative: vi.fn() },
    history: { recordVolumeSample: vi.fn() },
    buildAudioDiagnosticSnapshot: () => ({}),
  })
})
afterEach(() => {
  desktop.remove()
  vi.useRealTimers()
})

const wanted = { useMicrophone: true, useSystem: false }

// Each row holds the name, the request, a change made before asking, and the expected reason. A
// null reason means the native microphone is accepted.
it.each([
  ['nothing', wanted, () => {}, null],
  ['a device called default', { ...wanted, deviceId: 'default' }, () => {}, null],
  ['computer sound', { ...wanted, useSystem: true, deviceId: 'mine' }, () => {}, 'system_audio_enabled'],
  ['a chosen device', { ...wanted, deviceId: 'mine' }, () => {}, 'explicit_device_selected'],
  ['an old shell', wanted, () => delete window.desktopAPI!.onMacVoiceMicPcm, 'unsupported'],
  ['the user', wanted, () => useUserConfigStore().setNativeMacVoiceMicEnabled(false), 'user_disabled'],
  ['macOS', wanted, () => (access.microphoneAccess = 'denied'), 'start_failed'],
  ['its own failure', { ...wanted, allowNativeMacVoiceMic: false }, () => {}, 'recovery_fallback'],
])('lets %s decide against the voice microphone', async (_who, request, arrange, reason) => {
  arrange()
  expect(await microphone.shouldUseNativeMacVoiceMic(request)).toBe(reason === null)
  expect(state.nativeMacVoiceMicFallbackReason).toBe(reason)
  // Only the refused access brings a text with it; the other reasons are stored with a null
  // message.
  const message = reason === 'start_failed' ? 'microphone access denied' : null
  expect(state.nativeMacVoiceMicFallbackMessage).toBe(message)
})

it('leaves nothing running when the helper does not start', async () => {
  desktop.helper.broken = true
  expect(await microphone.startNativeMacVoiceMic()).toBe(false)
  expect(state).toMatchObject({
    nativeMacVoiceMicActive: false,
    nativeMacVoiceMicFallbackReason: 'start_failed',
    nativeMacVoiceMicFallbackMessage: 'helper is broken',
  })
})

it('does not count on a helper that ended before the page heard of its start', async () => {
  const { startMacVoiceMicCapture } = window.desktopAPI!
  // The helper ends after its start has succeeded but before the caller's await continues. That is
  // the gap the subscription check in startNativeMacVoiceMic covers.
  window.desktopAPI!.startMacVoiceMicCapture = async () => {
    const started = await startMacVoiceMicCapture!()
    desktop.helper.die()
    return started
  }
  expect(await microphone.startNativeMacVoiceMic()).toBe(false)
  expect(state.nativeMacVoiceMicActive).toBe(false)
})

it('reports a recording without a first chunk, and only that', async () => {
  await microphone.startNativeMacVoiceMic()
  // This is the full waiting time, so the timer does fire, but outside a recording it only writes
  // a debug line.
  vi.advanceTimersByTime(1500)
  expect(reportAudioDiagnostic).not.toHaveBeenCalled()

  state.recordingState = 'RECORDING'
  // The timer of the start has fired and does not repeat, so the recording has to arm a new one.
  microphone.armMacVoiceMicFirstPcmTimer('recording_start')
  vi.advanceTimersByTime(1500)
  expect(reportAudioDiagnostic).toHaveBeenCalledExactlyOnceWith(
    'mac_voice_mic_first_pcm_timeout',
    expect.objectContaining({ trigger: 'recording_start', start_sample_rate: 16_000 }),
  )
  // Once a chunk has been seen, arming sets no timer, and the count of reports stays at one.
  desktop.helper.push(1)
  microphone.armMacVoiceMicFirstPcmTimer('recording_resume')
  vi.advanceTimersByTime(1500)
  expect(reportAudioDiagnostic).toHaveBeenCalledOnce()
})
