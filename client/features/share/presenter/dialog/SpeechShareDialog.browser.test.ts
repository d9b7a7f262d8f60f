/*
 * Mounts the share dialog in a real browser at the start flow's first step and presses Enter
 * twice. The second press must not reach the button that starts the task.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { put, still } from '@/kit/testing/stage'
import { loadLocale } from '@/locales'
import SpeechShareDialog from './SpeechShareDialog.vue'

it('starts no presentation by a second Enter on "Next", however late it comes', async () => {
  await loadLocale()
  const onStartTask = vi.fn<() => void>()
  const stage = put(() =>
    h(SpeechShareDialog, {
      modelValue: true,
      sourceLang: 'auto',
      mainTargetLang: 'en',
      targetLangs: ['en', 'zh', 'ja'],
      modelCode: '1.1B2',
      session: null,
      shareUrl: '',
      loading: false,
      speechModeEnabled: true,
      canEditMode: true,
      startFlow: true,
      onStartTask,
    }),
  )
  onTestFinished(() => stage.clear())
  await still()
  // Enter goes to whatever has the focus, so the button gets it first.
  page.getByRole('button', { name: 'Next' }).element().focus()
  await userEvent.keyboard('{Enter}')
  // Proves that the first Enter has moved the flow on.
  await expect.element(page.getByRole('button', { name: 'Start' })).toBeVisible()
  // Real time passes here, so a guard that lapses within 1300 ms would fail the test.
  await new Promise((resolve) => setTimeout(resolve, 1300))
  await userEvent.keyboard('{Enter}')
  await still()
  expect(onStartTask).not.toHaveBeenCalled()
})
