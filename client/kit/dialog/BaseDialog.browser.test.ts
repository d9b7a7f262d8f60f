/*
 * Exercises BaseDialog in a real browser: its layers, the ways to close it, the order of its
 * events and the path of the focus. Tests describe their dialogs by name in stageOf, which keeps
 * the props in a reactive record; opening and closing then means changing modelValue there, and
 * what the dialogs emit is collected in events. Waiting matters: still lets the transitions
 * finish, while painted returns in the middle of them, where several tests look.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, provide, reactive, ref, type VNodeChild } from 'vue'
import { focused, painted, put, type Stage, still } from '../testing/stage'
import { hasOpenOverlay } from '../window/overlays'
import BaseDialog from './BaseDialog.vue'
import { DIALOG_Z_INDEX_KEY, useDialogPopperZIndex } from './stacking'

type Props = Record<string, unknown>

let stage: Stage | undefined
let events: string[]
let dialogs: Record<string, Props & { modelValue: boolean }>

/**
 * Only a boolean is added to the name, so a model update reads it true, and a close event just it
 * close, whatever it carries.
 */
const note =
  (name: string) =>
  (value?: unknown): void =>
    void events.push(typeof value === 'boolean' ? `${name} ${value}` : name)

/**
 * The props are read during rendering, so changing the record redraws the dialog. Its own updates
 * are written back first and noted after.
 */
function dialog(name: string, content: () => VNodeChild = () => h('button', `in ${name}`)): VNodeChild {
  const props = dialogs[name]!
  return h(
    BaseDialog,
    {
      ariaLabel: name,
      ...props,
      'onUpdate:modelValue': (value: boolean) => {
        props.modelValue = value
        note(name)(value)
      },
      onClose: note(`${name} close`),
      onEnter: note(`${name} enter`),
      onClosed: note(`${name} closed`),
    },
    { default: () => h('div', { style: 'padding: 20px; background: #fff' }, [content()]) },
  )
}

/**
 * Dialogs start closed unless their props say otherwise, and the trigger button opens the first
 * one named.
 */
function stageOf(all: Record<string, Props>, content?: () => VNodeChild): void {
  dialogs = reactive(
    Object.fromEntries(Object.entries(all).map(([name, props]) => [name, { modelValue: false, ...props }])),
  )
  stage = put(() => [
    h('button', { onClick: () => (dialogs[Object.keys(all)[0]!]!.modelValue = true) }, 'trigger'),
    Object.keys(all).map((name) => dialog(name, content)),
  ])
}

const box = (name: string): HTMLElement | null =>
  document.querySelector(`[role=dialog][aria-label="${name}"]`)
const overlay = (name: string): HTMLElement => box(name)!.closest<HTMLElement>('.base-dialog')!
const layerOf = (name: string): number => Number(overlay(name).style.zIndex)
/**
 * Pressed near the corner, where the dialog's box doesn't cover the mask.
 */
const pressMask = (name: string): Promise<void> =>
  userEvent.click(overlay(name).querySelector('.base-dialog-mask')!, { position: { x: 5, y: 5 } })

async function open(name: string): Promise<void> {
  dialogs[name]!.modelValue = true
  await still()
}
const openOnes = (): string[] => Object.keys(dialogs).filter((name) => dialogs[name]!.modelValue)

beforeEach(() => {
  events = []
})
afterEach(() => {
  stage?.clear()
  stage = undefined
  vi.restoreAllMocks()
})

describe('stacking', () => {
  it('puts each dialog above the one before it, closed or not, and above the layer that it opens from', async () => {
    stageOf({ first: {}, second: {}, high: { zIndex: 9000 }, next: {} })
    await open('first')
    await open('second')
    // Each opening takes a layer two above the last one.
    expect([layerOf('first'), layerOf('second')]).toEqual([3002, 3004])
    expect(document.documentElement.style.getPropertyValue('--app-dialog-z-index')).toBe('3004')
    dialogs.first!.modelValue = false
    await still()
    await open('first')
    await open('high')
    await open('next')
    // Reopening counts as new, so the first dialog moves to 3006 although the second is still open
    // at 3004. A layer given by the caller is used as it is, and the next dialog goes on from it:
    // 9000 + 2.
    expect([layerOf('first'), layerOf('high'), layerOf('next')]).toEqual([3006, 9000, 9002])
  })

  it('hands its layer to what is drawn inside', async () => {
    const read: unknown[] = []
    const Popup = () => void read.push(useDialogPopperZIndex().value)
    const Layer = {
      setup() {
        // Stands for any layer that dialogs and popups can be opened from.
        provide(DIALOG_Z_INDEX_KEY, ref(20_000))
        return () => [
          h(Popup),
          h(BaseDialog, { modelValue: true, ariaLabel: 'inner' }, { default: () => h(Popup) }),
        ]
      },
    }
    stage = put(() => [h(Popup), h(Layer)])
    await still()
    // Outside a layer there is no value. Inside one at 20000 a popup gets 20001, and so does the
    // dialog, whose own content then gets 20002.
    expect(read).toEqual([undefined, 20_001, 20_002])
    expect(layerOf('inner')).toBe(20_001)
  })
})

describe('closing', () => {
  // With no props neither way closes the dialog. Allowing a press on the mask allows Escape as
  // well, unless Escape is refused by its own prop; allowing Escape alone doesn't open the mask to
  // presses.
  it.each<[Props, { mask: boolean; escape: boolean }]>([
    [{}, { mask: false, escape: false }],
    [{ closeOnClickModal: true }, { mask: true, escape: true }],
    [
      { closeOnClickModal: true, closeOnPressEscape: false },
      { mask: true, escape: false },
    ],
    [{ closeOnPressEscape: true }, { mask: false, escape: true }],
  ])('with %j', async (props, expected) => {
    stageOf({ it: props })
    await open('it')
    await userEvent.keyboard('{Escape}')
    await still()
    // Read before the dialog is opened again, since both ways of closing are tried on the same
    // one.
    const escape = openOnes().length === 0
    await open('it')
    await pressMask('it')
    await still()
    expect({ mask: openOnes().length === 0, escape }).toEqual(expected)
  })

  it('closes by a press beside it, whatever was typed in it', async () => {
    stageOf({ it: { closeOnClickModal: true } }, () => h('input'))
    await open('it')
    await userEvent.fill(box('it')!.querySelector('input')!, 'Ada')
    await pressMask('it')
    await still()
    expect(openOnes()).toEqual([])
  })

  it('stays open when its trigger was clicked twice', async () => {
    stageOf({ it: { closeOnClickModal: true } })
    await open('it')
    // A detail of 2 marks the second click of a double click, which lands on the mask because the
    // first has already opened the dialog.
    overlay('it')
      .querySelector('.base-dialog-mask')!
      .dispatchEvent(new MouseEvent('click', { detail: 2 }))
    await still()
    expect(openOnes()).toEqual(['it'])
  })

  it('takes one Escape for one dialog, however long it is held, and none that the content has used', async () => {
    const closes = { closeOnPressEscape: true }
    stageOf({ lower: closes, upper: closes })
    await open('lower')
    await open('upper')
    // Holds the key for three keydown events before letting go. Only the upper dialog may close;
    // the repeats must not reach the lower one.
    await userEvent.keyboard('{Escape>3/}')
    await still()
    expect(openOnes()).toEqual(['lower'])

    // It ends what an input method is composing.
    for (const composing of [{ isComposing: true }, { keyCode: 229 }]) {
      // Input methods mark a key that belongs to their composition by isComposing or by key code
      // 229, so each is tried on its own.
      const key = new KeyboardEvent('keydown', { key: 'Escape', code: 'Escape', bubbles: true, ...composing })
      box('lower')!.dispatchEvent(key)
    }
    expect(openOnes()).toEqual(['lower'])

    const use = (event: Event): void => event.preventDefault()
    // Prevents the default of one Escape only, so that the next one closes the dialog as usual.
    box('lower')!.addEventListener('keydown', use, { once: true })
    await userEvent.keyboard('{Escape}')
    expect(openOnes()).toEqual(['lower'])
    await userEvent.keyboard('{Escape}')
    expect(openOnes()).toEqual([])
  })

  it('emits its events in order, whoever closes it', async () => {
    stageOf({ it: { closeOnClickModal: true } })
    await open('it')
    expect(hasOpenOverlay.value).toBe(true)
    dialogs.it!.modelValue = false
    // Only the start of the closing is awaited here.
    await painted()
    expect(events).toEqual(['it true', 'it enter', 'it false', 'it close'])
    // While the dialog fades it is still in the document and still counts as an open overlay; both
    // end together with the closed event.
    expect([box('it') !== null, hasOpenOverlay.value]).toEqual([true, true])
    await still()
    expect(events.slice(4)).toEqual(['it closed'])
    expect([box('it'), hasOpenOverlay.value]).toEqual([null, false])

    events = []
    await open('it')
    await pressMask('it')
    await still()
    // A press on the mask gives the same order as a change by the owner.
    expect(events).toEqual(['it true', 'it enter', 'it false', 'it close', 'it closed'])
  })

  it('keeps its content when it is opened again before it has gone', async () => {
    stageOf({ it: {} }, () => h('input'))
    await open('it')
    const field = box('it')!.querySelector('input')!
    dialogs.it!.modelValue = false
    // Reopens in the middle of the closing transition, before the content is removed.
    await painted()
    dialogs.it!.modelValue = true
    await still()
    expect(events.filter((event) => event === 'it closed')).toEqual([])
    // The very same input element proves that the content was kept and not built anew, and the
    // styles below that the broken-off transition left nothing behind.
    expect(box('it')!.querySelector('input')).toBe(field)
    expect(getComputedStyle(box('it')!)).toMatchObject({ display: 'block', opacity: '1', transform: 'none' })
  })

  it('moves nothing for people who want no motion', async () => {
    // Bound to window, because matchMedia fails when it is called without it. Other queries still
    // get their real answer.
    const real = window.matchMedia.bind(window)
    vi.spyOn(window, 'matchMedia').mockImplementation((query) =>
      query.includes('reduced-motion') ? ({ matches: true } as MediaQueryList) : real(query),
    )
    stageOf({ it: {} })
    for (const isOpen of [true, false]) {
      dialogs.it!.modelValue = isOpen
      // One painted frame has to be enough for both directions, as no animation delays the closed
      // event.
      await painted()
      expect(document.getAnimations()).toEqual([])
    }
    expect(events).toEqual(['it true', 'it enter', 'it false', 'it close', 'it closed'])
  })
})

describe('the focus', () => {
  it('goes to the dialog, stays inside it and returns to the trigger', async () => {
    stageOf({ it: { closeOnPressEscape: true } }, () => [h('button', 'one'), h('button', 'two')])
    await userEvent.keyboard('{Tab}{Enter}')
    await still()
    const passed = [focused()]
    for (const keys of ['{Tab}', '{Tab}', '{Tab}', '{Shift>}{Tab}{/Shift}']) {
      await userEvent.keyboard(keys)
      passed.push(focused())
    }
    // The focus begins on the dialog itself, then wraps from the last button to the first, and
    // back again with Shift.
    expect(passed).toEqual(['it', 'one', 'two', 'one', 'two'])
    await pressMask('it')
    // This dialog doesn't close by its mask, and the press beside it must not take the focus away
    // either.
    expect(focused()).toBe('two')
    await userEvent.keyboard('{Escape}')
    await still()
    expect(focused()).toBe('trigger')
  })

  it('does not go to the page behind when its control goes out of use, and maybe back into it', async () => {
    const isBusy = ref(false)
    stageOf({ it: {} }, () => [
      h('button', 'cancel'),
      h('button', { disabled: isBusy.value, onClick: () => (isBusy.value = true) }, 'save'),
    ])
    // Gives the focus somewhere to escape to. It sits outside the stage, so the test removes it
    // itself.
    document.body.append(
      Object.assign(document.createElement('button'), { id: 'behind', textContent: 'behind' }),
    )
    await open('it')
    await userEvent.click(box('it')!.querySelectorAll('button')[1]!)
    await painted()
    await userEvent.keyboard('{Tab}')
    // Tab goes to the control that can still be used, not to the button behind the dialog.
    expect(focused()).toBe('cancel')
    document.getElementById('behind')!.remove()

    isBusy.value = false
    await painted()
    await userEvent.click(box('it')!.querySelectorAll('button')[1]!)
    await painted()
    // This time the button is usable again before Tab is pressed, and the focus comes back to it.
    isBusy.value = false
    await painted()
    await userEvent.keyboard('{Tab}')
    expect(focused()).toBe('save')
  })

  it('is left to a field that asks for it, and passes back down from dialog to dialog', async () => {
    const closes = { closeOnPressEscape: true }
    stageOf({ lower: closes, upper: closes }, () =>
      h('input', { 'aria-label': 'field', onVnodeMounted: ({ el }) => setTimeout(() => el?.focus()) }),
    )
    await userEvent.click(document.querySelector('button')!)
    await still()
    expect(focused()).toBe('field')
    // Both dialogs hold a field with the same label, so the elements themselves are compared.
    const lowerField = document.activeElement
    await open('upper')
    expect([focused(), document.activeElement === lowerField]).toEqual(['field', false])
    await userEvent.keyboard('{Escape}')
    await still()
    // Closing the upper dialog returns the focus to the field in the lower one, and closing that
    // one returns it to the trigger.
    expect(document.activeElement).toBe(lowerField)
    await userEvent.keyboard('{Escape}')
    await still()
    expect(focused()).toBe('trigger')
  })
})
