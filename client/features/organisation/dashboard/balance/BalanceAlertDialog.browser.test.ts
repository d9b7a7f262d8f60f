/*
 * Drives the balance alert dialog with real keyboard input in a browser and watches what reaches
 * the faked save call. The open state lives in `isOpen`, which the dialog changes through its
 * model event and the tests change directly.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { put, type Stage, still } from '@/kit/testing/stage'
import { loadLocale } from '@/locales'
import { costsApi } from '../../report/costsApi'
import BalanceAlertDialog from './BalanceAlertDialog.vue'

const isOpen = ref(false)
const threshold = page.getByRole('textbox')
let stage: Stage

beforeEach(async () => {
  await loadLocale()
  isOpen.value = true
  stage = put(() =>
    h(BalanceAlertDialog, {
      config: { enabled: true, threshold: 300 },
      modelValue: isOpen.value,
      'onUpdate:modelValue': (open: boolean) => (isOpen.value = open),
    }),
  )
  await still()
})
afterEach(() => {
  stage.clear()
  vi.restoreAllMocks()
})

// An emptied field saves 50, and a decimal comma is understood: '12,5' becomes 12.5.
it.each([
  ['', 50],
  ['12,5', 12.5],
])('saves nothing for half a number, and for "%s" %d', async (typed, saved) => {
  const save = vi.spyOn(costsApi, 'saveBalanceAlertConfig').mockResolvedValue(undefined as never)
  await threshold.click()
  // A lone 'e' must show the error and save nothing; the field is then cleared for the second
  // attempt.
  await userEvent.keyboard('e{Enter}')
  expect([save.mock.calls, document.querySelector('.org-error') !== null]).toEqual([[], true])
  await userEvent.keyboard('{Control>}a{/Control}{Backspace}')
  await userEvent.keyboard(`${typed}{Enter}`)
  expect(save.mock.calls).toEqual([[{ enabled: true, threshold: saved }]])
})

it('saves nothing by the Enter that takes over the digits of a Chinese or Japanese keyboard', async () => {
  const save = vi.spyOn(costsApi, 'saveBalanceAlertConfig').mockResolvedValue(undefined as never)
  await threshold.click()
  // Dispatched by hand, since an Enter that belongs to an input method has to carry `isComposing`.
  threshold
    .element()
    .dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true }))
  await still()
  expect([save.mock.calls, isOpen.value]).toEqual([[], true])
})

it('leaves what is typed after a second opening alone when the first save is answered', async () => {
  let succeed!: () => void
  vi.spyOn(costsApi, 'saveBalanceAlertConfig').mockReturnValue(
    new Promise((resolve) => (succeed = resolve as never)),
  )
  await threshold.click()
  await userEvent.keyboard('{Enter}')
  // Closes and reopens the dialog while the first save is pending. Its late answer must neither
  // close the new opening nor replace the 20 typed there.
  for (const open of [false, true]) {
    isOpen.value = open
    await still()
  }
  await threshold.fill('20')
  succeed()
  await still()
  expect([isOpen.value, (threshold.element() as HTMLInputElement).value]).toEqual([true, '20'])
})
