/*
 * Mounts the hint in a real page and checks when it appears, what it writes on its control and
 * when it asks to be dismissed. Only timeouts are faked, so that frames still run for `painted`
 * while the tests jump through the waiting times.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { painted, put, type Stage } from '../testing/stage'
import SetupDestinationHint from './SetupDestinationHint.vue'

const onDismiss = vi.fn()
let stage: Stage
let state: { task: 'firstTask' | 'viewUsage' }
let place: HTMLElement

const hint = (): string | undefined => document.querySelector('[data-setup-hint]')?.textContent?.slice(0, 21)
async function addAnchor(task: string, style = ''): Promise<HTMLElement> {
  const button = document.createElement('button')
  button.dataset.enterpriseSetupAnchor = task
  button.textContent = task
  button.style.cssText = style
  // A description of the button's own, which must survive the hint's coming and going.
  button.setAttribute('aria-describedby', 'own')
  place.append(button)
  // One look may only scroll to the button and leave attaching to a later frame, so a single round
  // could be too short.
  await painted()
  await painted()
  return button
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onDismiss.mockClear()
  place = document.body.appendChild(document.createElement('div'))
  place.style.cssText = 'position: fixed; inset: 0; overflow: auto'
  state = reactive({ task: 'firstTask' })
  stage = put(() => h(SetupDestinationHint, { ...state, onDismiss }))
})
afterEach(() => {
  stage.clear()
  place.remove()
  vi.useRealTimers()
})

it('waits for the control, scrolls to it once, describes it and goes with the first press', async () => {
  await painted()
  expect(hint()).toBeUndefined()
  const button = await addAnchor('firstTask', 'display: block; margin: 1500px 0')
  expect(hint()).toBe('Choose your languages')
  expect(button.getBoundingClientRect().bottom).toBeLessThanOrEqual(window.innerHeight)
  expect(button.getAttribute('aria-describedby')).toMatch(/^own \S+$/)
  await userEvent.click(place, { position: { x: 3, y: 3 } })
  expect(onDismiss).toHaveBeenCalledOnce()
  expect([hint(), button.getAttribute('aria-describedby')]).toEqual([undefined, 'own'])
})

it('goes when the control is covered, and when its time is up', async () => {
  await addAnchor('firstTask')
  vi.advanceTimersByTime(11_900)
  expect(onDismiss).not.toHaveBeenCalled()
  // A new task starts its own wait without a dismissal. Its control comes after 14.9 s, just
  // within the 15 s allowed.
  state.task = 'viewUsage'
  await painted()
  vi.advanceTimersByTime(14_900)
  const other = await addAnchor('viewUsage')
  expect([hint(), onDismiss.mock.calls.length]).toEqual(['Switch between the us', 0])
  const cover = place.appendChild(document.createElement('div'))
  cover.style.cssText = 'position: fixed; inset: 0'
  await painted()
  expect([onDismiss.mock.calls.length, other.getAttribute('aria-describedby')]).toEqual([1, 'own'])
  cover.remove()
  // The first button still stands in `place`, so the hint finds it again, and 15 s outlast the 12
  // s for which it is shown.
  state.task = 'firstTask'
  await painted()
  vi.advanceTimersByTime(15_000)
  expect(onDismiss).toHaveBeenCalledTimes(2)
})
