/*
 * Checks in which combinations of sound sources a changed setting reopens the capture. A fake
 * audio store supplies the sources and counts the calls, while the settings store is real.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { useAdvancedAudio } from './useAdvancedAudio'

/**
 * Hoisted, because vi.mock is moved above the imports and its factory needs this object.
 */
const audio = vi.hoisted(() => ({
  getAudioSourceState: { microphoneEnabled: false, systemEnabled: false },
  forceReinitializeAudioStream: vi.fn(),
}))
vi.mock('@/audio', () => ({ useAudioStreamStore: () => audio }))
vi.mock('@/kit/toast', () => ({ toast: { success: vi.fn() } }))

it.each([
  ['setVoiceProcessing', true, false, 1],
  ['setVoiceProcessing', true, true, 0],
  ['setVoiceProcessing', false, false, 0],
  ['setExcludeSelf', true, true, 1],
  ['setExcludeSelf', false, true, 1],
  ['setExcludeSelf', true, false, 0],
] as const)(
  '%s with microphone %s and computer sound %s interrupts the capture %d times',
  async (change, microphoneEnabled, systemEnabled, times) => {
    setActivePinia(createPinia())
    audio.getAudioSourceState = { microphoneEnabled, systemEnabled }
    // The fake is shared by all rows, so earlier calls must not count.
    audio.forceReinitializeAudioStream.mockClear()
    await useAdvancedAudio()[change](true)
    expect(audio.forceReinitializeAudioStream).toHaveBeenCalledTimes(times)
  },
)
