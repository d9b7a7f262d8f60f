/*
 * Puts translation tasks and presentations on disturbed lines and checks that they come back, keep
 * their sound and carry out an end asked for while offline. translate and presentToViewer bring a
 * visitor to a running task, after which the test disturbs the line and restores it. Whether a
 * task has ended or is being watched is read from the service, because a page that is cut off
 * can't know it.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { viewersOf } from '../local/service/share/audience'
import { button } from './support/call'
import { comeBack, endTask, readUntil, startButton } from './support/journey'
import { BACK_WITHIN, expectMissedSpeech, openVisitorOnLine } from './support/line'
import { dialog, enterIn, followLink, prepareToPresent } from './support/presentation'
import { openStage, type Stage } from './support/stage'
import { cause, listTasks, receivedSound } from './support/tasks'
import { compareSound } from './support/timeCodedSound'

vi.setConfig({ testTimeout: 150_000 })

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
})
afterEach(() => stage.close())

const arrive = () => openVisitorOnLine(stage)

/**
 * Returns the share link as the dialog shows it and leaves that dialog open. A caller that goes on
 * to use the presenter's page has to close it first, as the Escape presses below do.
 */
async function present(page: Page): Promise<string> {
  await prepareToPresent(stage, page)
  await button(page, 'Start').click()
  return (await dialog(page, 'Presentation mode').getByText('/speech-share/').textContent())!
}

/**
 * Takes the last task listed, so it finds the one under test only while no later one has been
 * started.
 */
const taskOf = async () => (await listTasks(stage.service)).at(-1)!

it('brings a viewer back whose first tries hang, and tells them soon when their line stands', async () => {
  const [presenter, viewer] = [await arrive(), await arrive()]
  const link = await present(presenter.page)
  await followLink(viewer.page, link, 'lin@example.com')
  await enterIn(viewer.page, 'Chinese')
  const { id } = await taskOf()
  const isWatched = (): boolean => viewersOf(stage.service.world, id).length > 0
  await expect.poll(isWatched).toBe(true)
  // Four Chinese characters in a row show that the viewer is already reading the translation
  // before the line is disturbed.
  await viewer.page
    .getByRole('log')
    .getByText(/[一-龥]{4}/)
    .first()
    .waitFor()
  viewer.line.swallowNew(true)
  await cause(stage.service, { viewers: true, drop: true })
  await sleep(12_000)
  // Still nobody watching after 12 seconds shows that the tries did hang, so the return below is
  // owed to the restored line.
  expect(isWatched()).toBe(false)
  viewer.line.swallowNew(false)
  await expect.poll(isWatched, BACK_WITHIN).toBe(true)
  await expectMissedSpeech(viewer.page)
  const notice = viewer.page.getByText('Network unstable')
  // The notice of the first outage has to be gone, or the wait after stand() would be met by the
  // old one.
  await notice.waitFor({ state: 'detached' })
  viewer.line.stand()
  await notice.waitFor({ timeout: 12_000 })
  viewer.line.goOn()
  await notice.waitFor({ state: 'detached' })
})

it("carries out an end that didn't get through", async () => {
  const [presenter, viewer] = [await arrive(), await arrive()]
  const link = await present(presenter.page)
  await followLink(viewer.page, link, 'lin@example.com')
  await enterIn(viewer.page, 'Chinese')
  await presenter.page.keyboard.press('Escape')
  presenter.line.cut()
  await presenter.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  await button(presenter.page, 'End Translation').click()
  await dialog(presenter.page, 'End Translation').getByRole('button', { name: 'End', exact: true }).click()
  // The end has been confirmed on the page, but the service must not know of it while the line is
  // cut. Otherwise the check after goOn() would prove nothing.
  await sleep(5000)
  expect((await taskOf()).state).not.toBe('ended')
  presenter.line.goOn()
  await expect.poll(async () => (await taskOf()).state, BACK_WITHIN).toBe('ended')
})

it('reads on after a task met a line that stood', async () => {
  const { page, line } = await arrive()
  await comeBack(page, stage)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  line.stand()
  await sleep(8000)
  line.goOn()
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
})

async function translate() {
  const visitor = await arrive()
  await comeBack(visitor.page, stage)
  await startButton(visitor.page).click()
  await readUntil(visitor.page, 0, 'Good morning, everyone')
  return visitor
}

it('loses nothing of an outage in which the first try hangs', async () => {
  const { page, line } = await translate()
  // The cut takes the open connection away, and the standing line then holds up the first try to
  // come back.
  line.cut()
  line.stand()
  await sleep(6000)
  line.goOn()
  await page.getByText('Network restored, translation resumed').waitFor(BACK_WITHIN)
  // Until what waited has been caught up.
  await sleep(10_000)
  // The time codes in the received sound show what is absent. The outage lasts 6 seconds and less
  // than 0.5 may be missing, so the page has to keep what it hears meanwhile and send it later.
  const { missingSeconds } = compareSound(await receivedSound(stage.service, (await taskOf()).id))
  expect(missingSeconds).toBeLessThan(0.5)
})

/**
 * Returns the presenter's own fields with the viewer's page added, the shape translate returns
 * plus one field, so one test body can run with either.
 */
async function presentToViewer() {
  const [presenter, viewer] = [await arrive(), await arrive()]
  await followLink(viewer.page, await present(presenter.page), 'lin@example.com')
  await enterIn(viewer.page, 'Chinese')
  await presenter.page.keyboard.press('Escape')
  return { ...presenter, viewer: viewer.page }
}

it.each<[string, () => Promise<Awaited<ReturnType<typeof arrive>> & { viewer?: Page }>]>([
  ['a task', translate],
  ['a presentation', presentToViewer],
])('carries out an end of %s that its tab was closed with', async (_what, begin) => {
  const { page, context, line, viewer } = await begin()
  line.cut()
  await page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  await button(page, 'End Translation').click()
  await dialog(page, 'End Translation').getByRole('button', { name: 'End', exact: true }).click()
  await page.getByText(/task has not ended yet/).waitFor()
  // Just the origin is kept, so the next page opens the client's start address and not the one the
  // task was on.
  const { origin } = new URL(page.url())
  await page.close()
  line.goOn()
  // Two seconds on a live line without a page leave the task running. The end is carried out by
  // the next page, which shares the closed one's browser context.
  await sleep(2000)
  expect((await taskOf()).state).not.toBe('ended')
  const next = await context.newPage()
  await next.goto(origin)
  await expect.poll(async () => (await taskOf()).state, BACK_WITHIN).toBe('ended')
  // A plain task has no viewer, and the optional chain then skips this wait.
  await viewer
    ?.getByText(/The host has ended/)
    .first()
    .waitFor(BACK_WITHIN)
  // Once the end has been carried out, the new page must not offer the task for resuming.
  expect(await next.getByText('Unfinished task found').count()).toBe(0)
})

it('says that the service is silent at Start, and starts once it answers', async () => {
  const { page, line } = await arrive()
  await comeBack(page, stage)
  // What the first task needs has to be there.
  await page.waitForLoadState('networkidle')
  line.stand()
  await startButton(page).click()
  await page.getByText(/not answered yet/).waitFor({ timeout: 15_000 })
  // Cancel gives up the unanswered Start, so the second press begins anew once the line goes on.
  await button(page, 'Cancel').click()
  line.goOn()
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  await endTask(page)
})
