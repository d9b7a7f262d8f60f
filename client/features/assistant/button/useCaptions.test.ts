import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { useCaptions } from './useCaptions'

it('says each caption once while it is seen, then rests, and begins anew after a notice', async () => {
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
  const turns = [await after(0)]
  for (let at = 0; at < 3; at += 1) turns.push(await after(5100))
  expect([...turns, await after(4999), await after(3_600_000 - 4999)]).toEqual(['a', 'b', 'c', 'a', 'a', 'a'])
  expect(vi.getTimerCount()).toBe(0)
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})
