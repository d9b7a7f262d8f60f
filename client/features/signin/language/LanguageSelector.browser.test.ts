import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { h } from 'vue'
import { put, type Stage } from '@/kit/testing/stage'
import { getCurrentLocale, setLocale } from '@/locales'
import LanguageSelector from './LanguageSelector.vue'

let stage: Stage
afterEach(() => {
  stage.clear()
  setLocale('en-US')
})

test.each([
  { variant: 'default', isOpen: 'true', locale: 'en-US' },
  { variant: 'onboarding', isOpen: 'false', locale: 'fr-FR' },
] as const)('in the $variant form one click leaves $locale in force', async ({ variant, isOpen, locale }) => {
  setLocale('en-US')
  stage = put(() => h(LanguageSelector, { variant }))
  const pill = page.getByRole('button', { name: 'English' }).element()
  await page.elementLocator(pill).click()
  await page.getByRole('button', { name: 'Français' }).click()
  await expect.poll(() => [pill.ariaExpanded, getCurrentLocale()]).toEqual([isOpen, locale])
})
