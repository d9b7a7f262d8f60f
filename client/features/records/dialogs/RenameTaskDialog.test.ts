/*
 * Mounts the rename dialog in a small app whose reactive state plays the parent, and takes it
 * through a refused rename. The typed name has to survive the refusal, while closing and opening
 * again has to bring back the record's current name.
 */
import { createPinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, h, nextTick, reactive } from 'vue'
import { toast } from '@/kit/toast'
import RenameTaskDialog from './RenameTaskDialog.vue'

it('keeps a name that was refused while it is open, and opens with the record’s own', async () => {
  const failed = vi.spyOn(toast, 'error').mockReturnValue(undefined as never)
  const confirmAction = vi.fn(() => Promise.reject(new Error('offline')))
  const state = reactive({ modelValue: false, currentName: 'Budget', confirmAction })
  const app = createApp({
    render: () =>
      h(RenameTaskDialog, {
        ...state,
        'onUpdate:modelValue': (isOpen: boolean) => (state.modelValue = isOpen),
      }),
  })
  app.use(createPinia()).mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  // Looked up anew in the whole document, because the app's root element is never attached to it
  // and opening again may make another input.
  const input = () => document.querySelector<HTMLInputElement>('input')!
  // The first tick carries the new prop into the dialog, the second leaves room for what the
  // dialog changes in response.
  async function show(isOpen: boolean): Promise<void> {
    state.modelValue = isOpen
    await nextTick()
    await nextTick()
  }

  await show(true)
  input().value = 'Harbour'
  input().dispatchEvent(new Event('input'))
  await nextTick()
  input().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  // The refusal arrives asynchronously, and its message is the sign that the dialog has dealt with
  // it.
  await expect.poll(() => failed.mock.calls.length).toBe(1)
  expect(confirmAction).toHaveBeenCalledWith('Harbour')
  expect(input().value).toBe('Harbour')

  await show(false)
  await show(true)
  expect(input().value).toBe('Budget')
})
