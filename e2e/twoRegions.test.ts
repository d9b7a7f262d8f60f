/*
 * Follows links to the other region while a meeting or a presentation is open in another window of
 * the same browser profile. One client server is given the addresses of two local services, and
 * the tests visit that client rather than the one that comes with the stage. Windows of one
 * context share their storage, which lets a link in one of them affect the others; separate
 * visitors share none.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { type LocalService, startService } from '../local/service/server'
import { CLIENT_DIST } from '../tools/clientBuild'
import { type ClientServer, serveClient } from '../tools/clientServer'
import { expectAccessible } from './support/accessibility'
import { comeBack, readUntil, startButton } from './support/journey'
import { button, dialog, enterIn, followLink, prepareToPresent } from './support/presentation'
import { openStage, openVisitor, type Stage } from './support/stage'
import { listTasks } from './support/tasks'

vi.setConfig({ testTimeout: 240_000 })

let stage: Stage
let mainland: LocalService
let client: ClientServer
beforeAll(async () => {
  stage = await openStage()
  mainland = await startService()
  client = await serveClient(0, stage.service.url, CLIENT_DIST, mainland.url)
})
// Closes whatever was opened, even if the setup failed halfway.
afterAll(async () => {
  await client?.close()
  await mainland?.close()
  await stage?.close()
})

const chineseHome = (page: Page) => page.getByRole('button', { name: '开始翻译' }).waitFor()
/**
 * Asks only the stage's own service, where the meeting of the first test runs.
 */
const connectedTasks = async (): Promise<number> =>
  (await listTasks(stage.service)).filter(({ connected }) => connected).length

/** What the other region's link asks while something goes on in another window. */
async function questionIn(page: Page) {
  const question = dialog(page, 'Confirm switch to China region')
  await question.getByText('still running, here or in another window').waitFor()
  return question
}

it('ends a meeting for a link of the other region only when told to', async () => {
  const { context, page: first, close } = await openVisitor(stage)
  await comeBack(first, stage, { url: client.url })

  // A page that nobody sees must not sign anybody out.
  const host = await context.newPage()
  // A plain script opened as a page has the client's origin without running the client, so only
  // the frame inside it follows the link.
  await host.goto(`${client.url}/appearance.js`)
  await host.evaluate(() =>
    document.body.append(Object.assign(document.createElement('iframe'), { src: '/cn' })),
  )
  await host.frameLocator('iframe').getByRole('button', { name: 'Start Translation' }).waitFor()
  // Frame 0 is the page itself and frame 1 the embedded one, which has ended up at the global home
  // instead of following `/cn`.
  expect(host.frames()[1]!.url()).toBe(`${client.url}/global`)

  await first.bringToFront()
  await startButton(first).click()
  await readUntil(first, 0, 'Good morning')
  const second = await context.newPage()
  await second.goto(`${client.url}/cn/order`)
  const question = await questionIn(second)
  await expectAccessible(second, 'the question before a switch')
  await question.getByRole('button', { name: 'Cancel' }).click()
  await startButton(second).waitFor()
  // After Cancel the second window is at the global home, and the meeting in the first is still
  // connected.
  expect([second.url(), await connectedTasks()]).toEqual([`${client.url}/global`, 1])

  await second.goto(`${client.url}/cn/order`)
  await (await questionIn(second)).getByRole('button', { name: 'Confirm' }).click()
  await second.waitForURL(`${client.url}/cn/order`)
  // Confirming in the second window also takes the first one to the Chinese home, and its task
  // loses its connection.
  await chineseHome(first)
  await expect.poll(connectedTasks).toBe(0)
  await close()
})

it('leaves an audience its presentation, for as long as the window lives', async () => {
  const host = await openVisitor(stage)
  await prepareToPresent(stage, host.page)
  await button(host.page, 'Start').click()
  const link = await dialog(host.page, 'Presentation mode').getByText('/speech-share/').textContent()

  const { context, page: first, close } = await openVisitor(stage)
  // Only the path of the link is kept, so that the audience opens it on the client that knows both
  // regions.
  await followLink(first, client.url + new URL(link!).pathname, 'lin@example.com')
  await enterIn(first, 'English')
  const second = await context.newPage()
  await second.goto(`${client.url}/cn`)
  await (await questionIn(second)).getByRole('button', { name: 'Cancel' }).click()
  await first.getByRole('log').waitFor()

  // The listener has to be there before the crash. The navigation itself fails with the page, so
  // its error is swallowed. A crashed page runs no unload handlers and can't announce its end.
  const hasCrashed = first.waitForEvent('crash')
  await Promise.all([hasCrashed, first.goto('chrome://crash').catch(() => {})])
  const third = await context.newPage()
  await third.goto(`${client.url}/cn`)
  // No question comes up this time: the dead window no longer counts as one where something is
  // running.
  await chineseHome(third)
  await Promise.all([host.close(), close()])
})
