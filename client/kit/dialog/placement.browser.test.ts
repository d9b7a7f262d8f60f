/*
 * Measures where BaseDialog stands in a real browser window: in the middle, as a sheet, full
 * screen, beside a fold and above a keyboard. open() mounts a closed dialog, opens it and waits
 * until it is still; boxOf() then reads its box in window pixels. The duo layout and the window
 * size outlast a test, so both are put back after each one, and the expected numbers count on a
 * height of 800.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { page } from 'vitest/browser'
import { h, reactive, type VNodeChild } from 'vue'
import { applyDuoLayout, resetDuoLayout } from '../duo/layout'
import { put, type Stage, still } from '../testing/stage'
import BaseDialog from './BaseDialog.vue'

let stage: Stage
const sheets: unknown[] = []

async function open(props: Record<string, unknown>, content?: () => VNodeChild): Promise<void> {
  const state = reactive({ modelValue: false })
  stage = put(() =>
    h(
      BaseDialog,
      { ...props, ...state },
      {
        // The slot is told whether the dialog stands as a sheet. The list is not emptied between
        // tests, so only its last entry counts.
        default: ({ mobilePositioned }: { mobilePositioned: boolean }) => {
          sheets.push(mobilePositioned)
          return content ? content() : h('div', { style: 'width: 200px; height: 100px' })
        },
      },
    ),
  )
  state.modelValue = true
  await still()
}
/** Left, top, width and height. */
function boxOf(selector: string): number[] {
  const { left, top, width, height } = document.querySelector(selector)!.getBoundingClientRect()
  return [left, top, width, height]
}

afterEach(async () => {
  stage.clear()
  resetDuoLayout()
  await page.viewport(1200, 800)
})

describe('a dialog stands', () => {
  // Content of 200 by 100 is centred at (1200 - 200) / 2 = 500 and (800 - 100) / 2 = 350. The
  // sheet begins below a width of 640: at 639 it spans the window, with its top at 800 - 100 =
  // 700.
  it.each<[string, Record<string, unknown>, number, number[], boolean]>([
    ['in the middle', {}, 1200, [500, 350, 200, 100], false],
    ['in the middle of a phone', {}, 390, [95, 350, 200, 100], false],
    [
      'in the middle of a wide window, though a sheet elsewhere',
      { mobilePosition: 'bottom' },
      640,
      [220, 350, 200, 100],
      false,
    ],
    ['at the lower edge of a narrow one', { mobilePosition: 'bottom' }, 639, [0, 700, 639, 100], true],
    [
      'there on every width if forced',
      { mobilePosition: 'bottom', forceMobilePosition: true },
      1200,
      [0, 700, 1200, 100],
      true,
    ],
    [
      'over the whole window',
      { fullscreen: true, fullscreenSlideFrom: 'right' },
      1200,
      [0, 0, 1200, 800],
      false,
    ],
  ])('%s', async (_where, props, width, expected, isSheet) => {
    await page.viewport(width, 800)
    await open(props)
    expect([boxOf('[role=dialog]'), sheets.at(-1)]).toEqual([expected, isSheet])
  })

  it('beside the fold of a phone with two panes, but inside the window', async () => {
    applyDuoLayout({ active: true, centerOffset: -150 })
    await open({})
    // The centred 500 moves with the fold: 500 - 150 = 350.
    expect(boxOf('[role=dialog]')[0]).toBe(350)
    applyDuoLayout({ active: true, centerOffset: 900 })
    await still()
    // 500 + 900 would lie outside the window, so the dialog stops at 1200 - 200 - 8 = 992, 8
    // pixels from the edge.
    expect(boxOf('[role=dialog]')[0]).toBe(992)
  })
})

describe('above the on-screen keyboard', () => {
  const real = Object.getOwnPropertyDescriptor(window, 'visualViewport')!
  afterEach(() => Object.defineProperty(window, 'visualViewport', real))

  /** What the keyboard leaves free of the page. */
  function fakeKeyboard(area: { offsetTop: number; height: number }) {
    // Has to be in place before the dialog opens, because useVisualViewportBounds attaches its
    // listeners to the object it finds when it is enabled.
    const visible = Object.assign(new EventTarget(), {
      offsetLeft: 0,
      width: 1200,
      offsetTop: 0,
      height: 800,
    })
    Object.defineProperty(window, 'visualViewport', { configurable: true, value: visible })
    return () => {
      Object.assign(visible, area)
      visible.dispatchEvent(new Event('resize'))
    }
  }
  const form = (): VNodeChild =>
    h('div', { class: 'form', style: 'overflow: auto; max-height: var(--dialog-visible-height)' }, [
      h('div', { style: 'height: 500px' }),
      h('input', { style: 'display: block; height: 40px' }),
    ])

  it('the dialog moves into what is left, with the field that is being filled in', async () => {
    const rise = fakeKeyboard({ offsetTop: 40, height: 300 })
    await open({ fitVisualViewport: true }, form)
    // The content is 500 + 40 = 540 high, so it is centred at (800 - 540) / 2 = 130.
    expect(boxOf('.form').slice(1)).toEqual([130, expect.any(Number), 540])
    // preventScroll keeps the browser from bringing the field into view, which is left to the
    // dialog.
    document.querySelector('input')!.focus({ preventScroll: true })
    rise()
    await still()
    const [, top, , height] = boxOf('.form')
    expect([top, height]).toEqual([40, 300])
    const [, fieldTop, , fieldHeight] = boxOf('input')
    // The free part ends at 40 + 300 = 340.
    expect(fieldTop! + fieldHeight!).toBeLessThanOrEqual(340)
  })

  it('a dialog that fills the window stays as it is', async () => {
    const rise = fakeKeyboard({ offsetTop: 40, height: 300 })
    await open({ fitVisualViewport: true, fullscreen: true })
    rise()
    await still()
    expect(boxOf('[role=dialog]')).toEqual([0, 0, 1200, 800])
  })
})
