/*
 * Opens the modal in a real browser and checks the events it reports, the buttons it offers and
 * the space it takes. The tests go through open(), which empties the event log, mounts a closed
 * modal on a fresh stage and then opens it; they act on the buttons found in the document and
 * compare the log or the measured boxes. The stage is cleared after each test, so the next one
 * doesn't find old buttons.
 */
import { afterEach, describe, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { labelOf, put, type Stage, still } from '../testing/stage'
import CustomModal from './CustomModal.vue'

let stage: Stage
let events: string[]
let state: { modelValue: boolean }

async function open(props: Record<string, unknown> = {}): Promise<void> {
  events = []
  state = reactive({ modelValue: false })
  const note = (name: string) => () => void events.push(name)
  // The state is spread inside the render function, so a change to it renders the modal anew.
  stage = put(() =>
    h(CustomModal, {
      ...props,
      ...state,
      'onUpdate:modelValue': (isOpen: boolean) => {
        state.modelValue = isOpen
        events.push(`open ${isOpen}`)
      },
      onConfirm: note('confirm'),
      onCancel: note('cancel'),
      onClose: note('close'),
      onClosed: note('closed'),
    }),
  )
  // Raised only after mounting, so that the modal sees a change from closed to open.
  state.modelValue = true
  await still()
}
const buttons = (): HTMLButtonElement[] => [
  ...document.querySelectorAll<HTMLButtonElement>('[role=dialog] button'),
]
const press = (name: string): Promise<void> =>
  userEvent.click(buttons().find((one) => labelOf(one) === name)!)

afterEach(() => stage.clear())

describe('the answer', () => {
  // With autoClose false, confirming reports the answer alone and no closing follows.
  it.each<[string, Record<string, unknown>, () => Promise<void>, string[]]>([
    ['Confirm', {}, () => press('Confirm'), ['confirm', 'open false', 'close', 'closed']],
    ['Cancel', {}, () => press('Cancel'), ['cancel', 'open false', 'close', 'closed']],
    ['Escape', {}, () => userEvent.keyboard('{Escape}'), ['open false', 'close', 'closed']],
    ['Escape where it may not close', { closeOnClickModal: false }, () => userEvent.keyboard('{Escape}'), []],
    ['Confirm where the owner closes', { autoClose: false }, () => press('Confirm'), ['confirm']],
  ])('%s', async (_what, props, act, expected) => {
    await open(props)
    await act()
    await still()
    // The leading 'open true' is the modal's own report of its opening, since open() sets the
    // state without logging.
    expect(events).toEqual(['open true', ...expected])
  })
})

it.each<[string, Record<string, unknown>, (button: HTMLElement) => Promise<void>]>([
  ['a double click', {}, (button) => userEvent.dblClick(button)],
  ['a double click where the owner closes', { autoClose: false }, (button) => userEvent.dblClick(button)],
  ['a second press while it fades', {}, async (button) => [1, 2].forEach(() => button.click())],
])('%s confirms once', async (_what, props, act) => {
  await open(props)
  buttons().at(-1)!.focus()
  // In the last case both click() calls run in one go and carry no click count above 1, so a check
  // on event.detail alone would let the second through.
  await act(buttons().at(-1)!)
  await still()
  expect(events.filter((one) => one === 'confirm')).toHaveLength(1)
})

it.each([
  [{}, ['Cancel', 'Confirm']],
  [{ hideCancelButton: true, showCancelButton: true, confirmText: 'Go' }, ['Go']],
  [{ cancelText: 'No', confirmLoading: true }, ['No', '[Confirm]']],
  [{ hideActionRow: true }, []],
])('with %j offers %j', async (props, expected) => {
  await open(props)
  // A disabled button is written in brackets: under confirmLoading, Cancel can still be pressed
  // but Confirm can't.
  expect(buttons().map((one) => (one.disabled ? `[${labelOf(one)}]` : labelOf(one)))).toEqual(expected)
})

it.each(['large', 'dialog'])('keeps the words of a long %s label whole', async (actionSize) => {
  await open({ actionSize, cancelText: 'Annulla', confirmText: 'Disconnessione' })
  expect(buttons().map((one) => one.offsetHeight)).toEqual([48, 48])
  expect(buttons().at(-1)!.getBoundingClientRect().right).toBeLessThanOrEqual(
    document.querySelector('.custom-modal-body')!.getBoundingClientRect().right,
  )
})

it('scrolls a long text and keeps its buttons in the window', async () => {
  await open({ content: 'A line of the terms.\n'.repeat(200) })
  const { top, bottom } = document.querySelector('.custom-modal')!.getBoundingClientRect()
  // In a window 800 pixels high this leaves 16 pixels free at either end.
  expect([top, bottom]).toEqual([16, 784])
  expect(buttons().at(-1)!.getBoundingClientRect().bottom).toBeLessThan(784)
})
