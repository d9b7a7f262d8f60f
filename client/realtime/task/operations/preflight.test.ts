/*
 * Checks that `prepareAudioDevice` judges the device only after `whenInitialized` has resolved.
 */
import { expect, it, vi } from 'vitest'
import { prepareAudioDevice } from './preflight'

it('waits for a microphone that the page is still opening, and opens no second one', async () => {
  let state = 'NO_DEVICE'
  const forceReinitializeAudioStream = vi.fn(async () => false)
  await prepareAudioDevice({
    // A getter, so the state is read afresh after `whenInitialized` changes it.
    get getDeviceState() {
      return state
    },
    async whenInitialized() {
      state = 'READY'
    },
    forceReinitializeAudioStream,
  })
  expect(forceReinitializeAudioStream).not.toHaveBeenCalled()
})
