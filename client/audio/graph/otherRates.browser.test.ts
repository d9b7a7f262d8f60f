/*
 * Records from fake WAV microphones while a 16 kHz context refuses to take a stream, as a browser
 * does that can't join different rates. In both capture modes the frames must still arrive at 16
 * kHz, with the right pitch and loudness. Switching to a 13 kHz tone then checks that sound above
 * the 8 kHz limit is filtered out instead of folding down to 16 - 13 = 3 kHz.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useUserConfigStore } from '@/core/deviceSettings'
import { connectPort } from '@/core/port'
import { workletOwnerPort } from '../ports'
import { computePcmVolumeLevel } from '../pcm/samples'
import { useAudioStreamStore } from '../store'
import { createToneWav, installWavDevices, type WavDevices } from '../testing/wavDevices'
import type { RealtimePcmCaptureMode } from '../types'

const RATE = 16_000
const SPEECH = { deviceId: 'speech', label: 'Speech', wav: createToneWav(1000, 0.25) }
/** Above what 16 kHz can hold: it must not come back as another tone. */
const HISS = { deviceId: 'hiss', label: 'Hiss', wav: createToneWav(13_000, 0.25) }
const SPEECH_LEVEL = 53

setActivePinia(createPinia())
const store = useAudioStreamStore()
let devices: WavDevices

beforeEach(() => {
  useUserConfigStore().saveMicrophoneDeviceId(null)
  devices = installWavDevices([SPEECH, HISS])
  // The real method is kept before the spy replaces it, so contexts of other rates can still be
  // served by it.
  const { createMediaStreamSource } = AudioContext.prototype
  vi.spyOn(AudioContext.prototype, 'createMediaStreamSource').mockImplementation(function (
    this: AudioContext,
    stream,
  ) {
    if (this.sampleRate === RATE) throw new DOMException('different sample-rate', 'NotSupportedError')
    return createMediaStreamSource.call(this, stream)
  })
})
afterEach(async () => {
  store.cleanup()
  vi.restoreAllMocks()
  // The port outlives a single test, so the mock of the last one is replaced by an owner that
  // attaches nothing.
  connectPort(workletOwnerPort, { attachAudioWorkletPort: () => null })
  await devices.remove()
})

/** Of a pure tone, by how often it rises through zero. */
function pitchOf(samples: number[]): number {
  // The first sample has no predecessor, and comparing undefined with zero is false, so it never
  // counts. In 8192 samples a 1000 Hz tone rises 512 times: 512 * 16000 / 8192 = 1000.
  const rises = samples.filter((sample, index) => sample >= 0 && samples[index - 1]! < 0).length
  return (rises * RATE) / samples.length
}

it.each<RealtimePcmCaptureMode>(['legacy', 'stable_v1'])(
  'captures for a %s task where a graph takes no stream of another rate',
  async (mode) => {
    const attachAudioWorkletPort = vi.fn(() => 9)
    connectPort(workletOwnerPort, { attachAudioWorkletPort })
    store.setRealtimePcmCaptureMode(mode)
    await store.initialize()
    await store.startRecording()
    let frames: Int16Array[] = []
    store.setAudioDataListener((samples) => frames.push(samples))
    const hear = async (): Promise<number[]> => {
      frames = []
      await vi.waitFor(() => expect(frames.length).toBeGreaterThanOrEqual(6), { timeout: 8000 })
      expect(frames.every(({ length }) => length === 2048)).toBe(true)
      // The first two frames are left out, since they may still hold sound from before the start
      // or the switch. Four frames of 2048 make 8192 samples.
      return frames.slice(2, 6).flatMap((samples) => [...samples])
    }

    const speech = await hear()
    expect(Math.abs(pitchOf(speech) - 1000)).toBeLessThan(20)
    expect(Math.abs(computePcmVolumeLevel(Int16Array.from(speech)) - SPEECH_LEVEL)).toBeLessThan(4)
    expect(store.getMicrophoneVolume).toBeGreaterThan(0)
    expect(attachAudioWorkletPort).not.toHaveBeenCalled()

    await store.selectMicrophone('hiss')
    // A folded tone would be about as loud as the speech. The bound of 53 / 20 = 2.65 allows only
    // a faint remainder.
    expect(computePcmVolumeLevel(Int16Array.from(await hear()))).toBeLessThan(SPEECH_LEVEL / 20)
  },
)
