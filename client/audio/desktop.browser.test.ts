/*
 * Runs the whole store in a real browser against a fake desktop and devices that play generated
 * tones. Tests push samples through the fake helper, end it or let requests fail, then look at the
 * state and at the source and mean of the frames that reach the listener. The Windows tests deal
 * with the mix and its other route, the macOS ones with the voice microphone and the relay device.
 * Each test has to end with no live track and no running helper.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { useUserConfigStore } from '@/core/deviceSettings'
import { connectPort } from '@/core/port'
import { workletOwnerPort } from './ports'
import { useAudioStreamStore } from './store'
import type { AudioFrameMeta } from './types'
import { installFakeDesktop, type FakeDesktop } from './testing/fakeDesktop'
import { createToneWav, installWavDevices, type WavDevices } from './testing/wavDevices'

const MICROPHONE = { deviceId: 'mic', label: 'Microphone', wav: createToneWav(440, 0.1) }
/**
 * The two spaces and the capitals are deliberate: the desktop reports this device in another
 * spelling, and it has to be found all the same.
 */
const RELAY = { deviceId: 'relay', label: 'Rovuze  Relay', wav: createToneWav(880, 0.25) }

let devices: WavDevices
let desktop: FakeDesktop
let store: ReturnType<typeof useAudioStreamStore>
let frames: { mean: number; meta: AudioFrameMeta }[]

/**
 * The desktop is installed before the store is created, so the store finds it from the start. The
 * members replace single functions of the fake.
 */
function open(platform: 'darwin' | 'win32', members?: Parameters<typeof installFakeDesktop>[1]): void {
  desktop = installFakeDesktop(platform, members)
  store = useAudioStreamStore()
  store.setRealtimePcmCaptureMode('stable_v1')
  store.setAudioDataListener((samples, meta) => {
    // Pushed samples of one constant value show up as the mean, while a tone that swings around
    // zero adds little to it. This tells the computer's sound from the microphone's.
    frames.push({ mean: samples.reduce((sum, sample) => sum + sample, 0) / samples.length, meta })
  })
}

async function collectFrames(count = 3): Promise<typeof frames> {
  // Frames from before the call are dropped, so what is returned shows the source in use now and
  // not the one before a switch.
  frames = []
  await vi.waitFor(() => expect(frames.length).toBeGreaterThanOrEqual(count), { timeout: 4000, interval: 20 })
  return frames
}

beforeEach(() => {
  // A fresh store for each test, so no state is carried over.
  setActivePinia(createPinia())
  devices = installWavDevices([MICROPHONE, RELAY])
  frames = []
  const config = useUserConfigStore()
  // All three routes are wanted by default; a test that needs another one switches its setting off
  // before opening.
  config.setWindowsSystemAudioExcludeSelfEnabled(true)
  config.setNativeMacVoiceMicEnabled(true)
  config.setPreferredDesktopSystemEnabled(true)
})

afterEach(async () => {
  store.cleanup()
  const isReleased = (): void => {
    expect([devices.liveTracks(), desktop.helper.running]).toEqual([[], false])
  }
  // Releasing goes on after the cleanup has returned, hence the wait. The fakes are removed even
  // if it fails, or one leaking test would spoil those after it.
  await vi.waitFor(isReleased).finally(async () => {
    connectPort(workletOwnerPort, { attachAudioWorkletPort: () => null })
    desktop.remove()
    await devices.remove()
  })
})

describe('Windows', () => {
  // The older "mandatory" form in which Chromium takes a desktop source. Equal minimum and maximum
  // fix the picture at 1280 by 720.
  const screen = { mandatory: { chromeMediaSource: 'desktop', chromeMediaSourceId: 'screen:0' } } as const
  const size = { minWidth: 1280, maxWidth: 1280, minHeight: 720, maxHeight: 720 }
  const constraints = { audio: screen, video: { mandatory: { ...screen.mandatory, ...size } } }

  it('adds the computer to the microphone on the page, though a worker would take the frames', async () => {
    // A port that would accept the frames, so that it being left alone is the store's decision.
    const attachAudioWorkletPort = vi.fn(() => 9)
    connectPort(workletOwnerPort, { attachAudioWorkletPort })
    open('win32')
    await store.initialize()
    await store.startRecording()
    expect(store.getAudioState).toMatchObject({
      currentSourceType: 'mixed',
      currentSystemAudioSourceType: 'desktop-desktop-excluding-self',
      nativeWindowsSystemAudioActive: true,
    })

    desktop.helper.push(4000, 20_000)
    const mixed = await collectFrames()
    expect(mixed.at(-1)!.meta.source).toBe('web_audio_mixed_windows_system')
    // A precision of -2.5 allows a difference of 10^2.5 / 2, about 158. A mean from roughly 3842
    // to 4158 passes, which leaves room for the microphone's share in the mix.
    expect(mixed.at(-1)!.mean).toBeCloseTo(4000, -2.5)
    expect(attachAudioWorkletPort).not.toHaveBeenCalled()

    await store.toggleSystem(false)
    // With the computer gone the microphone no longer has to be mixed on the page, and the worker
    // gets its frames.
    expect(attachAudioWorkletPort).toHaveBeenCalledOnce()
  })

  it('shows how loud the microphone is beside the computer, and the louder of both for the mix', async () => {
    open('win32')
    await store.initialize()
    desktop.helper.push(0)
    await vi.waitFor(() => expect(store.getMicrophoneVolume).toBeGreaterThan(0))
    // The computer is silent here, so the current volume can only come from the microphone.
    expect([store.getSystemVolume, store.getCurrentVolume > 0]).toEqual([0, true])

    desktop.helper.push(20_000)
    // A level of 20000 already reads as 100, and the mix shows this louder value instead of an
    // average.
    await vi.waitFor(() => expect(store.getCurrentVolume).toBe(100))
    expect(store.getSystemVolume).toBe(100)
    expect(store.getMicrophoneVolume).toBeLessThan(100)
  })

  it('opens no computer sound for a device change that waited behind its refusal', async () => {
    let refuse = (): void => {}
    const prompt = new Promise<never>((_resolve, reject) => {
      refuse = () => reject(new DOMException('Permission denied', 'NotAllowedError'))
    })
    // Only the first request hangs. A second one would succeed, so a wrongly repeated attempt
    // would show both in the call count and as enabled system audio.
    const getSystemAudio = vi.fn(async () => constraints).mockReturnValueOnce(prompt)
    // Without the helper the computer's sound has to come through the request that this test
    // controls. The next setting keeps the initialisation from making that request itself.
    useUserConfigStore().setWindowsSystemAudioExcludeSelfEnabled(false)
    useUserConfigStore().setPreferredDesktopSystemEnabled(false)
    open('win32', { getSystemAudio })
    await store.initialize()
    const enabling = store.toggleSystem(true)
    await vi.waitFor(() => expect(getSystemAudio).toHaveBeenCalledOnce())
    // Asked for while the prompt is still open, so it has to wait. It must not take the computer
    // for enabled just because that had been attempted.
    const following = store.toggleMicrophone(true, null, false, true, 'microphone_on', 'device_change')
    refuse()
    await expect(enabling).rejects.toThrow()
    await following

    expect(store.getAudioState).toMatchObject({ systemEnabled: false, currentSourceType: 'microphone' })
    expect(getSystemAudio).toHaveBeenCalledOnce()
  })

  it('says that the computer can’t be heard at the start, and hears the microphone all the same', async () => {
    const getSystemAudio = () => Promise.reject(new DOMException('Permission denied', 'NotAllowedError'))
    useUserConfigStore().setWindowsSystemAudioExcludeSelfEnabled(false)
    open('win32', { getSystemAudio })
    // The error reaches the caller, yet the store is left ready with the microphone alone.
    await expect(store.initialize()).rejects.toThrow()
    expect(store.getAudioState).toMatchObject({ systemEnabled: false, currentSourceType: 'microphone' })
    expect(store.getDeviceState).toBe('READY')
  })

  it('takes another route for the mix when the helper dies', async () => {
    const getSystemAudio = vi.fn(async () => constraints)
    open('win32', { getSystemAudio })
    await store.initialize()
    await store.startRecording()
    desktop.helper.die()
    // The name without the "excluding-self" ending shows that the ordinary desktop capture has
    // taken over.
    await vi.waitFor(() => expect(store.getCurrentSystemAudioSourceType).toBe('desktop-desktop'))
    await vi.waitFor(() => expect(store.getDeviceState).toBe('READY'))

    expect((await collectFrames()).at(-1)!.meta.source).toBe('web_audio')
    expect(store.nativeWindowsSystemAudioActive).toBe(false)
    // One end of the helper may open the other route just once.
    expect(getSystemAudio).toHaveBeenCalledOnce()
  })

  it('takes another route when the helper ends before the page heard of its start', async () => {
    open('win32', {
      getSystemAudio: async () => constraints,
      startWindowsSystemAudioCaptureExcludingSelf: async () => {
        // The helper is dead before its start is reported, so the answer "started" that follows is
        // out of date and must not make the native capture active.
        desktop.helper.die()
        return { started: true, sampleRate: 16_000, channels: 1, targetProcessId: 7, mode: 'exclude' }
      },
    })
    await store.initialize()
    expect(store.getAudioState).toMatchObject({
      deviceState: 'READY',
      nativeWindowsSystemAudioActive: false,
      currentSystemAudioSourceType: 'desktop-desktop',
    })
  })

  it.each(['route', 'capture node'])(
    'does not leave a task silent when the other %s fails at first',
    async (part) => {
      const getSystemAudio = vi.fn(async () => constraints)
      open('win32', { getSystemAudio })
      await store.initialize()
      await store.startRecording()
      // Faked only after the start, which needs real time. Just the timers are replaced, so that
      // the pause before another attempt can be skipped.
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
      // With the computer as the only source the frames come straight from the helper, as the next
      // check shows.
      await store.toggleMicrophone(false)
      desktop.helper.push(4000)
      expect(frames.at(-1)!.meta.source).toBe('native_windows_system')

      const failure = new Error(`no ${part}`)
      const addModule = vi.spyOn(AudioWorklet.prototype, 'addModule')
      // Just the first attempt fails, either at asking for the stream or at loading the worklet
      // module; the one after it can succeed.
      if (part === 'route') getSystemAudio.mockRejectedValueOnce(failure)
      else addModule.mockRejectedValueOnce(failure)
      desktop.helper.broken = true
      desktop.helper.die()
      await vi.waitFor(() =>
        expect((part === 'route' ? getSystemAudio : addModule).mock.calls).toHaveLength(1),
      )
      // Passes the pause after the failed attempt. Real timers have to return before frames are
      // collected, as the audio itself runs in real time.
      await vi.advanceTimersByTimeAsync(3500)
      vi.useRealTimers()
      expect((await collectFrames()).at(-1)!.meta.source).toBe('web_audio')
      // The spy sits on the prototype shared by all contexts and would otherwise reach into later
      // tests.
      addModule.mockRestore()
    },
  )

  it('does not capture the computer after it was switched off while the other route opened', async () => {
    let giveConstraints = (): void => {}
    // Holds the other route open until the test has switched the computer off.
    const waiting = new Promise<void>((resolve) => (giveConstraints = resolve))
    const getSystemAudio = vi.fn(async () => {
      await waiting
      return constraints
    })
    open('win32', { getSystemAudio })
    useUserConfigStore().setPreferredMicrophoneEnabled(false)
    await store.initialize()
    await store.startRecording()
    desktop.helper.push(4000)
    // No microphone is mixed in, so the mean is exactly the pushed value.
    expect(frames.at(-1)).toMatchObject({ mean: 4000, meta: { source: 'native_windows_system' } })

    desktop.helper.die()
    await vi.waitFor(() => expect(getSystemAudio).toHaveBeenCalled())
    await store.toggleSystem(false)
    giveConstraints()
    // The request was already on its way, so one stream does open. What counts is that its tracks
    // are ended afterwards.
    await vi.waitFor(() => expect(devices.openedStreams).toBe(1))
    await vi.waitFor(() => expect(devices.liveTracks()).toEqual([]))
    expect(store.getDeviceState).toBe('NO_DEVICE')
    // The common setup doesn't set this preference, so it is put back here.
    useUserConfigStore().setPreferredMicrophoneEnabled(true)
  })
})

describe('macOS', () => {
  it('records the voice microphone, and the page microphone once that dies', async () => {
    open('darwin')
    await store.initialize()
    expect(store.currentActualDeviceName).toBe('macOS Voice Processing Microphone')
    desktop.helper.push(1000)
    // Before the recording starts, samples move the volume but don't reach the listener.
    expect(frames).toEqual([])
    expect(store.getMicrophoneVolume).toBeGreaterThan(0)

    await store.startRecording()
    desktop.helper.push(1000)
    // The push before the recording was number 1 of the native capture, so this one is number 2
    // there, though it is the first that was captured.
    expect(frames.at(-1)).toMatchObject({
      mean: 1000,
      meta: { source: 'native_mac_mic', captureSequence: 1, nativeCapture: 'one', nativeSequence: 2 },
    })

    desktop.helper.die('device lost')
    expect((await collectFrames()).at(-1)!.meta.source).toBe('web_audio')
    // The helper's own message is kept beside the general reason, so the cause of the change can
    // be shown.
    expect(store.getAudioState).toMatchObject({
      nativeMacVoiceMicActive: false,
      nativeMacVoiceMicFallbackReason: 'stopped',
      nativeMacVoiceMicFallbackMessage: 'device lost',
    })
  })

  it('hears the computer through the relay device, and ends the relay afterwards', async () => {
    const stop = vi.fn(async () => true as const)
    open('darwin', {
      // Differs from the device's label in case and spacing.
      startMacSystemAudioCaptureExcludingSelf: async () => ({ deviceName: 'rovuze relay' }),
      stopMacSystemAudioCaptureExcludingSelf: stop,
    })
    await store.initialize()
    expect(store.getAudioState).toMatchObject({
      currentSourceType: 'mixed',
      currentSystemAudioSourceType: 'desktop-desktop-excluding-self',
      nativeMacVoiceMicFallbackReason: null,
    })
    // The page's microphone and the relay device. The missing fallback reason shows that the voice
    // microphone was not given up because of a failure.
    expect(devices.liveTracks()).toHaveLength(2)
    await store.toggleSystem(false)
    expect(stop).toHaveBeenCalledOnce()
    // Once the computer is off, the native voice microphone takes over again from the page's one.
    expect(store.currentActualDeviceName).toBe('macOS Voice Processing Microphone')
  })
})
