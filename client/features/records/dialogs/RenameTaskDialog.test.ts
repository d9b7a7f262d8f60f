import { createPinia, setActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import { useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { ownedLocator } from '../stores/titles'
import RenameTaskDialog from './RenameTaskDialog.vue'

it('offers a name again that was not saved when the session ended, for its record alone and until it is saved', async () => {
  vi.spyOn(toast, 'success').mockReturnValue(undefined as never)
  const failed = vi.spyOn(toast, 'error').mockReturnValue(undefined as never)
  const pinia = setActivePinia(createPinia())
  const signIn = (id: string | null): void =>
    useAuthStore().syncCredentials({ version: 1, token: id && tokenOf({ id }), userId: id, region: 'global' })
  signIn('7')

  const rename = vi.fn(async (_name: string): Promise<void> => {})
  const state = reactive({ modelValue: false, locator: ownedLocator(1), currentName: 'Budget' })
  const app = createApp({
    render: () =>
      h(RenameTaskDialog, {
        ...state,
        confirmAction: rename,
        'onUpdate:modelValue': (isOpen: boolean) => (state.modelValue = isOpen),
      }),
  })
  app.use(pinia).mount(document.createElement('div'))
  onTestFinished(() => app.unmount())

  const input = () => document.querySelector<HTMLInputElement>('input')!
  const press = (name: string) =>
    [...document.querySelectorAll('button')].find((one) => one.textContent?.trim() === name)!.click()
  async function open(taskId: number): Promise<string> {
    state.modelValue = false
    await nextTick()
    Object.assign(state, { modelValue: true, locator: ownedLocator(taskId) })
    await nextTick()
    await nextTick()
    return input().value
  }
  async function type(name: string): Promise<void> {
    input().value = name
    input().dispatchEvent(new Event('input'))
    await nextTick()
  }

  expect(await open(1)).toBe('Budget')
  await type('Harbour')
  rename.mockImplementationOnce(async () => {
    signIn(null)
    throw new Error('The session has ended')
  })
  press('Confirm')
  await expect.poll(() => failed.mock.calls.length).toBe(1)
  state.modelValue = false
  signIn('7')
  expect([await open(2), await open(1)]).toEqual(['Budget', 'Harbour'])

  press('Confirm')
  await expect.poll(() => state.modelValue).toBe(false)
  expect(rename).toHaveBeenLastCalledWith('Harbour')
  expect(await open(1)).toBe('Budget')

  await type('Quay')
  press('Cancel')
  expect(await open(1)).toBe('Budget')
})
