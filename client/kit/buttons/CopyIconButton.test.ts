/*
 * Mounts the button with a copy handler that succeeds twice and then fails, and moves fake time to
 * see how long the tick stays.
 */
import { expect, it, vi } from 'vitest'
import { createApp, h } from 'vue'
import CopyIconButton from './CopyIconButton.vue'

it('shows the tick until 1.5 s after the latest copy', async () => {
  vi.useFakeTimers()
  const answers = [true, true, false]
  const host = document.createElement('div')
  const app = createApp({ render: () => h(CopyIconButton, { onCopy: async () => answers.shift()! }) })
  app.mount(host)
  const button = host.querySelector('button')!
  const isTicked = async (afterMs: number): Promise<boolean> => {
    await vi.advanceTimersByTimeAsync(afterMs)
    return button.classList.contains('copy-icon-button--copied')
  }
  button.click()
  expect(await isTicked(1000)).toBe(true)
  button.click()
  // The second press at 1000 ms moves the end from 1500 to 2500: still ticked at 2400, gone at
  // 2600.
  expect([await isTicked(1400), await isTicked(200)]).toEqual([true, false])
  button.click()
  expect(await isTicked(10)).toBe(false)
  app.unmount()
  vi.useRealTimers()
})
