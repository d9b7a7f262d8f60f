/*
 * Mounts the nickname button with a real store whose user and save function are replaced, opens
 * the dialog by a click and presses Enter twice. Only the second press, which doesn't belong to an
 * input method, may save.
 */
import { createPinia, disposePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { useAuthStore, type UserInfo } from '@/core/account'
import ProfileNicknameButton from './ProfileNicknameButton.vue'

it('saves by Enter, but not by the Enter that ends the composition of a word', async () => {
  const pinia = createPinia()
  const app = createApp(ProfileNicknameButton).use(pinia)
  onTestFinished(() => {
    app.unmount()
    disposePinia(pinia)
  })
  const updateNickname = vi.fn<(name: string) => Promise<void>>(async () => {})
  // Set before mounting, since the label by which the button is found below contains the nickname.
  Object.assign(useAuthStore(), { user: { id: 7, nickname: 'Ada' } as UserInfo, updateNickname })
  const host = document.createElement('div')
  app.mount(host)
  host.querySelector<HTMLElement>('[aria-label="Edit · Nickname · Ada"]')!.click()
  await nextTick()

  const field = document.querySelector('input')!
  field.value = ' 小艾 '
  field.dispatchEvent(new Event('input'))
  // As Safari reports it: the composition is over by then.
  const pressEnter = (keyCode: number) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode }))
  // Browsers give 229 for a key that the input method handles. `key` is Enter in both presses, so
  // only this number tells them apart.
  pressEnter(229)
  expect(updateNickname).not.toHaveBeenCalled()
  pressEnter(13)
  // The spaces typed around the name are gone in what is saved.
  expect(updateNickname).toHaveBeenCalledWith('小艾')
})
