/*
 * Mounts the intro's start with pictures that never load, and moves fake time past its deadline.
 * It then hides and shows the page again to see that the sound isn't played twice.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { useIntroStart } from './useIntroStart'

vi.mock('../../content/media', () => ({
  INTRO_SOUND_URL: '',
  // Never settles, so only the deadline can start the intro.
  preloadIntroImages: () => new Promise(() => {}),
}))

it('starts without pictures that stall, and sounds only the first time', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const isShown = ref(true)
  let started = ref(false)
  const app = createApp({
    setup: () => void (started = useIntroStart(() => isShown.value)),
    render: () => null,
  })
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())

  // The deadline is 1500 ms: at 1400 nothing has started, and at 1600 the animation frame after it
  // has run too.
  await vi.advanceTimersByTimeAsync(1400)
  expect(started.value).toBe(false)
  await vi.advanceTimersByTimeAsync(200)
  expect(started.value).toBe(true)
  for (const shown of [false, true]) {
    isShown.value = shown
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(play).toHaveBeenCalledOnce()
})
