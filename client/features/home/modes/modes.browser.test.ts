/*
 * Tests the mode menu and the mode switcher in a browser, with its own focus, hovering and layout.
 * Each test puts components on a stage, acts through `userEvent`, waits for the result to appear,
 * and reads the document. The stage is cleared after each test.
 */
import { afterEach, expect, it, onTestFinished } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, nextTick, reactive } from 'vue'
import { focused, put, type Stage, still } from '@/kit/testing/stage'
import { chooseLocale, SUPPORTED_LOCALES } from '@/locales'
import DesktopModeSwitcher from './DesktopModeSwitcher.vue'
import MeetingModePopover from './MeetingModePopover.vue'

let stage: Stage
afterEach(() => stage.clear())

const buttons = (name: string): HTMLElement[] =>
  [...document.querySelectorAll('button')].filter((one) => one.getAttribute('aria-label') === name)
const menu = (): Element | null => document.querySelector('.meeting-mode-menu')
/**
 * Polls because the element may appear some time after the action. Positions and focus are read
 * only after `still`.
 */
const untilShown = async (selector: string): Promise<void> => {
  await expect.poll(() => document.querySelector(selector)).not.toBeNull()
  await still()
}

it('the menu takes over the keyboard that opened it and gives it back, but leaves a pointer alone', async () => {
  const state = reactive({ visible: false })
  const trigger = () => h('button', { 'data-desktop-mode-trigger': '' }, 'logo')
  stage = put(() => [
    h('p', 'elsewhere'),
    h(
      MeetingModePopover,
      {
        desktop: true,
        visible: state.visible,
        'onUpdate:visible': (value: boolean) => (state.visible = value),
      },
      { default: trigger },
    ),
  ])
  await userEvent.click(document.querySelector('button')!)
  await untilShown('.meeting-mode-menu')
  // The pointer opened the menu, so the focus stays on the trigger.
  expect(focused()).toBe('logo')
  await userEvent.click(document.querySelector('button')!)
  await still()
  expect(menu()).toBeNull()

  // Moves the starting point of the keyboard to the paragraph, so that Tab reaches the trigger and
  // Enter opens the menu from there.
  await userEvent.click(document.querySelector('p')!)
  await userEvent.keyboard('{Tab}{Enter}')
  await untilShown('.meeting-mode-menu')
  expect(focused()).toMatch(/^Translation mode/)
  await userEvent.keyboard('{Escape}')
  await still()
  expect([menu(), focused()]).toEqual([null, 'logo'])
})

it('a mode explains itself under its button, to a pointer and to the keyboard', async () => {
  stage = put(() => h('div', { style: 'padding: 20px' }, [h(DesktopModeSwitcher)]))
  const [presentation] = buttons('Presentation mode')
  await userEvent.hover(presentation!)
  await untilShown('.mode-guide')
  const left = (selector: string): number => document.querySelector(selector)!.getBoundingClientRect().left
  // The card's left edge lies 177 pixels from that of the segments here, and 3 pixels for the
  // button that Tab reaches below. With 0 digits, a difference under half a pixel passes.
  expect(left('.mode-guide') - left('.mode-segments')).toBeCloseTo(3 + 138 + 36, 0)
  const card = document.getElementById(presentation!.getAttribute('aria-describedby')!)
  expect(card?.textContent).toContain('The host speaks')

  // The first card has to be gone before Tab is pressed, so that the next one can only come from
  // the keyboard focus.
  await userEvent.hover(document.body)
  await still()
  expect(document.querySelector('.mode-guide')).toBeNull()
  await userEvent.keyboard('{Tab}')
  await untilShown('.mode-guide')
  expect(left('.mode-guide') - left('.mode-segments')).toBeCloseTo(3, 0)
})

it('the mode that is on has the word that it shows in its name, in every language', async () => {
  // The locale outlives the stage, so it is put back even if an expectation fails.
  onTestFinished(async () => void (await chooseLocale('en-US')))
  stage = put(() => h(DesktopModeSwitcher))
  const on = document.querySelector('[aria-pressed=true]')!
  for (const locale of SUPPORTED_LOCALES) {
    await chooseLocale(locale)
    await nextTick()
    // Splits by the rules of the language, since some scripts put no spaces between words. The
    // visible word must match a whole segment, so being part of a longer word is not enough.
    const name = new Intl.Segmenter(locale, { granularity: 'word' }).segment(on.ariaLabel!.toLowerCase())
    const words = Array.from(name, ({ segment }) => segment)
    expect(words, locale).toContain(on.textContent.trim().toLowerCase())
  }
})
