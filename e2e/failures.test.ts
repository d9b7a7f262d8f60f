import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import { expectAccessible } from './support/accessibility'
import { endTask, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { cause, listTasks, receivedSound } from './support/tasks'
import { compareSound, FRAME_SECONDS } from './support/timeCodedSound'

let stage: Stage
let visitor: Visitor
let page: Page
beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())
beforeEach(async () => {
  stage.service.world.reset()
  visitor = await openVisitor(stage)
  page = visitor.page
  await page.goto(stage.client.url)
  await signIn(page)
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
  const guest = await openVisitor(stage, { microphone: 'refused' })
  await guest.page.goto(stage.client.url)
  await signIn(guest.page)
  await startButton(guest.page).click()
  await guest.page.getByText('Click the icon in the address bar').first().waitFor()
  await guest.page.getByRole('checkbox', { name: 'Microphone Audio' }).waitFor()
  await expectAccessible(guest.page)
  await guest.context.grantPermissions(['microphone'])
  const microphone = guest.page.getByRole('checkbox', { name: 'Microphone Audio' })
  await microphone.click()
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
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
  await endTask(page)
  expect(await listTasks(stage.service)).toHaveLength(1)
})

it('keeps sending while the page is frozen for three seconds', async () => {
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  const [before] = await listTasks(stage.service)
  const frozen = page.evaluate(() => {
    const end = performance.now() + 3000
    while (performance.now() < end);
  })
  await expect
    .poll(async () => (await listTasks(stage.service))[0]!.audioMs - before!.audioMs, { timeout: 2900 })
    .toBeGreaterThan(2000)
  await frozen
  await endTask(page)
  const sound = compareSound(await receivedSound(stage.service, before!.id))
  expect(sound.brokenEdges).toBe(0)
  expect(sound.missingSeconds).toBeLessThan(2 * FRAME_SECONDS)
})
