/*
 * Takes one visitor through a whole task and checks the screen for accessibility on the way.
 * Afterwards it fetches the sound that the service received and compares it by its time code. The
 * stage and the visitor are opened once and closed in reverse order.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { expectAccessible } from './support/accessibility'
import { endTask, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { listTasks, receivedSound } from './support/tasks'
import { compareSound } from './support/timeCodedSound'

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

it('carries a whole task: sign in, speak, read, pause, resume, end', async () => {
  const { page } = visitor
  await page.goto(stage.client.url)
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  await readUntil(page, 0, '各位早上好')

  await page.getByRole('button', { name: 'Pause Translation' }).click()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Resume Translation' }).click()
  // Index 1 is the part after the pause, so the text must have gone on there.
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
  await expectAccessible(page)
  await endTask(page)
  await expectAccessible(page)
  expect(await page.getByRole('log').first().textContent()).not.toContain('Good morning, everyone')

  const [task] = await listTasks(stage.service)
  // No sound may have reached the service outside the times when it was expected.
  expect(task).toMatchObject({ state: 'ended', strayAudioMs: 0 })
  // The sound leaps forward once, over the pause; nothing else is missing, doubled or out of order.
  expect(compareSound(await receivedSound(stage.service, task!.id)).brokenEdges).toBeLessThanOrEqual(1)
  // Checked last, so it covers the whole journey.
  expect(visitor.problems).toEqual([])
})
