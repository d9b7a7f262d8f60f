import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useCaptions } from './useCaptions'

it('rotates while it is seen, stands still for a notice, and then begins anew', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const texts = ref(['a', 'b', 'c'])
  const isActive = ref(true)
  const scope = effectScope()
  const captions = scope.run(() => useCaptions({ texts: () => texts.value, isActive: () => isActive.value }))!
  async function after(ms: number): Promise<string> {
    await vi.advanceTimersByTimeAsync(ms)
    return captions.value.map(({ text }) => text).join()
  }
  expect([await after(4999), await after(1), await after(100)]).toEqual(['a', '', 'b'])
  isActive.value = false
  expect(await after(60_000)).toBe('b')
  isActive.value = true
  texts.value = ['notice']
  expect([await after(0), await after(60_000)]).toEqual(['notice', 'notice'])
  texts.value = ['a', 'b', 'c']
  expect([await after(0), await after(3 * 5100)]).toEqual(['a', 'a'])
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})
