/*
 * Mounts the small form controls one at a time into a shared host and checks what they show, what
 * they tell their owner and where the focus goes. `draw` keeps the way to unmount only the latest
 * app, so a test draws once and the hook after it empties the host.
 */
import { afterEach, expect, it } from 'vitest'
import { createApp, h, nextTick, reactive, type VNode } from 'vue'
import BasePagination from './BasePagination.vue'
import SettingsSwitch from './SettingsSwitch.vue'
import TermsLinks from './TermsLinks.vue'

const host = document.body.appendChild(document.createElement('div'))
let unmount: () => void
function draw(render: () => VNode): void {
  const app = createApp({ render })
  app.mount(host)
  unmount = () => app.unmount()
}
afterEach(() => unmount())

// The owner here only notes what it is asked and leaves `modelValue` alone. So both clicks ask for
// true, and the switch goes on showing false.
it('the switch shows its owner’s value until that changes', async () => {
  const asked: boolean[] = []
  const state = reactive({ modelValue: false, loading: false, disabled: false })
  draw(() =>
    h(SettingsSwitch, {
      ...state,
      label: 'Save',
      'onUpdate:modelValue': (value: boolean) => asked.push(value),
    }),
  )
  const button = host.querySelector('button')!
  button.click()
  button.click()
  await nextTick()
  // Falls back to the attribute where the DOM doesn't offer `ariaChecked` as a property.
  expect([asked, button.ariaChecked ?? button.getAttribute('aria-checked')]).toEqual([[true, true], 'false'])
  Object.assign(state, { modelValue: true, loading: true, disabled: true })
  await nextTick()
  // While it is loading and disabled a click asks for nothing, so the count stays at 2.
  button.click()
  expect([asked.length, button.getAttribute('aria-checked')]).toEqual([2, 'true'])
  // Still able to hold the focus while it saves.
  expect([button.getAttribute('aria-disabled'), button.disabled]).toEqual(['true', false])
})

// This owner does take over the page it is told, by the assignment inside the handler. An empty
// list still counts as one page.
it('the pager is there without any rows, tells the chosen page, and follows a list that shrinks', async () => {
  const told: unknown[] = []
  const state = reactive({ modelValue: 1, total: 0, pageSize: 10 })
  draw(() =>
    h(BasePagination, {
      ...state,
      'onUpdate:modelValue': (page: number) => told.push(['model', (state.modelValue = page)]),
      onChange: (page: number) => told.push(['change', page]),
    }),
  )
  const buttons = (): string[] => [...host.querySelectorAll('button')].map((one) => one.textContent!.trim())
  expect(buttons()).toEqual(['Back', '1', 'Next'])
  state.total = 30
  await nextTick()
  host.querySelector<HTMLElement>('[aria-label="3"]')!.click()
  await nextTick()
  // 20 rows make two pages, so page 3 is gone and the pager moves to page 2 by itself. It tells
  // this in the same way as a click, the model first and then the change.
  state.total = 20
  await nextTick()
  expect(told).toEqual([
    ['model', 3],
    ['change', 3],
    ['model', 2],
    ['change', 2],
  ])
})

it.each([
  { button: 'Back', focused: '1' },
  { button: 'Next', focused: '3' },
])('the pager keeps the focus when "$button" reaches the end', ({ button, focused }) => {
  // Page 2 of 3 is one step from either end, where the button just pressed can't go further. The
  // focus then passes to the number of the page reached.
  draw(() => h(BasePagination, { modelValue: 2, total: 30 }))
  const step = [...host.querySelectorAll('button')].find((one) => one.textContent!.trim() === button)!
  step.focus()
  step.click()
  // Read without waiting for a redraw, so the focus has to move during the click itself.
  expect(document.activeElement?.textContent).toBe(focused)
})

it('the legal links stand on the website, whatever the language', () => {
  draw(() => h(TermsLinks))
  // Only the path is compared, as the origin may differ between environments.
  const links = [...host.querySelectorAll('a')].map((link) => [link.textContent, new URL(link.href).pathname])
  expect(links).toEqual([
    ['Terms of Service', '/terms-of-service/'],
    ['Privacy Policy', '/privacy/'],
    ['Compliance Report', '/'],
  ])
})
