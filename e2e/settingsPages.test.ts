/*
 * Checks how the Security page lists signed-in devices, signs them out and limits their number.
 * One test uses a second browser that really is signed in, the other writes twelve extra sessions
 * straight into the service's map. Both set visitor and page themselves, and button depends on
 * page, so it can be used only after that. Each test compares the first visitor's problems as its
 * last step.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, onTestFinished } from 'vitest'
import { expectAccessible } from './support/accessibility'
import { comeBack, signIn, startButton } from './support/journey'
import { openSettingsPage } from './support/settingsPage'
import { openStage, openVisitor, type Stage } from './support/stage'
import { listTasks } from './support/tasks'

let stage: Stage
let visitor: { page: Page; problems: string[]; close(): Promise<void> }
let page: Page
beforeEach(async () => {
  stage = await openStage()
})
afterEach(async () => {
  await visitor?.close()
  await stage?.close()
})

const button = (name: string) => page.getByRole('button', { name, exact: true })

it('signs a second device out, which notices, and then lowers the device limit', async () => {
  const first = await openVisitor(stage)
  const { page: second, close } = await openVisitor(stage)
  // afterEach closes only what visitor holds, so the second browser registers its own closing.
  onTestFinished(close)
  visitor = first
  page = first.page
  for (const device of [page, second]) {
    await device.goto(stage.client.url)
    await signIn(device)
  }
  const settings = await openSettingsPage(page, 'Security')
  await settings.getByText('2 of 20').waitFor()
  await expectAccessible(page, 'the security page')

  const limit = page.getByRole('textbox', { name: 'Maximum signed-in devices' })
  await button('Edit').click()
  await limit.fill('1')
  // Two devices are signed in and the new limit is 1, so 2 - 1 = 1 has to go first. Until then
  // Save stays disabled.
  await page.getByText('Log out at least 1 before setting the limit to 1.').waitFor()
  expect(await button('Save').isDisabled()).toBe(true)
  await button('Cancel').click()

  // Playwright insists on a single match, so this also shows that just one of the two devices can
  // be logged out from here.
  await settings.getByTitle(/^Log out Chrome/).click()
  await page
    .getByRole('dialog', { name: 'Log out this device?' })
    .getByRole('button', { name: 'Logout' })
    .click()
  await settings.getByText('1 of 20').waitFor()
  // The second browser still shows its signed-in page and learns of the sign-out when it tries to
  // start. It must drop the profile, and no task may come of the attempt.
  await startButton(second).click()
  await second.getByRole('button', { name: 'Profile' }).waitFor({ state: 'detached' })
  expect(await listTasks(stage.service)).toEqual([])

  await button('Edit').click()
  await limit.fill('1')
  await limit.press('Enter')
  await settings.getByText('1 of 1').waitFor()
  expect(visitor.problems).toEqual([])
})

it('pages through many devices without losing one, and signs all others out', async () => {
  visitor = await openVisitor(stage)
  page = visitor.page
  await comeBack(page, stage)
  const { sessions } = stage.service.world
  // Only one session exists at this point, so the first entry is the visitor's own. It is the
  // pattern for the others.
  const own = [...sessions.values()][0]!
  for (let age = 1; age <= 12; age++) {
    // Each session is a minute older than the one before: Laptop 3 was last active three minutes
    // before the own device. That gives the list a definite order, with the legacy session as the
    // oldest.
    const [id, lastActiveAt] = [`old-${age}`, own.lastActiveAt - age * 60_000]
    const device = { ...own.device, id, name: `Laptop ${age}` }
    sessions.set(id, { ...own, id, device, lastActiveAt, isLegacy: age === 12 })
  }
  const settings = await openSettingsPage(page, 'Security')
  const devices = settings.getByRole('listitem').filter({ hasText: 'Last active' })
  const question = page.getByRole('dialog', { name: /^Log out .*\?$/ })
  // Removes a device before the next page is loaded. The rest move up by one, so a next page
  // counted by position would skip a device.
  await settings.getByTitle('Log out Laptop 3').click()
  await question.getByRole('button', { name: 'Logout' }).click()
  await question.waitFor({ state: 'detached' })

  await button('Load more').press('Enter')
  await devices.filter({ hasText: 'Legacy session' }).waitFor()
  // Thirteen sessions less Laptop 3 make twelve, the own device included. The question below
  // therefore speaks of 11 others.
  expect(await devices.count()).toBe(12)
  // Load more was pressed by keyboard, so the focus must still be on something inside the settings
  // afterwards.
  await expect.poll(() => settings.locator(':focus').count()).toBe(1)
  await expectAccessible(page, 'a long list of devices')

  await button('Log out other devices').click()
  await question.getByText('11 other devices').waitFor()
  await question.getByText('Legacy session').waitFor()
  await question.getByRole('button', { name: 'Logout' }).click()
  await expect.poll(() => devices.count()).toBe(1)
  // The service's own map has to agree with the screen: everything but the visitor's session is
  // gone.
  expect([...sessions.keys()]).toEqual([own.id])
  await expect.poll(() => settings.locator(':focus').textContent()).toContain('Refresh')
  expect(visitor.problems).toEqual([])
})
