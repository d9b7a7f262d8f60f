/*
 * Mounts a panel with the model selector inside it and sends Escape twice. The first press may
 * close only the list of models, the second the panel. The test holds the panel's open state
 * itself, so it can read who reacted.
 */
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createApp, h, ref } from 'vue'
import '@/kit/styles/tokens.css'
import '@/kit/styles/base.css'
import { PopupPanel } from '@/kit/floating'
import { loadLocale } from '@/locales'
import ModelSelector from './ModelSelector.vue'

test('Escape closes the list of models and leaves the panel open that it was opened from', async () => {
  await loadLocale('en-US')
  const isOpen = ref(true)
  const host = document.body.appendChild(document.createElement('div'))
  const app = createApp({
    render: () =>
      h(
        PopupPanel,
        { label: 'Languages', open: isOpen.value, 'onUpdate:open': (open: boolean) => (isOpen.value = open) },
        { trigger: () => h('button'), default: () => h(ModelSelector, { presentationMode: true }) },
      ),
  })
  app.use(createPinia()).mount(host)
  const sheet = () => document.querySelector('.model-sheet')
  // Listeners run before `dispatchEvent` returns, which is why the last check of `isOpen` needs no
  // polling.
  const press = () =>
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))

  await expect.poll(() => document.querySelector('.model-trigger')).not.toBeNull()
  document.querySelector<HTMLElement>('.model-trigger')!.click()
  await expect.poll(sheet).not.toBeNull()
  press()
  await expect.poll(sheet).toBeNull()
  // Checked once the list is gone, so the same key press has been handled in full.
  expect(isOpen.value).toBe(true)
  press()
  expect(isOpen.value).toBe(false)
  app.unmount()
  host.remove()
})
