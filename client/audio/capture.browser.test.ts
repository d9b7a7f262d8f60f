import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { useUserConfigStore } from '@/core/config'
import { useAudioStreamStore, type AudioFrameMeta, type RealtimePcmCaptureMode } from '.'
import { computePcmVolumeLevel } from './pcm'
import { createToneWav, endTrack, installWavDevices, type WavDevices } from './testing/wavDevices'

const QUIET = { deviceId: 'quiet', label: 'Quiet microphone', wav: createToneWav(440, 0.1) }
const LOUD = { deviceId: 'loud', label: 'Loud microphone', wav: createToneWav(880, 0.25) }
/** 300 times the root mean square of a sine of amplitude 0.1 and 0.25. */
const QUIET_LEVEL = 21
const LOUD_LEVEL = 53

type Store = ReturnType<typeof useAudioStreamStore>

interface Frame {
  samples: Int16Array
  meta: AudioFrameMeta
}

/** Frames from now on; the first of a new node may be half silent. */
async function collectFrames(store: Store, count = 3): Promise<Frame[]> {
  const frames: Frame[] = []
  store.setAudioDataListener((samples, meta) => frames.push({ samples, meta }))
  await vi.waitFor(() => expect(frames.length).toBeGreaterThanOrEqual(count), { timeout: 8000, interval: 20 })
  return frames
}

const expectLevel = (frames: Frame[], level: number): void => {
  const measured = computePcmVolumeLevel(frames.at(-1)!.samples)
  expect(Math.abs(measured - level), `level ${measured}`).toBeLessThan(level / 8)
}

async function record(store: Store, mode: RealtimePcmCaptureMode = 'stable_v1'): Promise<void> {
  store.setRealtimePcmCaptureMode(mode)
  await store.initialize()
  await store.startRecording()
}

let devices: WavDevices
// As in the client, one store lives as long as the page.
setActivePinia(createPinia())
const store = useAudioStreamStore()

beforeEach(() => {
  useUserConfigStore().saveMicrophoneDeviceId(null)
  devices = installWavDevices([QUIET, LOUD])
})

afterEach(async () => {
  vi.useRealTimers()
  if (store.getAudioState.systemEnabled) await store.toggleSystem(false)
  store.cleanup()
  await vi.waitFor(() => expect(devices.liveTracks()).toEqual([]))
  await devices.remove()
})

describe.each<RealtimePcmCaptureMode>(['legacy', 'stable_v1'])('capture with a %s node', (mode) => {
  it('delivers the microphone as steady frames of 16 kHz samples', async () => {
    await record(store, mode)
    const frames = await collectFrames(store, 6)

    expect(frames.every(({ samples }) => samples.length === 2048)).toBe(true)
    expect(frames[0]!.meta).toMatchObject({ source: 'web_audio', captureMode: mode })
    const [third, sixth] = [frames[2]!.meta, frames[5]!.meta]
    expect(sixth.captureSequence - third.captureSequence).toBe(3)
    const audioTime = sixth.captureAudioTimeMs! - third.captureAudioTimeMs!
    expect(Math.abs(audioTime - 3 * 128)).toBeLessThan(20)
    expectLevel(frames, QUIET_LEVEL)
    expect(store.getMicrophoneVolume).toBeGreaterThan(0)
  })

  it('drops frames while paused and goes on afterwards', async () => {
    await record(store, mode)
    const frames = await collectFrames(store)
    store.pauseRecording()
    const countAtPause = frames.length
    await new Promise((resolve) => setTimeout(resolve, 300))
    expect(frames).toHaveLength(countAtPause)

    await store.resumeRecording()
    expectLevel(await collectFrames(store), QUIET_LEVEL)
  })
})

describe('devices', () => {
  it('captures from another microphone without a new start', async () => {
    await record(store)
    await collectFrames(store)
    await store.selectMicrophone('loud')

    expectLevel(await collectFrames(store), LOUD_LEVEL)
    expect(store.currentActualDeviceName).toBe('Loud microphone')
    expect(devices.liveTracks()).toHaveLength(1)
  })

  it('goes on with the default microphone when the chosen one is pulled out', async () => {
    await record(store)
    await store.selectMicrophone('loud')
    devices.plugOut('loud')

    expectLevel(await collectFrames(store), QUIET_LEVEL)
    await vi.waitFor(() => expect(store.currentMicrophoneId).toBeNull(), { timeout: 3000 })
    expect(devices.liveTracks()).toHaveLength(1)
  })

  it('stays with the microphone before when the chosen one does not open', async () => {
    await record(store)
    await expect(store.selectMicrophone('gone')).rejects.toThrow('Failed to get microphone audio stream')

    expect(store.getAudioState).toMatchObject({ microphoneEnabled: true, deviceState: 'READY' })
    expectLevel(await collectFrames(store), QUIET_LEVEL)
  })
})

describe('refusals', () => {
  const refusal = new DOMException('Permission denied', 'NotAllowedError')

  it('leaves the microphone off, says why, and opens it once it is allowed', async () => {
    devices.refuseWith = refusal
    await expect(store.initialize()).rejects.toMatchObject({
      name: 'NotAllowedError',
      message: expect.stringContaining('Microphone permission is required'),
    })
    expect(store.getAudioState).toMatchObject({ microphoneEnabled: false, deviceState: 'ERROR' })
    await expect(store.startRecording()).rejects.toMatchObject({
      userMessageKey: 'uiText.audioDeviceNotReady',
    })

    devices.refuseWith = null
    await store.toggleMicrophone(true)
    await store.startRecording()
    expectLevel(await collectFrames(store), QUIET_LEVEL)
  })

  it('tries a broken microphone again until it is back', async () => {
    await record(store)
    await collectFrames(store)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
    devices.refuseWith = new DOMException('Device in use', 'NotReadableError')
    devices.liveTracks().forEach(endTrack)
    await vi.advanceTimersByTimeAsync(20_000)
    expect(store.getIsRecording).toBe(true)
    expect(devices.liveTracks()).toEqual([])

    devices.refuseWith = null
    await vi.advanceTimersByTimeAsync(5000)
    vi.useRealTimers()
    expectLevel(await collectFrames(store), QUIET_LEVEL)
  })
})

describe('shared sound', () => {
  it('is mixed with the microphone, and asked for only once', async () => {
    await record(store)
    devices.sharedSound = LOUD.wav
    await store.toggleSystem(true)
    // Tones of different pitch add up by their energy.
    expectLevel(await collectFrames(store), Math.hypot(QUIET_LEVEL, LOUD_LEVEL))

    await store.toggleMicrophone(false)
    expectLevel(await collectFrames(store), LOUD_LEVEL)
    await store.toggleMicrophone(true)
    expectLevel(await collectFrames(store), Math.hypot(QUIET_LEVEL, LOUD_LEVEL))
    expect(devices.shareRequests).toBe(1)
    expect(store.getAudioState).toMatchObject({
      currentSourceType: 'mixed',
      currentSystemAudioSourceType: 'web-tab',
    })
  })

  it('leaves the task its microphone when the user cancels the picker', async () => {
    await record(store)
    await collectFrames(store)
    await expect(store.toggleSystem(true)).rejects.toThrow()

    expect(store.getAudioState).toMatchObject({ microphoneEnabled: true, systemEnabled: false })
    expectLevel(await collectFrames(store), QUIET_LEVEL)
    expect(devices.shareRequests).toBe(1)
  })

  it('is given up when the user ends it, and the microphone goes on', async () => {
    await record(store)
    devices.sharedSound = LOUD.wav
    await store.toggleSystem(true)
    await collectFrames(store)
    devices.sharedSound = null
    endTrack(devices.liveTracks().find(({ label }) => label === 'Shared tab')!)

    await vi.waitFor(() => expect(store.getAudioState.systemEnabled).toBe(false), { timeout: 3000 })
    expectLevel(await collectFrames(store), QUIET_LEVEL)
    expect(devices.shareRequests).toBe(2)
  })
})

it('closes a microphone that opens only after the clean-up', async () => {
  const opening = store.toggleMicrophone(true)
  await vi.waitFor(() => expect(devices.requests).toHaveLength(1))
  store.cleanup()
  await opening

  expect(devices.liveTracks()).toEqual([])
  expect(store.getDeviceState).toBe('NO_DEVICE')
})
