/*
 * Checks that the voice preview and the recorded sample both follow a pause or start made on the
 * audio element itself, as a headset would do. Each is started through its own toggle, then the
 * element is driven directly and the shown state is awaited.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { createSamplePlayback } from '../clone/recorder/samplePlayback'
import { toneClip } from '../player/testing/toneClip'
import { useVoicePreview } from '../settings/useVoicePreview'

/**
 * Long enough not to end by itself during the checks.
 */
const LONG_CLIP = `data:audio/wav;base64,${toneClip(5000)}`

const scope = effectScope()
afterEach(() => {
  scope.stop()
  vi.restoreAllMocks()
})

it('shows what a headset does to a preview', async () => {
  // The spy still plays; its recorded contexts give access to the element that played last.
  const started = vi.spyOn(HTMLMediaElement.prototype, 'play')
  const element = () => started.mock.contexts.at(-1) as HTMLMediaElement
  const voices = scope.run(() => useVoicePreview('[Test]'))!
  await voices.toggle('ann', LONG_CLIP)
  expect(voices.current.value?.key).toBe('ann')
  element().pause()
  // The browser fires the pause event later, so the state has to be polled.
  await expect.poll(() => voices.current.value).toBeUndefined()

  const options = { audioUrl: ref(LONG_CLIP), lengthMs: ref(5000), onFailed: vi.fn() }
  const sample = scope.run(() => createSamplePlayback(options))!
  await sample.togglePlayback()
  element().pause()
  await expect.poll(() => sample.isPlaying.value).toBe(false)
  await element().play()
  await expect.poll(() => sample.isPlaying.value).toBe(true)
  sample.stopPlayback()
  expect(options.onFailed).not.toHaveBeenCalled()
})
