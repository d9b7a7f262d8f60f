/*
 * Runs the store's initialization twice with a stubbed device list, first empty and then with one
 * microphone that is switched off. The obstacle left by the first failure must be gone after the
 * second run.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, it, vi } from 'vitest'
import { useUserConfigStore } from '@/core/deviceSettings'
import { useAudioStreamStore } from '../store'

afterEach(() => vi.unstubAllGlobals())

it('names no missing microphone once there is one that the user has switched off', async () => {
  // The stub returns this same array each time, so the later push is enough to make a microphone
  // appear.
  const devices: Partial<MediaDeviceInfo>[] = []
  const mediaDevices = { enumerateDevices: async () => devices, addEventListener: vi.fn() }
  vi.stubGlobal('navigator', { userAgent: navigator.userAgent, mediaDevices })
  setActivePinia(createPinia())
  const store = useAudioStreamStore()
  await expect(store.initialize()).rejects.toThrow('no microphone found')

  devices.push({ deviceId: 'mine', kind: 'audioinput', label: 'Mine' })
  useUserConfigStore().setPreferredMicrophoneEnabled(false)
  await store.initialize()
  expect([store.getDeviceState, store.microphoneObstacle]).toEqual(['NO_DEVICE', null])
})
