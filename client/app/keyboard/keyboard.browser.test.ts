/*
 * Tries the keyboard support in a real browser, with real menus and dialogs. The window listeners
 * are installed once for all the tests, and each test puts up its own stage, which is cleared
 * afterwards. The router has no routes and isn't navigated, so what moves the focus here is menus,
 * dialogs and presses.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { CustomModal } from '@/kit'
import { DateRangePicker } from '@/kit/dateRange'
import { DropdownMenu } from '@/kit/menu'
import { focused, put, type Stage, still } from '@/kit/testing/stage'
import { installKeyboard } from '.'

beforeAll(() => installKeyboard(createRouter({ history: createMemoryHistory(), routes: [] })))
let stage: Stage
afterEach(() => stage.clear())

const button = (name: string): HTMLElement =>
  [...document.querySelectorAll('button')].find((one) => one.textContent === name)!

it('a held Enter opens a menu and chooses nothing in it', async () => {
  const chosen: string[] = []
  stage = put(() =>
    h(
      DropdownMenu,
      {
        items: [{ key: 'leave', label: 'Leave' }],
        label: 'Actions',
        onSelect: (item: string) => chosen.push(item),
      },
      {
        trigger: ({ attributes }: { attributes: Record<string, unknown> }) => h('button', attributes, 'More'),
      },
    ),
  )
  button('More').focus()
  // Sends 30 keydowns before the release. The first opens the menu; the repeats arrive while the
  // focus moves to "Leave" and would choose it if they weren't dropped.
  await userEvent.keyboard('{Enter>30/}')
  await expect.poll(focused).toBe('Leave')
  expect(chosen).toEqual([])
  await userEvent.keyboard('{Enter}')
  await still()
  expect([focused(), chosen]).toEqual(['More', ['leave']])
})

it('a held Enter confirms once where the owner closes, and goes on writing lines', async () => {
  let confirmed = 0
  stage = put(() =>
    h(CustomModal, { modelValue: true, autoClose: false, onConfirm: () => (confirmed += 1) }, () =>
      h('textarea'),
    ),
  )
  await still()
  button('Confirm').focus()
  // With `autoClose` off the dialog stays and its button keeps the focus, so each repeat that got
  // through would count as another confirmation.
  await userEvent.keyboard('{Enter>3/}')
  expect(confirmed).toBe(1)
  const text = document.querySelector('textarea')!
  text.focus()
  await userEvent.keyboard('{Enter>3/}')
  // Repeats are dropped for buttons but not for text: three keydowns make three lines.
  expect(text.value).toBe('\n\n\n')
})

it('Escape leads back to the buttons that were pressed, also in Safari', async () => {
  // Plays Safari by refusing the focus to a pressed button without a tab index. It listens in the
  // bubbling phase, after the capturing `takeFocus` has set one.
  const stopFocus = (event: MouseEvent): void => {
    if ((event.target as Element).closest('button:not([tabindex])')) event.preventDefault()
  }
  window.addEventListener('mousedown', stopFocus)
  const dialog = reactive({ modelValue: false })
  stage = put(() => [
    h('h1', 'Costs'),
    h('button', { onClick: () => (dialog.modelValue = true) }, 'Report'),
    h(CustomModal, { ...dialog, 'onUpdate:modelValue': (isOpen) => (dialog.modelValue = isOpen) }, () =>
      h(DateRangePicker, { containEscape: true }),
    ),
  ])
  await userEvent.click(button('Report'))
  await still()
  await userEvent.click(document.querySelector('.date-range-trigger')!)
  await still()
  const seen: unknown[] = []
  // The first Escape leads from the open date range to its trigger, the second from the dialog to
  // "Report".
  for (let times = 0; times < 2; times += 1) {
    await userEvent.keyboard('{Escape}')
    await still()
    seen.push(focused())
  }
  window.removeEventListener('mousedown', stopFocus)
  expect(seen).toEqual(['Start date – End date', 'Report'])
})
