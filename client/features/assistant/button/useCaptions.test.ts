/*
 * Follows the captions through time, first in the composable alone on a fake clock, then in the
 * mounted button, whose name is compared with its text every 50 ms.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, effectScope, ref } from 'vue'
import { loadLocale } from '@/locales'
import { createAssistantFixture, pass } from '../testing/assistantFixture'
import AIAssistantButton from './AIAssistantButton.vue'
import { useCaptions } from './useCaptions'

it('says each caption once while it is seen, then rests, and begins anew after a notice', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const texts = ref(['a', 'b', 'c'])
  const isActive = ref(true)
  const scope = effectScope()
  const caption = scope.run(() => useCaptions({ texts: () => texts.value, isActive: () => isActive.value }))!
  async function after(ms: number): Promise<string> {
    await vi.advanceTimersByTimeAsync(ms)
    return caption.value
  }
  expect([await after(5099), await after(1)]).toEqual(['a', 'b'])
  isActive.value = false
  // Going inactive clears the interval but leaves `turn` at 1, so the caption stays where it was.
  expect(await after(60_000)).toBe('b')
  isActive.value = true
  // With a single text the first tick gives (0 + 1) % 1 = 0, which ends the interval.
  texts.value = ['notice']
  expect([await after(0), await after(60_000)]).toEqual(['notice', 'notice'])
  texts.value = ['a', 'b', 'c']
  // Advancing by 0 ms lets the watcher run and reset `turn`. The three ticks then give 1, 2 and (2
  // + 1) % 3 = 0, where the rotation stops for good.
  const turns = [await after(0)]
  for (let at = 0; at < 3; at += 1) turns.push(await after(5100))
  expect([...turns, await after(3_600_000)]).toEqual(['a', 'b', 'c', 'a', 'a'])
  expect(vi.getTimerCount()).toBe(0)
  scope.stop()
  expect(vi.getTimerCount()).toBe(0)
})

it('names the button by what can be read on it, at any moment', async () => {
  await loadLocale()
  const { pinia } = createAssistantFixture({})
  const host = document.createElement('div')
  const app = createApp(AIAssistantButton).use(pinia)
  app.mount(host)
  onTestFinished(() => app.unmount())
  const button = host.querySelector('button')!
  const misnamed: string[] = []
  for (let ms = 0; ms < 20_000; ms += 50) {
    await pass(50)
    const text = button.textContent
    const name = button.getAttribute('aria-label') ?? text
    // Without an `aria-label` the text is its own name, so only an empty name or a label that
    // differs from the text is recorded.
    if (!name || !text.includes(name)) misnamed.push(`"${name}" for "${text}"`)
  }
  expect(misnamed).toEqual([])
})
