/*
 * Checks what is left of a running phone microphone when the phone refuses a change of device.
 * Before each test come fake timers, a fresh store and an interval that lets the fake microphone
 * speak every 128 ms. The tests register refusals, choose another device, and then compare the
 * store with the fake's capture. The installed phone is shared by all tests, so its call list is
 * emptied before each.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useUserConfigStore } from '@/core/deviceSettings'
import { NATIVE_FEATURE } from '@/core/platform'
import { connectNativeAudio } from '../phone/native/connect'
import { nativeError } from '../../../local/phone/fakePlugin'
import { installPhone, removePhone } from '../phone/testing'
import { useAudioStreamStore } from '../store'

const BUDS = 'mobile-native:7'
const PHONE = 'mobile-native:phone'
const FRAME_MS = 128

// The page has one session, which keeps the phone that it was opened with.
const phone = installPhone('android', [NATIVE_FEATURE.MOBILE_NATIVE_AUDIO])
const microphone = phone.mobileAudio
connectNativeAudio()
let store: ReturnType<typeof useAudioStreamStore>
let speech: ReturnType<typeof setInterval>

// The fake timers must come first: the store's timers and the speaking interval then run on the
// clock that the tests advance.
beforeEach(() => {
  vi.useFakeTimers()
  microphone.calls.length = 0
  setActivePinia(createPinia())
  store = useAudioStreamStore()
  speech = setInterval(() => microphone.speak(1), FRAME_MS)
})
// The two seconds let timers started by the cleanup run out before the real clock returns.
afterEach(async () => {
  clearInterval(speech)
  store.cleanup()
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
})
afterAll(() => removePhone(phone))

function refuse(method: 'selectDevice' | 'startCapture', code: string, times: number): void {
  for (let i = 0; i < times; i++) microphone.refuse(method, nativeError(code))
}

/**
 * The catch is attached before time moves, so a refusal becomes a message and not an unhandled
 * rejection. Awaiting the choice first would hang on waits that need the fake clock.
 */
async function choose(deviceId: string | null): Promise<string> {
  const choice = store.selectMicrophone(deviceId).catch((error: Error) => error.message)
  await vi.advanceTimersByTimeAsync(5000)
  return await choice
}

const REFUSED = expect.stringContaining('Could not switch to the selected audio device')

it.each([
  ['idle', PHONE, 1],
  ['idle', PHONE, 2],
  ['idle', null, 2],
  ['recording', PHONE, 2],
  ['recording', null, 2],
])('keeps what delivers: %s, from %s, refused %i times', async (activity, running, times) => {
  await store.toggleMicrophone(true, running)
  if (activity === 'recording') await store.startRecording()
  refuse('selectDevice', 'native_audio_select_failed', times)
  expect(await choose(BUDS)).toEqual(REFUSED)
  expect(store.getAudioState).toMatchObject({
    microphoneEnabled: true,
    currentMicrophoneId: running,
    deviceState: 'READY',
  })
  expect(useUserConfigStore().getCachedMicrophoneDeviceId()).toBe(running)

  // The idle rows start recording only now, so every row ends with a recording that must still
  // hear the microphone.
  if (activity === 'idle') await store.startRecording()
  const hear = vi.fn()
  store.setAudioDataListener(hear)
  await vi.advanceTimersByTimeAsync(FRAME_MS)
  expect(hear).toHaveBeenCalledOnce()
})

it('really closes a microphone that fell silent, and opens the one before anew', async () => {
  await store.toggleMicrophone(true, PHONE)
  // Without the interval no more frames arrive, which makes the running microphone a silent one.
  clearInterval(speech)
  refuse('selectDevice', 'native_audio_select_failed', 1)
  expect(await choose(BUDS)).toEqual(REFUSED)
  // One start came from the toggle, the second from opening the earlier microphone again.
  expect([store.getAudioState.microphoneEnabled, microphone.callsOf('startCapture').length]).toEqual([
    true,
    2,
  ])

  refuse('selectDevice', 'native_audio_select_failed', 1)
  // With the way back refused too, nothing is left running and the microphone must show as off.
  refuse('startCapture', 'native_audio_capture_failed', 2)
  expect(await choose(BUDS)).toEqual(REFUSED)
  expect([store.getAudioState.microphoneEnabled, microphone.capture]).toEqual([false, null])
})
