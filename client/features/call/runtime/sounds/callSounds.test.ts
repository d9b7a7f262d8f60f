/*
 * Checks what is still heard after the sounds of a call are disposed of: a hang-up plays out, a
 * ring stops. The context must outlast the sound and close afterwards.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { installFakeDevices } from '../../testing/fakeDevices'
import { createCallSounds } from './callSounds'

const SOUND = { length: 1, sampleRate: 1, getChannelData: () => [0] }

it.each([
  ['the sound of a hang-up to its end', false],
  ['no ring', true],
])('plays %s once the screen of the call has gone', async (_what, isRinging) => {
  vi.useFakeTimers()
  const { openContexts } = installFakeDevices()
  vi.stubGlobal('fetch', async () => new Response(''))
  onTestFinished(() => void (vi.useRealTimers(), vi.unstubAllGlobals()))
  const sounds = createCallSounds({
    output: () => '',
    playbackContext: () => undefined,
    switching: () => null,
  })
  sounds.unlock()
  const context = openContexts(48_000)[0]!
  // Kept so that the replacement can still make the fake's own source and only add a `stop` that
  // is counted.
  const { createBufferSource } = context
  const stop = vi.fn<() => void>()
  Object.assign(context, {
    decodeAudioData: async () => SOUND,
    createBufferSource: () => Object.assign(createBufferSource.call(context), { stop }),
  })
  sounds.connected()
  sounds.ended()
  // Each sound cancels the one before while all are still loading, so just the last is scheduled.
  sounds.waiting(isRinging)
  await vi.advanceTimersByTimeAsync(10)
  expect(context.scheduled).toHaveLength(1)

  sounds.dispose()
  sounds.reset()
  await vi.advanceTimersByTimeAsync(1000)
  // The context closes 1500 ms after `dispose`: still running after one second, closed after two.
  expect([stop.mock.calls.length, context.state]).toEqual([isRinging ? 1 : 0, 'running'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(context.state).toBe('closed')
})
