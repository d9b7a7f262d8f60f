import { expect } from 'vitest'
import type { Page } from 'playwright-core'
import { LOCAL_SIGN_IN_CODE } from '../../local/service/areas/signIn'

/** What a person does, by the names that a person sees. */
export async function signIn(page: Page, { address = 'ada@example.com', again = false } = {}): Promise<void> {
  await page.getByRole('button', { name: 'Sign Up/In' }).click()
  if (!again) {
    // Asked once on a device: in which region the account lives.
    await page
      .getByRole('dialog', { name: 'Select server region' })
      .getByRole('button', { name: 'Confirm' })
      .click()
  }
  const dialog = page.getByRole('dialog', { name: 'Welcome to Rovuze' })
  await dialog.getByRole('textbox', { name: 'Email' }).fill(address)
  await dialog.getByRole('button', { name: 'Get code' }).click()
  await dialog.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await dialog.getByRole('checkbox').check()
  await dialog.getByRole('button', { name: 'Login' }).click()
  await dialog.waitFor({ state: 'detached' })
}

export const startButton = (page: Page) => page.getByRole('button', { name: 'Start Translation' })

export async function endTask(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'End Translation' }).click()
  await page
    .getByRole('dialog', { name: 'End Translation' })
    .getByRole('button', { name: 'End', exact: true })
    .click()
  await startButton(page).waitFor()
}

/** The text that a panel shows, once it holds the words. */
export async function readUntil(page: Page, panel: number, words: string): Promise<void> {
  await expect
    .poll(() => page.getByRole('log').nth(panel).textContent(), { timeout: 20_000 })
    .toContain(words)
}
