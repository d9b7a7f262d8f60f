/*
 * Takes a DataDialog through loading, being left while it loads, being reopened and being loaded,
 * with one reactive object driving its props.
 */
import { expect, it } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h, reactive } from 'vue'
import { put, still } from '../testing/stage'
import DataDialog from './DataDialog.vue'

it('shows its content only once that has loaded, and can be left before', async () => {
  const state = reactive({ modelValue: true, loading: true })
  const stage = put(() =>
    h(
      DataDialog,
      { ...state, 'onUpdate:modelValue': (isOpen) => (state.modelValue = isOpen) },
      () => 'content',
    ),
  )
  // Waits for the dialog to settle, then reads its text; undefined means that no dialog is in the
  // document.
  const shown = async (): Promise<string | undefined> => {
    await still()
    return document.querySelector('[role=dialog]')?.textContent?.trim()
  }
  expect(await shown()).toBe('Loading...')
  await userEvent.click(document.querySelector('button')!)
  expect(await shown()).toBeUndefined()
  // Reopened with loading still true, so the content has to replace the loading text in an open
  // dialog.
  state.modelValue = true
  await shown()
  state.loading = false
  expect(await shown()).toBe('content')
  stage.clear()
})
