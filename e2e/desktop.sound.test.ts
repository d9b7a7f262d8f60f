/*
 * Takes one translation task through the window of the desktop application, from signing in to
 * ending it, and then examines the sound that the service received for it.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { expectAccessible } from './support/accessibility'
import { openDesktop, type DesktopVisitor } from './support/desktop'
import { endTask, readUntil, signIn, startButton } from './support/journey'
import { openStage, type Stage } from './support/stage'
import { listTasks, receivedSound } from './support/tasks'
import { compareSound, FRAME_SECONDS } from './support/timeCodedSound'

let stage: Stage
let visitor: DesktopVisitor
beforeEach(async () => {
  stage = await openStage()
  visitor = await openDesktop(stage)
})
afterEach(async () => {
  // Either may be unset if the setup failed halfway. The window goes first, while the stage it
  // talks to still runs.
  await visitor?.close()
  await stage?.close()
})

it('carries a whole task in the window of the desktop application', async () => {
  const { page } = visitor
  // Comes ten seconds into a task, which a busy machine may still be in.
  await page.addLocatorHandler(page.getByRole('dialog', { name: /^No Computer Audio/ }), (notice) =>
    notice.getByRole('button', { name: 'Got it' }).dispatchEvent('click'),
  )
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
  await expectAccessible(page)
  await endTask(page)
  await expectAccessible(page)

  const [task] = await listTasks(stage.service)
  const sound = compareSound(await receivedSound(stage.service, task!.id))
  expect(sound.brokenEdges).toBe(0)
  // Less than two frames may be lost, whereas a single broken edge already fails.
  expect(sound.missingSeconds).toBeLessThan(2 * FRAME_SECONDS)
  // Makes sure that the page really ran with the desktop's interface on `window`.
  expect(await page.evaluate(() => Object.keys(window).includes('desktopAPI'))).toBe(true)
  expect(visitor.problems).toEqual([])
})
