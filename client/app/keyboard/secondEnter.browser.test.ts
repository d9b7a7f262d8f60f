/*
 * Checks that `dropSecondEnter` swallows a hasty second press once the focus has moved, yet lets a
 * later or deliberate one through. The window listeners are installed once and remember the last
 * press across tests, so the clean-up has to reset that too.
 */
import { afterEach, beforeAll, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h } from 'vue'
import { DropdownMenu } from '@/kit/menu'
import { focused, put, type Stage, still } from '@/kit/testing/stage'
import { dropSecondEnter } from './secondEnter'

beforeAll(dropSecondEnter)
let stage: Stage
afterEach(async () => {
  stage.clear()
  // The last press is none of the next test's.
  await userEvent.keyboard('{Shift}')
})

const button = (name: string): HTMLElement =>
  [...document.querySelectorAll('button')].find((one) => one.textContent === name)!

it.each(['{Enter}', ' '])(
  'a double press of "%s" opens a menu, and a later press chooses in it',
  async (key) => {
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
          trigger: ({ attributes }: { attributes: Record<string, unknown> }) =>
            h('button', attributes, 'More'),
        },
      ),
    )
    button('More').focus()
    await userEvent.keyboard(key)
    await expect.poll(focused).toBe('Leave')
    // Both presses land on "Leave" soon after the one on "More", so they are dropped, and each
    // restarts the 500 ms.
    await userEvent.keyboard(key + key)
    expect([focused(), chosen]).toEqual(['Leave', []])
    // Longer than the 500 ms, so the next press counts as a new one.
    await new Promise((resolve) => setTimeout(resolve, 600))
    await userEvent.keyboard(key)
    await still()
    expect([focused(), chosen]).toEqual(['More', ['leave']])
  },
)

it('a key between two presses of Enter leads on purpose', async () => {
  const pressed: string[] = []
  stage = put(() => ['one', 'two'].map((name) => h('button', { onClick: () => pressed.push(name) }, name)))
  button('one').focus()
  // Tab clears the remembered press, so the second Enter counts however soon it comes.
  await userEvent.keyboard('{Enter}{Tab}{Enter}')
  expect(pressed).toEqual(['one', 'two'])
})
