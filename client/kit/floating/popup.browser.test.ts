/*
 * Drives `PopupPanel` in a real browser, alone, nested and inside a dialog, with real presses and
 * keys. Every panel takes its open state from the reactive `open` and writes it back there, so a
 * test reads the outcome from that object as well as from the page and the focus. The trigger of
 * the inner panel stands in the outer one, which makes the outer its parent for dismissal.
 */
import { afterEach, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import BaseDialog from '../dialog/BaseDialog.vue'
import { focused, painted, put, type Stage, still } from '../testing/stage'
import PopupPanel from './PopupPanel.vue'

let stage: Stage
const open = reactive({ outer: false, inner: false, dialog: true })
// `open` outlives a test, so it is set back here. The dialog starts out open, the panels closed.
afterEach(() => {
  stage.clear()
  Object.assign(open, { outer: false, inner: false, dialog: true })
})

type Slot = { attributes: Record<string, unknown>; toggle: () => void }
const panel = (name: 'outer' | 'inner', content: () => unknown, props: object = {}) =>
  h(
    PopupPanel,
    {
      label: name,
      width: 200,
      open: open[name],
      'onUpdate:open': (value: boolean) => (open[name] = value),
      ...props,
    },
    {
      // The panel's own attributes have to reach the button, while opening and closing stays with
      // `toggle`.
      trigger: ({ attributes, toggle }: Slot) =>
        h('button', { ...attributes, onClick: toggle }, `open ${name}`),
      default: content,
    },
  )
const nested = (props: object = {}) =>
  panel('outer', () => [h('button', 'row'), panel('inner', () => h('button', 'item'))], props)
/**
 * Finds a panel by its label; null once it has left the page.
 */
const box = (name: string): HTMLElement | null => document.querySelector(`[role=dialog][aria-label=${name}]`)
const press = async (name: string): Promise<void> => {
  await userEvent.click([...document.querySelectorAll('button')].find((one) => one.textContent === name)!)
  await still()
}

it('one Escape, however long it is held, closes the newest and gives the focus back, one press beside them closes all', async () => {
  stage = put(() => [h('p', 'elsewhere'), nested()])
  await press('open outer')
  await press('open inner')
  expect([open.outer, open.inner, focused()]).toEqual([true, true, 'inner'])
  // Holds the key for three keydowns before letting go. The repeated ones are swallowed without
  // closing anything; otherwise the second would close the outer panel too.
  await userEvent.keyboard('{Escape>3/}')
  expect([open.outer, open.inner, focused()]).toEqual([true, false, 'open inner'])
  await press('open inner')
  // A press in the inner panel counts as inside the outer one as well, because it belongs to the
  // outer one's family.
  await press('item')
  expect([open.outer, open.inner]).toEqual([true, true])
  await userEvent.click(document.querySelector('p')!)
  await still()
  expect([open.outer, open.inner, box('outer')]).toEqual([false, false, null])
})

it('lets Tab go through it and on behind its trigger, and back', async () => {
  stage = put(() => [nested(), h('button', 'next')])
  await press('open outer')
  // Opening puts the focus on the box itself, so the first Tab reaches "row" and the second "open
  // inner". That is the last stop, and the third Tab leaves the panel and closes it.
  await userEvent.keyboard('{Tab}{Tab}')
  expect(focused()).toBe('open inner')
  await userEvent.keyboard('{Tab}')
  await still()
  expect([open.outer, focused()]).toEqual([false, 'next'])
  await press('open outer')
  // Tab goes to "row", the first stop, from which Shift+Tab leaves backwards and lands on the
  // trigger.
  await userEvent.keyboard('{Tab}{Shift>}{Tab}{/Shift}')
  await still()
  expect([open.outer, focused()]).toEqual([false, 'open outer'])
})

it('stays where its owner forbids a press to close it', async () => {
  // `mayClose` holds back the press only; Escape still closes the panel.
  stage = put(() => [h('p', 'elsewhere'), nested({ mayClose: () => false })])
  await press('open outer')
  await userEvent.click(document.querySelector('p')!)
  expect(open.outer).toBe(true)
  await userEvent.keyboard('{Escape}')
  expect(open.outer).toBe(false)
})

it('works inside a dialog: above it, with the focus, and with an Escape of its own', async () => {
  stage = put(() =>
    h(
      BaseDialog,
      {
        ariaLabel: 'around',
        modelValue: open.dialog,
        closeOnPressEscape: true,
        'onUpdate:modelValue': (value: boolean) => (open.dialog = value),
      },
      { default: () => h('div', { style: 'padding: 40px; background: #fff' }, [nested()]) },
    ),
  )
  await still()
  await press('open outer')
  await painted()
  // The panel has to be drawn inside the dialog's element, or it could not hold the focus.
  expect([focused(), box('around')!.contains(box('outer'))]).toEqual(['outer', true])
  const trigger = [...document.querySelectorAll('button')].find((one) => one.textContent === 'open outer')!
  const distance = box('outer')!.getBoundingClientRect().top - trigger.getBoundingClientRect().bottom
  // The gap between trigger and panel is 8 px; with no decimals asked for, anything less than half
  // a pixel off passes.
  expect(distance).toBeCloseTo(8, 0)
  await userEvent.keyboard('{Escape}')
  await still()
  expect([open.outer, open.dialog]).toEqual([false, true])
  // With no panel open any more, nothing catches this Escape before the dialog.
  await userEvent.keyboard('{Escape}')
  await still()
  expect(open.dialog).toBe(false)
})

it('leaves an Escape to the input method while a word is being composed', async () => {
  stage = put(() =>
    h(
      BaseDialog,
      {
        modelValue: open.dialog,
        closeOnPressEscape: true,
        'onUpdate:modelValue': (value: boolean) => (open.dialog = value),
      },
      { default: nested },
    ),
  )
  await still()
  await press('open outer')
  // A made-up event has to bubble and be cancelable like a real key, or the dialog might miss it
  // for the wrong reason.
  const escape = { key: 'Escape', code: 'Escape', bubbles: true, cancelable: true }
  const dismissComposition = (): boolean =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { ...escape, isComposing: true }))
  dismissComposition()
  expect(open.outer).toBe(true)
  await userEvent.keyboard('{Escape}')
  await still()
  // The panel is closed by now, so this one tests the dialog's own handling, where the first
  // tested the panel's.
  dismissComposition()
  expect([open.outer, open.dialog]).toEqual([false, true])
})
