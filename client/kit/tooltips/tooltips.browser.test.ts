/*
 * Puts tooltips on a real page and meets them as people do, by pointer, keyboard and tap. A test
 * draws its scene, moves the pointer or the focus, lets the page come to rest with `still` and
 * then reads what the document shows. The scene is held in `stage`, which the cleanup after a test
 * clears, so a test has to fill it through `draw` or by itself.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref, type VNodeChild } from 'vue'
import BaseDialog from '../dialog/BaseDialog.vue'
import PopupPanel from '../floating/PopupPanel.vue'
import { put, type Stage, still } from '../testing/stage'
import HelpTooltip from './HelpTooltip.vue'
import OverflowTooltipText from './OverflowTooltipText.vue'
import ResponsiveTooltip from './ResponsiveTooltip.vue'

let stage: Stage
const draw = (render: () => VNodeChild): void => {
  stage = put(() => h('div', { style: 'padding: 200px; width: 700px' }, [render()]))
}
/**
 * Searches the whole document, not just the stage, so undefined means that no tooltip is there at
 * all.
 */
const bubble = (): string | undefined => document.querySelector('[role=tooltip]')?.textContent?.trim()
const find = (selector: string): HTMLElement => document.querySelector(selector)!
const rest = async (selector: string): Promise<void> => {
  await userEvent.hover(find(selector))
  await still()
}
/**
 * Two pixels from the corner lie within the 200px padding of `draw`, so the pointer rests on no
 * trigger there.
 */
const leave = async (): Promise<void> => {
  await userEvent.hover(document.body, { position: { x: 2, y: 2 } })
  await still()
}

// The window gets its width back because one test narrows it to 500, and the tests after it expect
// tooltips that open by hover.
afterEach(async () => {
  stage.clear()
  await page.viewport(1200, 800)
  vi.useRealTimers()
})

describe('a tooltip', () => {
  it('shows while the pointer rests on its trigger, below it, with a line break as its only markup', async () => {
    // Holds both kinds of markup: the break has to become a new line, and the image has to stay
    // readable as typed. Were the text parsed as HTML, the tag would be missing from the text and
    // an `img` would be found.
    const content = 'One.<br/>Two <img src=x onerror=alert(1)>'
    draw(() => h(ResponsiveTooltip, { content }, { default: () => h('button', { id: 'it' }, 'Region') }))
    expect(bubble()).toBeUndefined()
    await rest('#it')
    expect(bubble()).toBe('One.\nTwo <img src=x onerror=alert(1)>')
    expect(document.querySelector('[role=tooltip] img')).toBeNull()
    const [trigger, box] = [find('#it'), find('[role=tooltip]')].map((one) => one.getBoundingClientRect())
    // With 0 digits the gap may differ from 8 by less than half a pixel, which leaves room for
    // fractions in the layout.
    expect(box!.top - trigger!.bottom).toBeCloseTo(8, 0)
    expect(find('#it').getAttribute('aria-describedby')).toBe(find('[role=tooltip]').id)
    await leave()
    expect([bubble(), find('#it').hasAttribute('aria-describedby')]).toEqual([undefined, false])
  })

  it('keeps silent about what appears under a resting pointer, until that moves', async () => {
    // Both buttons have the same text and so the same size: the second one takes the first one's
    // place under a pointer that hasn't moved.
    const isReplaced = ref(false)
    draw(() =>
      isReplaced.value
        ? h(
            ResponsiveTooltip,
            { content: 'End' },
            { default: () => h('button', { id: 'it' }, 'The same size') },
          )
        : h('button', { id: 'before' }, 'The same size'),
    )
    await rest('#before')
    isReplaced.value = true
    await still()
    // The browser has noticed what the pointer is on.
    await expect.poll(() => find('#it').matches(':hover')).toBe(true)
    // Time for a tooltip to appear after the browser has begun to match `:hover`. Without it, the
    // next line could pass merely by being early.
    await still()
    expect(bubble()).toBeUndefined()
    // `hover` goes to the middle of an element by default, so a point near the corner makes this a
    // real movement within the same button.
    await userEvent.hover(find('#it'), { position: { x: 3, y: 3 } })
    await still()
    expect(bubble()).toBe('End')
  })

  it('shows to the keyboard, and nothing when there is nothing to say', async () => {
    draw(() => [
      h(ResponsiveTooltip, { content: 'Why' }, { default: () => h('button', { id: 'one' }, 'a') }),
      h(ResponsiveTooltip, { content: '' }, { default: () => h('button', { id: 'two' }, 'b') }),
    ])
    await userEvent.keyboard('{Tab}')
    await still()
    expect(bubble()).toBe('Why')
    await userEvent.keyboard('{Tab}')
    await still()
    // Proves two things: the empty content opens nothing, and the first tooltip has gone with the
    // focus.
    expect(bubble()).toBeUndefined()
  })

  // The button is both the tooltip's trigger and the panel's. Enter opens the panel, which takes
  // the focus; Escape closes it and hands the focus back. The last key is then Escape, for which
  // `isFocusGivenBack` is true, unlike after the Tab that showed the tooltip at first.
  it('is put away by Escape, and stays away when the focus returns from a panel', async () => {
    draw(() =>
      h(
        PopupPanel,
        { label: 'Voice' },
        {
          trigger: ({ toggle }: { toggle: () => void }) =>
            h(ResponsiveTooltip, { content: 'Voice: on' }, () =>
              h('button', { id: 'it', onClick: toggle }, 'a'),
            ),
          default: () => h('button', { id: 'inside' }, 'b'),
        },
      ),
    )
    await userEvent.keyboard('{Tab}')
    await still()
    expect(bubble()).toBe('Voice: on')
    await userEvent.keyboard('{Escape}')
    await still()
    expect(bubble()).toBeUndefined()
    await userEvent.keyboard('{Enter}')
    await still()
    expect(find('[role=dialog]').contains(document.activeElement)).toBe(true)
    await userEvent.keyboard('{Escape}')
    await still()
    expect([document.activeElement!.id, bubble()]).toEqual(['it', undefined])
  })

  it('opens in narrow windows by a tap if it may, and closes by the next one anywhere', async () => {
    await page.viewport(500, 800)
    draw(() => [
      h(ResponsiveTooltip, { content: 'Never' }, { default: () => h('button', { id: 'plain' }, 'a') }),
      h(
        ResponsiveTooltip,
        { content: 'Tapped', clickable: true },
        { default: () => h('b', { id: 'tap' }, 'b') },
      ),
    ])
    await rest('#plain')
    expect(bubble()).toBeUndefined()
    await userEvent.click(find('#tap'))
    await still()
    expect(bubble()).toBe('Tapped')
    // The tap lands on the other trigger, which shows nothing itself, so an empty result means
    // that the open tooltip has closed.
    await userEvent.click(find('#plain'))
    await still()
    expect(bubble()).toBeUndefined()
  })

  it('lies above the dialog that it explains something in', async () => {
    // Fills `stage` directly, as the dialog needs none of the padded box that `draw` puts around
    // its content.
    stage = put(() =>
      h(
        BaseDialog,
        { modelValue: true },
        { default: () => h(HelpTooltip, { content: 'Why' }, () => 'a long mark') },
      ),
    )
    await still()
    await rest('.question-mark-button')
    const { left, top } = find('[role=tooltip]').getBoundingClientRect()
    // `elementFromPoint` passes over elements that take no pointer events. With them switched on,
    // it names whatever is painted on top five pixels inside the tooltip's corner.
    find('[role=tooltip]').style.pointerEvents = 'auto'
    expect(document.elementFromPoint(left + 5, top + 5)).toBe(find('[role=tooltip]'))
  })
})

it('help opens by hover, keeps its click to itself and is silent about spaces', async () => {
  const onClick = vi.fn()
  draw(() =>
    h('div', { onClick, style: 'display: flex; gap: 40px' }, [
      h(HelpTooltip, { content: 'Because', ariaLabel: 'Why' }),
      h(HelpTooltip, { content: '  ', ariaLabel: 'Nothing' }),
    ]),
  )
  await rest('[aria-label=Nothing]')
  expect(bubble()).toBeUndefined()
  await rest('[aria-label=Why]')
  expect(bubble()).toBe('Because')
  // A click made by script bubbles like a real one, so the surrounding `div` would hear it if the
  // help button let it through.
  find('[aria-label=Why]').click()
  expect(onClick).not.toHaveBeenCalled()
})

it('a text shows itself whole only while it is cut off, and as it was typed', async () => {
  // The width limit follows the room around the text: at 600px the text fits, at 90px it ends in
  // an ellipsis.
  const cut = 'display: inline-block; overflow: hidden; white-space: nowrap; text-overflow: ellipsis'
  const text = 'Weekly <b>planning</b> with the crew of the port<br>'
  draw(() => [
    h('style', `.cut { ${cut}; max-width: 100% }`),
    h('div', { id: 'room', style: 'width: 600px' }, [
      h(OverflowTooltipText, { text, textClass: 'cut', showAfter: 0 }),
    ]),
  ])
  await rest('.cut')
  expect(bubble()).toBeUndefined()
  // The pointer has to go away first, so that the second hover enters the text anew after the room
  // has shrunk.
  await leave()
  find('#room').style.width = '90px'
  await rest('.cut')
  // Here even the `<br>` at the end stays as typed, whereas the first test expects a tooltip's
  // break to become a new line.
  expect(bubble()).toBe(text)
})
