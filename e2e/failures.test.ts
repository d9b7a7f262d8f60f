/*
 * Interrupts a task in four ways (unreachable service, refused microphone, revoked sessions,
 * dropped connection) and checks that the page says so accessibly and that the task then starts or
 * goes on. One stage serves the whole run, while the shared `visitor` and `page` are replaced
 * before each test. Each test ends its task itself, before the visitor is closed.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import { expectAccessible } from './support/accessibility'
import { comeBack, endTask, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { cause, listTasks } from './support/tasks'

let stage: Stage
let visitor: Visitor
let page: Page
beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())
beforeEach(async () => {
  // The stage outlives the tests, so its world is reset before the visitor arrives; the last test
  // relies on this when it expects exactly one task.
  stage.service.world.reset()
  visitor = await openVisitor(stage)
  page = visitor.page
  await comeBack(page, stage)
})
afterEach(() => visitor.close())

async function notice(words: string | RegExp): Promise<void> {
  await page.getByText(words).first().waitFor()
  await expectAccessible(page)
}

it('tells that the service cannot be reached, and starts the next time', async () => {
  await page.route('**/api/**', (route) => route.abort('connectionrefused'))
  await startButton(page).click()
  await notice('Failed to start task, please try again')
  await page.unroute('**/api/**')
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await endTask(page)
})

it('asks for a sound source after a refused microphone, and starts once it is allowed', async () => {
  // Needs a visitor of its own, because the microphone is refused at opening. `afterEach` closes
  // only the shared visitor, so this one is closed at the end of the test.
  const guest = await openVisitor(stage, { microphone: 'refused' })
  await comeBack(guest.page, stage)
  await startButton(guest.page).click()
  await guest.page.getByText('Click the icon in the address bar').first().waitFor()
  await guest.page.getByRole('checkbox', { name: 'Microphone Audio' }).waitFor()
  await expectAccessible(guest.page)
  await guest.context.grantPermissions(['microphone'])
  const microphone = guest.page.getByRole('checkbox', { name: 'Microphone Audio' })
  await microphone.click()
  // `isChecked` answers at once without waiting, hence the poll.
  await expect.poll(() => microphone.isChecked()).toBe(true)
  await guest.page.keyboard.press('Escape')
  await startButton(guest.page).click()
  await readUntil(guest.page, 0, 'Good morning')
  await endTask(guest.page)
  await guest.close()
})

it('asks to sign in again after a refused token, and starts the next time', async () => {
  await cause(stage.service, { revokeSessions: true })
  await startButton(page).click()
  const dialog = page.getByRole('dialog', { name: 'Welcome to Vavuze ZI' })
  await dialog.waitFor()
  await expectAccessible(page)
  await dialog.getByRole('button', { name: 'Close' }).click()
  await signIn(page, { again: true })
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await endTask(page)
})

it('brings a lost connection back by itself, without losing the task', async () => {
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  await cause(stage.service, { drop: true })
  await notice(/reconnect/i)
  // Index 1 is read after the drop, and one listed task shows that the old task went on instead of
  // a second one starting.
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
  await endTask(page)
  expect(await listTasks(stage.service)).toHaveLength(1)
})
