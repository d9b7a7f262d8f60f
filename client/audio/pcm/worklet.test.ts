// @vitest-environment node
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ensureRealtimePcmCaptureWorklet } from './worklet'

// Only its presence matters here: the loader asks whether the global exists and never makes a
// node.
beforeEach(() => vi.stubGlobal('AudioWorkletNode', vi.fn()))
afterEach(() => vi.unstubAllGlobals())

const contextWith = (addModule: () => Promise<void>): BaseAudioContext =>
  ({ audioWorklet: { addModule } }) as unknown as BaseAudioContext

it('loads the processor once into a context, and again after a failure', async () => {
  // Only the first call is rejected; later ones use the resolving function.
  const addModule = vi.fn(async () => {}).mockRejectedValueOnce(new Error('offline'))
  const context = contextWith(addModule)
  await expect(ensureRealtimePcmCaptureWorklet(context)).rejects.toThrow('offline')
  await Promise.all([ensureRealtimePcmCaptureWorklet(context), ensureRealtimePcmCaptureWorklet(context)])
  // One call for the failure and one shared by the parallel pair.
  expect(addModule).toHaveBeenCalledTimes(2)

  // Loads are remembered by context, so another context needs a call of its own.
  await ensureRealtimePcmCaptureWorklet(contextWith(addModule))
  expect(addModule).toHaveBeenCalledTimes(3)
})

// AudioWorkletNode is stubbed here too, so the refusal comes from the context's missing
// audioWorklet.
it('fails where there is no audio thread to run on', async () => {
  await expect(ensureRealtimePcmCaptureWorklet({} as BaseAudioContext)).rejects.toThrow('AudioWorklet')
})
