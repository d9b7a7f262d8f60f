/*
 * Checks the device list's buttons and fallback texts from plain data, and that the confirming
 * dialog holds out while its action runs. The dialog's state is reactive, so the second test can
 * end the busy phase and try the same key again.
 */
import { afterEach, expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { labelOf, put, type Stage, still } from '../testing/stage'
import DeviceSessionDialog from './DeviceSessionDialog.vue'
import DeviceSessionList from './DeviceSessionList.vue'

let stage: Stage
afterEach(() => stage.clear())

it('offers to log out only other devices that allow it, and words what is unknown', () => {
  const bare = { lastActiveAt: null, isCurrent: false, canRevoke: true }
  // The first is the current device and the second can't be revoked, which leaves one button, for
  // the device without a name.
  const devices = [
    { ...bare, sessionId: 'a', deviceName: 'Mine', isCurrent: true },
    { ...bare, sessionId: 'b', deviceName: 'Old', canRevoke: false },
    { ...bare, sessionId: 'c' },
  ]
  stage = put(() => h(DeviceSessionList, { devices }))
  expect([...document.querySelectorAll('button')].map((button) => [labelOf(button), button.title])).toEqual([
    ['Logout', 'Log out Unknown device'],
  ])
  expect(document.querySelector('li')!.innerText).toBe(
    'Mine · This device\n\nUnknown · Unknown location · Last activity unknown',
  )
})

it('the question cannot be closed while its action runs', async () => {
  const state = reactive({ modelValue: true, busy: true })
  stage = put(() =>
    h(DeviceSessionDialog, { ...state, 'onUpdate:modelValue': (isOpen) => (state.modelValue = isOpen) }),
  )
  await still()
  await userEvent.keyboard('{Escape}')
  await still()
  // The Escape changed nothing: the dialog is still there, and its three buttons are disabled.
  expect(document.querySelectorAll('[role=dialog] button:disabled')).toHaveLength(3)
  state.busy = false
  await still()
  await userEvent.keyboard('{Escape}')
  // The same key closes the dialog once busy is false.
  expect(state.modelValue).toBe(false)
})
