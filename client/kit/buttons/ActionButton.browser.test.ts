/*
 * Takes one button in a real browser through busy, disabled and usable again, to check that focus
 * and presses follow its state.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { focused, painted, put, type Stage } from '../testing/stage'
import PrimaryButton from './PrimaryButton.vue'

let stage: Stage
afterEach(() => stage.clear())

it('keeps the focus while it is out of use, takes no press then, and can be left', async () => {
  const isBusy = ref(false)
  const hasNothingToSave = ref(false)
  const onSave = vi.fn(() => (isBusy.value = true))
  // Kept from submitting, since that would load the page anew.
  const onSubmit = vi.fn((event: Event) => event.preventDefault())
  stage = put(() => [
    h('form', { onSubmit }, [
      h('input'),
      h(PrimaryButton, {
        text: 'save',
        loading: isBusy.value,
        disabled: hasNothingToSave.value,
        onClick: onSave,
      }),
    ]),
    h('button', 'next'),
  ])
  const save = document.querySelector<HTMLButtonElement>('form button')!
  save.focus()
  await userEvent.keyboard('{Enter}')
  await painted()
  expect([focused(), save.ariaBusy, save.matches(':disabled')]).toEqual(['save', 'true', false])
  await userEvent.keyboard('{Enter}')
  // Forced, because the driver would otherwise wait for the button to become usable.
  await userEvent.click(save, { force: true })
  expect([onSave.mock.calls.length, onSubmit.mock.calls.length]).toEqual([1, 1])

  // Both change before the next render, so the button goes from busy to disabled without being
  // usable in between.
  hasNothingToSave.value = true
  isBusy.value = false
  await painted()
  expect([focused(), save.ariaDisabled]).toEqual(['save', 'true'])
  await userEvent.keyboard('{Tab}')
  // Once the focus has moved on, the button is truly disabled.
  expect([focused(), save.disabled]).toEqual(['next', true])

  hasNothingToSave.value = false
  await painted()
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}{Enter}')
  expect([focused(), onSave.mock.calls.length]).toEqual(['save', 2])
})
