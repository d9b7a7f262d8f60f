import type { Locator, Page } from 'playwright-core'

/** Opens the settings panel from the home screen at one of its sections, and answers with the panel. */
export async function openSettingsPage(page: Page, section: string): Promise<Locator> {
  await page.getByRole('button', { name: 'Profile' }).click()
  const settings = page.getByRole('dialog', { name: 'Settings', exact: true })
  await settings.getByRole('navigation').getByRole('button', { name: section, exact: true }).click()
  return settings
}
