/*
 * Drives the language selector in a browser, once by mouse in two variants and once by keyboard
 * alone, and checks the locale in force along with the open state or the focus. The locale is
 * shared by all tests, so each sets English first and the hook puts it back afterwards.
 */
import { afterEach, expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h } from 'vue'
import { focused, put, type Stage, still } from '@/kit/testing/stage'
import { getCurrentLocale, setLocale } from '@/locales'
import LanguageSelector from './LanguageSelector.vue'

let stage: Stage
afterEach(() => {
  stage.clear()
  setLocale('en-US')
})

// The default form only marks the choice and stays open, while the onboarding form applies it at
// once and closes.
test.each([
  { variant: 'default', isOpen: 'true', locale: 'en-US' },
  { variant: 'onboarding', isOpen: 'false', locale: 'fr-FR' },
] as const)('in the $variant form one click leaves $locale in force', async ({ variant, isOpen, locale }) => {
  setLocale('en-US')
  stage = put(() => h(LanguageSelector, { variant }))
  // Kept as an element, because its name follows the language and a search for 'English' would
  // miss it after the change.
  const pill = page.getByRole('button', { name: 'English' }).element()
  await page.elementLocator(pill).click()
  await page.getByRole('radio', { name: 'Français' }).click()
  await expect.poll(() => [pill.ariaExpanded, getCurrentLocale()]).toEqual([isOpen, locale])
})

test('the keyboard opens the list at the current language, finds others by name and leads back', async () => {
  setLocale('en-US')
  stage = put(() => h(LanguageSelector))
  async function press(keys: string): Promise<string | null> {
    await userEvent.keyboard(keys)
    await still()
    return focused()
  }
  async function open(): Promise<void> {
    await press('{ArrowDown}')
    await expect.poll(() => document.activeElement?.role).toBe('radio')
  }
  document.querySelector<HTMLElement>('.language-pill')!.focus()
  await open()
  expect(await press('{ArrowDown}')).toBe('日本語')
  expect(await press('{End}{Home}')).toBe('中文（简体）')
  expect(await press('fr')).toBe('Français')
  // Escape drops the marked language, so focus returns to a pill that still says English.
  expect(await press('{Escape}')).toBe('English')
  await open()
  expect(await press('de{Tab}')).toBe('Confirm')
  await press('{Enter}')
  await expect.poll(() => [getCurrentLocale(), focused()]).toEqual(['de-DE', 'Deutsch'])
})
