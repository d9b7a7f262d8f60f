/*
 * Checks how events of the phone's microphone change the capture state and when the user is told
 * of a conflict. The fake session hands its subscriber to the test, which then plays the phone by
 * calling `capture`, `route` and `state` on it. State and capture are built anew before each test,
 * and the platform is chosen through `window.Capacitor`.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { connectPort } from '@/core/port'
import { AUDIO_CONFLICT_EVENT } from '../../../health/conflict'
import { createCaptureState, type CaptureState } from '../../../state'
import { phoneAudioPort } from '../../port'
import type { MobileAudioSession, MobileAudioSubscriber } from '../../types'
import type { NativeCapture } from '../../nativeCapture'
import { createNativeCapture } from './nativeCapture'

const reasons: string[] = []
/**
 * Collects the reasons in order, so that a test sees both which conflicts were announced and how
 * many.
 */
const onConflict = (event: Event): void => void reasons.push((event as CustomEvent).detail.reason)
const listeners = { data: vi.fn(), observation: vi.fn(), error: null }
const recoverMicrophone = vi.fn(async () => ({}))
let state: CaptureState
let capture: NativeCapture
let phone: MobileAudioSubscriber

function pretendPhone(platform: 'android' | 'ios'): void {
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => platform }
}

beforeEach(() => {
  setActivePinia(createPinia())
  vi.clearAllMocks()
  reasons.length = 0
  window.addEventListener(AUDIO_CONFLICT_EVENT, onConflict)
  const subscribe = (subscriber: MobileAudioSubscriber) => {
    phone = subscriber
    return () => {}
  }
  const session = { subscribe, recoverMicrophone } as Partial<MobileAudioSession> as MobileAudioSession
  connectPort(phoneAudioPort, { getMobileAudioSession: () => session })
  state = createCaptureState()
  // All three are needed for a frame to reach the data listener: microphone on, native side in
  // charge, and recording.
  Object.assign(state, { microphoneEnabled: true, nativeOwnerActive: true, recordingState: 'RECORDING' })
  capture = createNativeCapture(state, {
    history: { recordVolumeSample: vi.fn() },
    pipeline: { listeners },
    startFailures: { recordState: vi.fn() },
    lists: { getMicrophoneSources: async () => [] },
  })
  // Looks the session up on the port and sets `phone`, so it has to come after the port was
  // connected.
  capture.subscribeNativeMobileCapture()
})
afterEach(() => {
  window.removeEventListener(AUDIO_CONFLICT_EVENT, onConflict)
  // Keeps the platform one test has chosen from reaching the next.
  delete window.Capacitor
})

it('passes frames and the chosen route on', () => {
  const frame = { captureId: 'c', capturedAt: 12, sampleRate: 16_000, channels: 1, level: 30, pcmBase64: '' }
  const samples = new Int16Array(2048)
  phone.capture({ ...frame, sequence: 4 }, samples)
  expect(listeners.data).toHaveBeenCalledExactlyOnceWith(
    samples,
    expect.objectContaining({ source: 'native_mobile_mic', captureSequence: 4, captureAudioTimeMs: 12 }),
  )
  expect(state.microphoneVolume).toBe(30)

  // The name comes from the first input, and the selected device 7 becomes the id
  // `mobile-native:7`. The choice is taken over because no switch is under way.
  phone.route({ inputs: [{ name: 'Buds' }], selection: { kind: 'device', id: '7' } })
  expect(state).toMatchObject({ currentActualDeviceName: 'Buds', currentMicrophoneId: 'mobile-native:7' })
})

describe('an interruption', () => {
  it('needs the user once on Android, until the phone is ready', () => {
    pretendPhone('android')
    const failed = { state: 'failed', errorCode: 'interruption_requires_resume' } as const
    phone.state(failed)
    // The repeated failure finds the resume already asked for, so it sets the error state again
    // but announces no second conflict.
    phone.state(failed)
    expect([reasons, state.deviceState]).toEqual([['audio_input_interrupted'], 'ERROR'])
    phone.state({ state: 'ready' })
    expect(state).toMatchObject({ needsResume: false, deviceState: 'READY' })
  })

  it('ends on an iPhone only with the event of the same number', () => {
    pretendPhone('ios')
    // Starting from READY makes it visible that the events without the right number change
    // nothing.
    state.deviceState = 'READY'
    phone.state({ state: 'interrupted', interruptionId: 'a' })
    // While `a` is pending, a failure without a number is swallowed, and so is the one numbered
    // `b`.
    phone.state({ state: 'failed' })
    phone.state({ state: 'failed', interruptionId: 'b' })
    expect(state).toMatchObject({ pendingInterruptionId: 'a', deviceState: 'READY' })
    // The matching number ends the wait, and the timeout is announced with a reason of its own.
    phone.state({ state: 'failed', interruptionId: 'a', errorCode: 'interruption_timeout' })
    expect(state).toMatchObject({ pendingInterruptionId: null, deviceState: 'ERROR' })
    expect(reasons).toEqual(['audio_input_interrupted_timeout'])
  })

  it('is over when the microphone was opened again, and fails with a text for the user', async () => {
    state.needsResume = true
    // The first try fails and leaves the resume outstanding, so the second tries again and
    // succeeds. The third finds nothing to recover, which makes two calls in all.
    recoverMicrophone.mockRejectedValueOnce(new Error('busy'))
    await expect(capture.recoverInterruptedMobileCapture()).rejects.toThrow('Could not start the microphone')
    await capture.recoverInterruptedMobileCapture()
    await capture.recoverInterruptedMobileCapture()
    expect(recoverMicrophone).toHaveBeenCalledTimes(2)
    expect(state).toMatchObject({ needsResume: false, deviceState: 'READY' })
  })
})
