/*
 * Checks the timeline's ruler by its measured position and width in a real browser, and the simple
 * page header by which way out it takes when closed. Both get reactive props, so a test changes
 * them in place and looks again after the next painting.
 */
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { page } from 'vitest/browser'
import { h, reactive } from 'vue'
import { accountPort } from '@/core/account'
import { connectPort } from '@/core/port'
import { painted, put, type Stage } from '../testing/stage'
import AppHeaderSimple from './AppHeaderSimple.vue'
import TimelineSlider from './TimelineSlider.vue'

let stage: Stage
afterEach(async () => {
  stage.clear()
  // The first test narrows the window, which would otherwise carry over to the next.
  await page.viewport(1200, 800)
})

it('the ruler moves by a mark in six seconds, narrower in smaller windows', async () => {
  const state = reactive<{ currentSeconds: number; multiplier?: number }>({ currentSeconds: 0 })
  stage = put(() => h(TimelineSlider, state))
  const text = (): string => document.querySelector('.timeline-head')!.textContent!.trim()
  const strip = document.querySelector<HTMLElement>('.timeline-ruler i')!
  // Without the transition the strip is at its final place when measured, not on the way there.
  strip.style.transition = 'none'
  const start = strip.getBoundingClientRect().left
  expect(text()).toBe('00:00:00')
  Object.assign(state, { currentSeconds: 33, multiplier: 1.5 })
  await painted()
  // Clock and multiplier run together in the text. 33 seconds are 5.5 marks of six seconds, and
  // the strip has moved left by 55 px, so a mark is 10 px wide.
  expect([text(), start - strip.getBoundingClientRect().left]).toEqual(['00:00:331.5x', 55])
  state.currentSeconds = 9 * 3600
  await painted()
  const { right } = document.querySelector('.timeline-ruler')!.getBoundingClientRect()
  // Even after nine hours the strip must reach past the right edge of the ruler, with no empty
  // stretch.
  expect(strip.getBoundingClientRect().right).toBeGreaterThan(right)
  const widths: number[] = []
  for (const width of [1200, 900, 600]) {
    await page.viewport(width, 800)
    await painted()
    widths.push(document.querySelector('.timeline')!.clientWidth)
  }
  expect(widths).toEqual([400, 180, 120])
})

it('the header of a page closes it by the page’s own way, else goes back or, from a fresh one, home', async () => {
  // Replaced by a stub, since really going back would leave the page that runs the test.
  const back = vi.spyOn(history, 'back').mockImplementation(() => {})
  const home = vi.fn()
  onTestFinished(connectPort(accountPort, { replaceWithHome: home }))
  const onClose = vi.fn()
  const props = reactive<{ onClose?: () => void }>({ onClose })
  stage = put(() => h(AppHeaderSimple, props))
  const close = (): void => document.querySelector<HTMLElement>('.simple-header button')!.click()
  close()
  expect([onClose.mock.calls.length, back.mock.calls.length]).toEqual([1, 0])
  // With its handler gone, the header has to choose by the history.
  delete props.onClose
  await painted()
  // The entry's `back` decides: a path means there is a page to return to, null means a fresh one,
  // which goes home. The counts add up over the three closings.
  history.replaceState({ back: '/global' }, '')
  close()
  expect([back.mock.calls.length, home.mock.calls.length]).toEqual([1, 0])
  history.replaceState({ back: null }, '')
  close()
  expect([back.mock.calls.length, home.mock.calls.length]).toEqual([1, 1])
})
