/*
 * Mounts both region dialogs with a sign-out that fails, put in through the port, and checks what
 * the person is left with. Both show the same toast; the confirmation stays open for another try,
 * and the first-time dialog doesn't go on to the sign-in. Buttons are looked up by text in the
 * whole document, so each app has to be unmounted before the next test.
 */
import { createPinia, disposePinia, type Pinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type App, type Component, createApp, nextTick } from 'vue'
import { accountPort } from '@/core/account'
import { connectPort } from '@/core/port'
import { regionSwitchPort } from '@/core/region'
import { useUiStore } from '@/core/ui'
import SelectServerRegionDialog from './SelectServerRegionDialog.vue'
import SwitchRegionConfirm from './SwitchRegionConfirm.vue'

let app: App
let pinia: Pinia
const toasts: unknown[] = []
const FAILED = 'Unable to switch regions. Please try again.'

beforeEach(() => {
  localStorage.clear()
  toasts.length = 0
  pinia = createPinia()
  // The failures are intended, so error logs about them are kept out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {})
  connectPort(accountPort, { toast: (_type, { message }) => void toasts.push(message) })
})
afterEach(() => {
  app.unmount()
  disposePinia(pinia)
})

function draw(component: Component) {
  app = createApp(component).use(pinia)
  return app.mount(document.body.appendChild(document.createElement('div')))
}
async function settle(): Promise<void> {
  // A click sets off a chain of promises and renders that a single `nextTick` may not cover.
  for (let turn = 0; turn < 8; turn += 1) await nextTick()
}
function button(name: string): HTMLButtonElement {
  return [...document.querySelectorAll('button')].find((one) => one.textContent?.includes(name))!
}

it('says that the region was not switched, and lets it be tried again', async () => {
  let fail!: (reason: Error) => void
  // Keeps the sign-out pending until the test calls `fail`, so the state during the switch can be
  // checked as well. `fail` is set only once the dialog has asked for the sign-out.
  connectPort(regionSwitchPort, { signOut: () => new Promise((_, reject) => (fail = reject)) })
  draw(SwitchRegionConfirm)
  const ui = useUiStore()
  ui.showSwitchRegionConfirm = true
  await settle()
  button('Confirm').click()
  await settle()
  expect([button('Confirm').disabled, ui.showSwitchRegionConfirm]).toEqual([true, true])
  // Pressed during the switch, Cancel must not close the dialog; the check after the failure finds
  // it still open.
  button('Cancel').click()
  fail(new Error('offline'))
  await settle()
  expect([toasts, button('Confirm').disabled, ui.showSwitchRegionConfirm]).toEqual([[FAILED], false, true])
  button('Cancel').click()
  expect(ui.showSwitchRegionConfirm).toBe(false)
})

it('says so, too, when the region was chosen before the first sign-in', async () => {
  connectPort(regionSwitchPort, { signOut: () => Promise.reject(new Error('offline')) })
  const dialog = draw(SelectServerRegionDialog) as InstanceType<typeof SelectServerRegionDialog>
  dialog.showDialog()
  await settle()
  button('in mainland China').click()
  await settle()
  button('Confirm').click()
  await settle()
  expect([toasts, useUiStore().showLoginModal]).toEqual([[FAILED], false])
})
