/*
 * Runs the delay slider in a real browser and checks the step it shows against the steps it
 * reports. show() mounts it with an owner that takes over each choice, and point() plays the
 * pointer. Widths follow from the position plus the handle's inset of 6 px.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { type App, createApp, h, nextTick, ref } from 'vue'
import { loadLocale } from '@/locales'
import { normalizeSteps, stopWidths } from './delayStops'
import TtsPlaybackDelayControl from './TtsPlaybackDelayControl.vue'

let app: App | undefined
beforeAll(() => loadLocale('en-US'))
afterEach(() => {
  app?.unmount()
  app = undefined
})

function show(seconds: number) {
  const value = ref(seconds)
  const chosen: number[] = []
  const host = document.body.appendChild(document.createElement('div'))
  // Records the choice and passes it back as the new value, as a real owner would.
  const choose = (next: number): void => void chosen.push((value.value = next))
  app = createApp(() =>
    h(TtsPlaybackDelayControl, { modelValue: value.value, 'onUpdate:modelValue': choose }),
  )
  app.mount(host)
  const track = host.querySelector('[role=slider]')!
  // x counts from the left edge of the track. Events made by script aren't trusted, so the slider
  // skips pointer capture for them.
  async function point(type: string, x: number): Promise<void> {
    track.dispatchEvent(
      new PointerEvent(type, { bubbles: true, clientX: track.getBoundingClientRect().left + x }),
    )
    await nextTick()
  }
  return { chosen, track, point, shown: () => track.getAttribute('aria-valuetext') }
}

// 1.5 lies midway between 1 and 2, and the lower step wins; values beyond the ends show the
// nearest end.
it.each([
  [1.5, '1s'],
  [7, '3s'],
  [-2, 'Instant'],
])('shows %d as %s', (seconds, text) => expect(show(seconds).shown()).toBe(text))

it('spreads other steps evenly', () => {
  // Rounding and clamping give 5, 2, 0, 2, so 0, 2 and 5 remain, with stops at 16, 16 + 132 / 2 =
  // 82, and 148.
  expect(stopWidths(normalizeSteps([5, 2.2, -1, 2]))).toEqual([16, 82, 148])
  expect(stopWidths(normalizeSteps([]))).toEqual([16])
})

it.each([
  ['pointerup', window],
  ['blur', window],
  ['visibilitychange', document],
])('reports a drag once, at %s', async (event, target) => {
  const { chosen, point, shown } = show(1)
  await point('pointerdown', 5)
  await point('pointermove', 140)
  // 95 + 6 = 101 is nearest to the stop at 100, which is step 2. Nothing is reported before the
  // release.
  await point('pointermove', 95)
  expect([shown(), chosen]).toEqual(['2s', []])
  target.dispatchEvent(new Event(event))
  expect(chosen).toEqual([2])
  await point('click', 95)
  await point('pointermove', 5)
  expect([shown(), chosen]).toEqual(['2s', [2]])
})

it('takes a trembling press for a press, and keeps keys within its ends', async () => {
  const { chosen, point, track } = show(0)
  // 117 + 6 = 123 is nearer to 100 than to 148, but 125 would be nearer to 148. The move of 2 px
  // stays below the threshold, so step 2 holds.
  await point('pointerdown', 117)
  await point('pointermove', 119)
  await point('pointerup', 119)
  // From 2 these give 3, 3 again at the upper end, 2 and 0.
  for (const key of ['ArrowUp', 'ArrowRight', 'ArrowDown', 'Home']) {
    track.dispatchEvent(new KeyboardEvent('keydown', { key }))
    await nextTick()
  }
  expect(chosen).toEqual([2, 3, 3, 2, 0])
})
