/*
 * Runs the audio store with a fake desktop that supplies a WAV file, and with no microphones
 * installed. The file must appear as the only microphone, be heard in two recordings in a row, and
 * cause no device request. The stream helpers are then checked directly.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { useAudioStreamStore } from './store'
import { getDesktopHarnessAudioStream, isDesktopHarnessAudioStream } from './pcm/harnessAudio'
import { computePcmVolumeLevel } from './pcm/samples'
import { isLiveStream, stopStream } from './streams'
import { installFakeDesktop } from './testing/fakeDesktop'
import { createToneWav, installWavDevices } from './testing/wavDevices'

const desktop = installFakeDesktop('darwin', {
  getDesktopHarnessConfig: async () => ({
    enabled: true,
    audioFileConfigured: true,
    audioFileName: 'talk.wav',
  }),
  getDesktopHarnessAudioFile: async () => ({
    fileName: 'talk.wav',
    mimeType: 'audio/wav',
    data: new Uint8Array(createToneWav(440, 0.25)),
  }),
})
const devices = installWavDevices([])

afterEach(async () => {
  sessionStorage.clear()
  desktop.remove()
  await devices.remove()
})

it('records the configured file from its start, in place of any microphone', async () => {
  // Set before the store is created and initialized, so that the harness mode is already on when
  // the sources are listed.
  sessionStorage.setItem('__rovuze_harness_mode__', 'true')
  setActivePinia(createPinia())
  const store = useAudioStreamStore()
  let level = 0
  store.setAudioDataListener((samples) => (level = computePcmVolumeLevel(samples)))
  await store.initialize()
  expect(store.microphoneSources.map(({ label }) => label)).toEqual(['Desktop harness audio: talk.wav'])

  for (const _take of [1, 2]) {
    await store.startRecording()
    await vi.waitFor(() => expect(level).toBeGreaterThan(45), { timeout: 3000, interval: 10 })
    store.stopRecording()
    // Without this reset the level of the first take would satisfy the wait of the second, even if
    // that one stayed silent.
    level = 0
  }
  expect(devices.requests).toEqual([])

  // A stopped stream can't be started again, so asking once more has to yield one with live
  // tracks.
  stopStream(await getDesktopHarnessAudioStream())
  expect(isLiveStream(await getDesktopHarnessAudioStream())).toBe(true)
  store.cleanup()
  expect(isDesktopHarnessAudioStream(new MediaStream())).toBe(false)
})
