/*
 * Records through the audio stream store from the browser's own input and measures the loudness of
 * what reaches the listener. The listener and capture mode are set before recording starts, and
 * cleanup has to bring the store's state back to idle.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useAudioStreamStore } from './store'
import { computePcmVolumeLevel } from './pcm/samples'

it('hears the microphone that the browser itself offers', async () => {
  setActivePinia(createPinia())
  const store = useAudioStreamStore()
  const levels: number[] = []
  store.setAudioDataListener((samples) => levels.push(computePcmVolumeLevel(samples)))
  store.setRealtimePcmCaptureMode('stable_v1')
  await store.initialize()
  await store.startRecording()
  // The leading 0 keeps the maximum finite while no samples have come yet.
  await vi.waitFor(() => expect(Math.max(0, ...levels)).toBeGreaterThan(2), { timeout: 5000 })

  expect(store.microphoneSources.length).toBeGreaterThan(0)
  expect(store.speakerSources[0]).toMatchObject({ deviceId: 'default' })
  store.cleanup()
  expect(store.getAudioState).toMatchObject({ deviceState: 'NO_DEVICE', recordingState: 'IDLE', volume: 0 })
})
