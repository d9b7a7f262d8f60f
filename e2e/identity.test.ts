/*
 * Checks that windows of one browser agree on who is signed in and in which workspace. Pages of
 * one browser context share their storage, so a change in one window has to reach the other
 * without a reload. The first test signs in and out across two windows; the second opens a visitor
 * of its own and switches the workspace while a task runs.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import { expectAccessible } from './support/accessibility'
import { comeBack, openSettings, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { listTasks } from './support/tasks'

let stage: Stage
let visitor: Visitor
beforeAll(async () => {
  stage = await openStage()
  visitor = await openVisitor(stage)
})
afterAll(async () => {
  await visitor?.close()
  await stage?.close()
})

const signInButton = (page: Page) => page.getByRole('button', { name: 'Sign Up/In' })

it('is one person in two windows: signing in and out in one is followed by the other', async () => {
  const first = visitor.page
  const second = await visitor.context.newPage()
  await Promise.all([first.goto(stage.client.url), second.goto(stage.client.url)])
  // The second window is left with its sign-in dialog open, to see it close by itself once the
  // first has signed in.
  await signInButton(second).click()
  await second.getByRole('button', { name: 'Confirm' }).click()
  await second.getByRole('dialog', { name: 'Welcome to Vavuze ZI' }).waitFor()
  await signIn(first, { again: true })
  await signInButton(second).waitFor({ state: 'detached' })
  await second.getByRole('dialog').waitFor({ state: 'detached' })

  // A task that runs in one window ends with the sign-in that it belongs to, wherever that was lost.
  await first.bringToFront()
  await startButton(first).click()
  await readUntil(first, 0, 'Good morning')
  await second.getByRole('button', { name: 'Profile' }).click()
  await second.getByRole('button', { name: 'Log out' }).click()
  await second.getByRole('dialog', { name: 'Logout' }).getByRole('button', { name: 'Exit' }).click()
  // The first window falls back to its signed-out home screen, and the service confirms below that
  // no task is still connected.
  await signInButton(first).waitFor()
  await startButton(first).waitFor()
  await expectAccessible(first)
  expect((await listTasks(stage.service)).filter(({ connected }) => connected)).toEqual([])
})

it('opens the record of a task in its own workspace, and then keeps to the one that another window chose', async () => {
  // Written straight into the service's world, before this visitor signs in.
  stage.service.world.settings.organisations = 1
  const { context, page: first, close } = await openVisitor(stage)
  await comeBack(first, stage, { address: 'grace@example.com' })
  await startButton(first).click()
  await readUntil(first, 0, 'Good morning')

  const second = await context.newPage()
  await second.goto(stage.client.url)
  await openSettings(second)
  // The button bears the name of the current workspace, so its text tells which one a window is
  // in.
  const workspace = (page: Page) => page.getByRole('button', { name: 'Switch workspace' })
  await workspace(second).click()
  await second.getByRole('button', { name: 'Northlight Logistics' }).click()
  // The task began in the workspace that the second window has left meanwhile. Its record must
  // open all the same.
  await first.getByRole('button', { name: 'End Translation' }).click()
  await first.getByRole('button', { name: 'End', exact: true }).click()

  await first.waitForURL('**/trans-task**')
  await first.getByText('Good morning').first().waitFor()
  await first.getByRole('button', { name: 'Close' }).click()
  await openSettings(first)
  // Closing the record must not bring the old workspace back, so both windows are asked. Polling
  // gives the change time to arrive.
  for (const page of [first, second])
    await expect.poll(() => workspace(page).textContent()).toContain('Northlight')
  await close()
})
