/*
 * Draws the nickname button, opens its field and presses Enter twice, once as the end of a
 * composition and once as a real key press. Only the second may save.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { useAuthStore, type UserInfo } from '@/core/account'
import { draw, type Screen, settle } from '../testing/screen'
import ProfileNicknameButton from './ProfileNicknameButton.vue'

let screen: Screen
afterEach(() => screen.close())

it('saves by Enter, but not by the Enter that ends the composition of a word', async () => {
  screen = await draw(ProfileNicknameButton)
  const updateNickname = vi.fn<(name: string) => Promise<void>>(async () => {})
  Object.assign(useAuthStore(), { user: { id: 7, nickname: 'Ada' } as UserInfo, updateNickname })
  await settle()
  await screen.press('Edit · Nickname · Ada')

  const field = screen.find('input') as HTMLInputElement
  field.value = ' 小艾 '
  field.dispatchEvent(new Event('input'))
  // As Safari reports it: the composition is over by then.
  const pressEnter = (keyCode: number) =>
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode }))
  // Both events carry the key "Enter", so only the key code tells them apart: browsers report 229
  // for a key that the input method handles.
  pressEnter(229)
  expect(updateNickname).not.toHaveBeenCalled()
  pressEnter(13)
  // The spaces around the name are trimmed before it is saved.
  expect(updateNickname).toHaveBeenCalledWith('小艾')
})
