/*
 * Checks that one refusing question holds the page, and that questions go with the scope that
 * asked them.
 */
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { askBeforeLeaving, mayLeavePage } from './leaving'

it('holds the page while somebody on it would lose something', async () => {
  let isSaved = false
  const editor = effectScope()
  editor.run(() => {
    askBeforeLeaving(() => true)
    askBeforeLeaving(async () => isSaved)
  })
  expect(await mayLeavePage()).toBe(false)
  isSaved = true
  expect(await mayLeavePage()).toBe(true)
  isSaved = false
  // Drops both questions, so the unsaved state no longer counts.
  editor.stop()
  expect(await mayLeavePage()).toBe(true)
})
