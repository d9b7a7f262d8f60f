import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import { focused, painted, put } from '../testing/stage'
import PrimaryButton from './PrimaryButton.vue'

it('has the focus again after its work, unless that has gone elsewhere, and leaves the page where it is', async () => {
  const isBusy = ref(false)
  const isDisabled = ref(false)
  const stage = put(() => [
    h(PrimaryButton, {
      text: 'save',
      loading: isBusy.value,
      disabled: isDisabled.value,
      onClick: () => (isBusy.value = true),
    }),
    h('button', 'other'),
    h('div', { style: 'height: 3000px' }),
  ])
  const after = async (meanwhile?: () => Promise<void>): Promise<string | null> => {
    await userEvent.click(document.querySelector('button')!)
    await painted()
    await meanwhile?.()
    // What follows from the work may take a moment too.
    isDisabled.value = true
    isBusy.value = false
    await painted()
    isDisabled.value = false
    await painted()
    return focused()
  }
  expect(await after()).toBe('save')
  expect(await after(() => userEvent.click(document.querySelectorAll('button')[1]!))).toBe('other')
  expect(await after(async () => window.scrollTo(0, 2000))).toBe('save')
  expect(window.scrollY).toBe(2000)
  stage.clear()
})
