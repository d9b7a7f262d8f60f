import { expect } from 'vitest'
import type { Page } from 'playwright-core'
import { LOCAL_SIGN_IN_CODE } from '../../local/service/areas/signIn'
import { clientOf } from '../../local/service/testing'
import type { Stage } from './stage'

/** What a device keeps of somebody who has signed in on it. */
export async function rememberSignIn(
  { service }: Stage,
  address = 'ada@example.com',
): Promise<Record<string, string>> {
  const { signIn: enter, call } = clientOf(service)
  const token = await enter(address)
  const { data: user } = (await call('GET', '/api/user/info', { token })).envelope
  const credentials = { version: 1, token, userId: String(user.id), region: 'global' }
  return {
    rovuze_auth_credentials_v1: JSON.stringify(credentials),
    auth: JSON.stringify({ loginType: 'email', lastLoginMethod: 'email', user }),
    app_region: 'global',
    first_time_select_server_region_dialog_shown: '1',
    privacy_agreed: 'true',
  }
}

/**
 * Opens the client as somebody who has signed in on this device before. Journeys about the sign-in itself, or
 * about a first visit, walk through `signIn`.
 */
export async function comeBack(
  page: Page,
  stage: Stage,
  { address = 'ada@example.com', url = stage.client.url } = {},
): Promise<void> {
  await page.addInitScript(
    (entries) => {
      // Whoever signs out later stays signed out.
      if (origin !== 'null' && !localStorage.rovuze_auth_credentials_v1) Object.assign(localStorage, entries)
    },
    await rememberSignIn(stage, address),
  )
  await page.goto(url)
}

/** What a person does, by the names that a person sees. */
export async function signIn(page: Page, options: { address?: string; again?: boolean } = {}): Promise<void> {
  await page.getByRole('button', { name: 'Sign Up/In' }).click()
  await answerSignIn(page, options)
}

/** For a sign-in that is being asked for already. */
export async function answerSignIn(
  page: Page,
  { address = 'ada@example.com', again = false } = {},
): Promise<void> {
  if (!again) {
    // Asked once on a device: in which region the account lives.
    await page
      .getByRole('dialog', { name: 'Select server region' })
      .getByRole('button', { name: 'Confirm' })
      .click()
  }
  const dialog = page.getByRole('dialog', { name: 'Welcome to Vavuze ZI' })
  await dialog.getByRole('textbox', { name: 'Email' }).fill(address)
  await dialog.getByRole('button', { name: 'Get code' }).click()
  await dialog.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await dialog.getByRole('checkbox').check()
  await dialog.getByRole('button', { name: 'Login' }).click()
  await dialog.waitFor({ state: 'detached' })
}

/** The mainland's own region signs in by phone. */
export async function signInOnMainland(page: Page, clientUrl: string): Promise<void> {
  // A change of region would bring its own language.
  await page.addInitScript(() => localStorage.setItem('app_region', 'cn'))
  await page.goto(`${clientUrl}/cn`)
  await page.getByRole('button', { name: 'Sign Up/In' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await answerMainlandSignIn(page)
}

export async function answerMainlandSignIn(page: Page): Promise<void> {
  const dialog = page.getByRole('dialog', { name: 'Welcome to Vavuze ZI' })
  await dialog.getByRole('textbox', { name: 'Phone' }).fill('13800138000')
  await dialog.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await dialog.getByRole('checkbox').check()
  await dialog.getByRole('button', { name: 'Login', exact: true }).click()
  await dialog.waitFor({ state: 'detached' })
}

export const startButton = (page: Page) => page.getByRole('button', { name: 'Start Translation' })

/** From the home screen into the settings, and there to a section by its name. */
export async function openSettings(page: Page, section?: string) {
  await page.getByRole('button', { name: 'Profile', exact: true }).click()
  const settings = page.getByRole('dialog', { name: 'Settings', exact: true })
  await settings.waitFor()
  if (section) await settings.getByRole('navigation').getByRole('button', { name: section }).click()
  return settings
}

/** From the home screen to the library of records. */
export async function goToRecords(page: Page): Promise<void> {
  await openSettings(page, 'Meeting Records')
  await page.locator('[data-records-route-surface]').first().waitFor()
  // Copies of both pages play the transition.
  await page.locator('.settings-route-ghost').waitFor({ state: 'detached' })
}

/** Ends the task and waits for its record. */
export async function endTaskAtRecord(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'End Translation' }).click()
  await page
    .getByRole('dialog', { name: 'End Translation' })
    .getByRole('button', { name: 'End', exact: true })
    .click()
  await page.getByRole('heading', { name: 'Meeting Records' }).waitFor()
}

/** Ends the task and returns from its record to the home screen. */
export async function endTask(page: Page): Promise<void> {
  await endTaskAtRecord(page)
  await page.locator('[data-records-route-surface] > header').getByRole('button', { name: 'Close' }).click()
  await startButton(page).waitFor()
}

/** The text that a panel shows, once it holds the words. */
export async function readUntil(page: Page, panel: number, words: string): Promise<void> {
  await expect
    .poll(() => page.getByRole('log').nth(panel).textContent(), { timeout: 20_000 })
    .toContain(words)
}

export const loudspeaker = (page: Page, panel = 0) =>
  page.getByRole('button', { name: /^Voice playback: o/ }).nth(panel)

/** Opens the settings behind a panel's loudspeaker. Escape closes them. */
export async function openSpeechSettings(page: Page, panel = 0) {
  await loudspeaker(page, panel).click()
  const settings = page.getByRole('dialog', { name: 'Voice playback' })
  await settings.waitFor()
  return settings
}
