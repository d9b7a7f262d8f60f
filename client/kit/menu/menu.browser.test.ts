/*
 * Drives the menus and the choice list in a real browser, with key presses, hovers and clicks, and
 * judges them by the focused element, the number of open menus and the keys selected. `openMenu`
 * and `openList` put a trigger on the stage and open what belongs to it. `stage` and `chosen` are
 * shared by the tests: `openMenu` empties `chosen`, and the stage is cleared after each test.
 * `still()` lets the page settle between an action and what builds on it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import PopupPanel from '../floating/PopupPanel.vue'
import { focused, labelOf, put, type Stage, still } from '../testing/stage'
import ChoiceList from './ChoiceList.vue'
import DropdownMenu from './DropdownMenu.vue'
import type { MenuItem } from './items'

/**
 * The disabled row stands between two enabled ones, so that one ArrowDown from the first row has
 * to pass over it and end on Move.
 */
const ITEMS: MenuItem[] = [
  { key: 'rename', label: 'Rename' },
  { key: 'share', label: 'Share', disabled: true },
  {
    key: 'move',
    label: 'Move',
    children: [
      { key: 'work', label: 'Work', checked: true },
      { key: 'home', label: 'Home', checked: false },
    ],
  },
  { key: 'delete', label: 'Delete', danger: true },
]
type Slot = { attributes: Record<string, unknown>; toggle?: () => void }
let stage: Stage
let chosen: string[]
afterEach(() => stage.clear())

/**
 * Searches the whole document, so rows of menus and submenus are found as well as triggers. A name
 * that no button has gives undefined in spite of the type, and the test fails where it uses the
 * result.
 */
const button = (name: string): HTMLElement =>
  [...document.querySelectorAll('button')].find((one) => labelOf(one) === name)!
const openMenus = (): number => document.querySelectorAll('[role=menu]').length

/**
 * `Next` stands beside the menu as the place where Tab leads and as something outside to press.
 * `chosen` collects each `select`, so a key reported twice shows up as two entries.
 */
async function openMenu(takesPress = false, onNext?: () => void): Promise<void> {
  chosen = []
  stage = put(() => [
    h(
      DropdownMenu,
      { items: ITEMS, label: 'Actions', takesPress, onSelect: (key: string) => chosen.push(key) },
      { trigger: ({ attributes }: Slot) => h('button', attributes, 'More') },
    ),
    h('button', { onClick: onNext }, 'Next'),
  ])
  await userEvent.click(button('More'))
  await still()
}

// Each case gives the keys, then the focused label, the number of open menus and the selected
// keys. In the sixth, `m` finds Move, Enter opens its submenu, End goes to Home and the second
// Enter chooses it: both menus close, and the focus is back on More.
it.each<[string[], string, number, string[]]>([
  [['ArrowDown'], 'Move', 1, []],
  [['ArrowUp'], 'Delete', 1, []],
  [['m', 'ArrowRight'], 'Work', 2, []],
  [['m', 'ArrowRight', 'ArrowLeft'], 'Move', 1, []],
  [['m', 'Enter', 'Escape'], 'Move', 1, []],
  [['m', 'Enter', 'End', 'Enter'], 'More', 0, ['home']],
  [['Escape'], 'More', 0, []],
  [['Tab'], 'Next', 0, []],
])('the keys %j end on %s', async (keys, focus, menus, selected) => {
  await openMenu()
  for (const key of keys) {
    await userEvent.keyboard(`{${key}}`)
    // A submenu opens and takes the focus before the next key is sent; otherwise that key could
    // still reach the parent row.
    await still()
  }
  expect([focused(), openMenus(), chosen]).toEqual([focus, menus, selected])
})

it('opens a long menu at its choice', async () => {
  // The current row lies far down in 200, so it can be in sight only if opening has scrolled to
  // it.
  const items = Array.from({ length: 200 }, (_, at) => ({
    key: `${at}`,
    label: `Row ${at}`,
    checked: at === 150,
  }))
  stage = put(() =>
    h(
      DropdownMenu,
      { items, label: 'Rows' },
      { trigger: ({ attributes }: Slot) => h('button', attributes, 'More') },
    ),
  )
  await userEvent.click(button('More'))
  await still()
  const [row, menu] = [button('Row 150'), document.querySelector('[role=menu]')!].map((one) =>
    one.getBoundingClientRect(),
  )
  // Focus alone would not prove that the row is visible, so its edges are compared with those of
  // the menu.
  expect([focused(), row!.top >= menu!.top, row!.bottom <= menu!.bottom]).toEqual(['Row 150', true, true])
})

/**
 * A test that changes the rows while the list is open passes its own refs. Rows are keyed by name,
 * so taking out a device removes its button instead of giving that button another name.
 */
async function openList(devices = ref(['Desk', 'Headset', 'Room']), disabled = ref(false)): Promise<void> {
  stage = put(() =>
    h(
      PopupPanel,
      { label: 'Microphones' },
      {
        trigger: ({ attributes, toggle }: Slot) => h('button', { ...attributes, onClick: toggle }, 'More'),
        default: () =>
          h(ChoiceList, { label: 'Microphones', wraps: true }, () =>
            devices.value.map((name) =>
              h(
                'button',
                { key: name, role: 'radio', 'aria-checked': name === 'Desk', disabled: disabled.value },
                name,
              ),
            ),
          ),
      },
    ),
  )
  button('More').focus()
  await userEvent.keyboard('{ArrowDown}')
  await still()
}

it('leads from the first row of a short list to the last, and on to the first', async () => {
  await openList()
  // The focus starts on Desk, the first of three, so going up must wrap to Room and going down
  // must return.
  await userEvent.keyboard('{ArrowUp}')
  expect(focused()).toBe('Room')
  await userEvent.keyboard('{ArrowDown}')
  expect(focused()).toBe('Desk')
})

it('keeps the focus in a list whose focused row goes away, or is disabled for a while', async () => {
  const devices = ref(['Desk', 'Headset', 'Room'])
  const disabled = ref(false)
  await openList(devices, disabled)
  await userEvent.keyboard('{ArrowDown}')
  expect(focused()).toBe('Headset')
  // The button that holds the focus leaves the document here, and the browser by itself would
  // leave the focus on no row.
  devices.value = ['Desk', 'Room']
  await still()
  expect(focused()).toBe('Desk')
  // A disabled button can't keep the focus, so the list is checked after the rows have been
  // disabled and enabled again.
  for (const isBusy of [true, false]) {
    disabled.value = isBusy
    await still()
  }
  expect(focused()).toBe('Desk')
  // Escape gets to the panel only if the focus is still inside it, and closing gives the focus
  // back to the trigger.
  await userEvent.keyboard('{Escape}')
  await still()
  expect(focused()).toBe('More')
})

it('opens a submenu under the pointer, and a double click chooses once', async () => {
  await openMenu()
  await userEvent.hover(button('Move'))
  await still()
  // The second click comes when the first has already chosen, and it must not add another `home`.
  await userEvent.dblClick(button('Home'))
  await still()
  expect([openMenus(), chosen]).toEqual([0, ['home']])
})

// `heard` is the running count of clicks on Next. A menu that takes presses uses up the first one
// to close, which gives 0 and then 1; otherwise the same press closes the menu and is heard, which
// gives 1 and then 2.
it.each([
  [true, [0, 1]],
  [false, [1, 2]],
])('two presses beside a menu that takes them (%s) are heard there %j times', async (takesPress, heard) => {
  const onNext = vi.fn()
  await openMenu(takesPress, onNext)
  const counts: number[] = []
  for (const _press of heard) {
    await userEvent.click(button('Next'))
    await still()
    counts.push(onNext.mock.calls.length)
  }
  expect([openMenus(), counts]).toEqual([0, heard])
})
