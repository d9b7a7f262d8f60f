/*
 * Checks that calls, presentations and translation tasks outlive a bad connection: visitors arrive
 * on a line that the test disturbs and later restores. `arrive` opens such a visitor, and `call`,
 * `present`, `translate` and `presentToViewer` build a running situation on top of it. Results are
 * read from both ends, from the text on the pages and from what the service in `stage` holds, such
 * as frames, status and task state. `stage` is replaced before every test, so the helpers read it
 * when they are called and work only inside a running test.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { CallSide } from '../local/service/call/side'
import { viewersOf } from '../local/service/share/audience'
import { askToJoin, button, hangUp, invite, latestCall } from './support/call'
import { endTask, readUntil, signIn, startButton } from './support/journey'
import { openVisitorOnLine } from './support/line'
import { dialog, enterIn, followLink, prepareToPresent } from './support/presentation'
import { openStage, type Stage } from './support/stage'
import { cause, listTasks, receivedSound } from './support/tasks'
import { compareSound } from './support/timeCodedSound'

vi.setConfig({ testTimeout: 150_000 })

/** Within this everybody is back once their line is. */
const BACK_WITHIN = { timeout: 15_000 }

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
})
afterEach(() => stage.close())

async function arrive() {
  const visitor = await openVisitorOnLine(stage)
  // Registered per visitor, so a test may open several and they are closed even when an assertion
  // throws. Vitest runs these callbacks after the `afterEach` hooks, so the stage has been closed
  // by then.
  onTestFinished(visitor.close)
  return visitor
}

async function call() {
  const [host, guest] = [await arrive(), await arrive()]
  await host.page.goto(stage.client.url)
  await signIn(host.page)
  await guest.page.goto(await invite(host.page))
  await askToJoin(guest.page, 'Li')
  // Enter answers the call, which spares the test a simulated drag.
  await button(host.page, 'Slide to answer').press('Enter')
  // The room is kept for the whole test: later steps read `frames` and `status` from this same
  // object to see what the service has got since.
  const room = latestCall(stage.service)
  await expectFlow(room.host, room.guest)
  return { host, guest, room }
}

/**
 * Counts from the moment it is called, so frames from before an outage prove nothing. A side that
 * had 40 frames needs 46, and all sides have to be past their mark in the same poll.
 */
async function expectFlow(...sides: CallSide[]): Promise<void> {
  const before = sides.map(({ frames }) => frames.length)
  await expect
    .poll(() => sides.every(({ frames }, at) => frames.length > before[at]! + 5), BACK_WITHIN)
    .toBe(true)
}

/**
 * Resolves to the text of the share link. The dialog is left open, so a caller that goes on to use
 * the page behind it has to press Escape first.
 */
async function present(page: Page): Promise<string> {
  await prepareToPresent(stage, page)
  await button(page, 'Start').click()
  return (await dialog(page, 'Presentation mode').getByText('/speech-share/').textContent())!
}

/** The text says where words may be missing, and a screen reader says it once. */
async function expectMissedSpeech(page: Page): Promise<void> {
  const mark = /^Disconnected for \d+ s/
  await page.getByRole('log').getByText(mark).waitFor()
  // Only presence is asked for here, since a live region may be hidden from sight and a plain
  // `waitFor` wants a visible element. There is no `.first()` on purpose of the check: Playwright
  // throws when two elements match, so a doubled announcement fails.
  await page.locator('[aria-live=polite]').getByText(mark).waitFor({ state: 'attached' })
}

/**
 * Every call asks the service again, so polls call this inside their callback instead of keeping a
 * result.
 */
const taskOf = async () => (await listTasks(stage.service)).at(-1)!

it('brings both sides of a call back although their first tries hang', async () => {
  const { host, guest, room } = await call()
  // Has to come before the drop, or the pages could be back at once and no try would hang.
  for (const { line } of [host, guest]) line.swallowNew(true)
  await cause(stage.service, { drop: true })
  await host.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  // Gives the pages time to make tries that hang while the lines still swallow them.
  await sleep(12_000)
  for (const { line } of [host, guest]) line.swallowNew(false)
  await expectFlow(room.host, room.guest)
})

it("tells of a call's dead line, and sends none of the old sound when it lives again", async () => {
  const { guest, room } = await call()
  guest.line.stand()
  await guest.page
    .getByText(/reconnect/i)
    .first()
    .waitFor({ timeout: 10_000 })
  await sleep(20_000)
  // Counted while the line still stands, so the difference below is what comes through in the
  // second after it goes on. At 0.128 a frame the limit of 4 allows 31 frames (3.968) and fails at
  // 32 (4.096), far less than a replay of the whole wait would bring.
  const { length } = room.guest.frames
  guest.line.goOn()
  await sleep(1000)
  // What had left before anybody could know that the line was dead.
  expect((room.guest.frames.length - length) * 0.128).toBeLessThan(4)
  await expectFlow(room.guest)
  await expectMissedSpeech(guest.page)
})

it.each(['host', 'guest'] as const)(
  'tells a %s for as long as their line loses what they say',
  async (name) => {
    const sides = await call()
    // `name` picks the same side twice: the visitor here, and below the frames that the service
    // has received from them.
    const { page, line } = sides[name]
    const warning = page.getByText('Some audio could not be uploaded in time')
    expect(await warning.count()).toBe(0)
    // Half of what the sound takes.
    line.thin(16_000)
    await warning.waitFor({ timeout: 15_000 })
    const { length } = sides.room[name].frames
    // `isVisible` answers at once without waiting, so a warning that goes out and comes back is
    // caught at one of the 15 checks, and the message tells at which.
    for (let second = 0; second < 15; second += 1) {
      await sleep(1000)
      expect(await warning.isVisible(), `after ${second} s`).toBe(true)
    }
    // Shows that frames really were short while the warning stood: 93 more pass (11.904), 94 don't
    // (12.032).
    expect((sides.room[name].frames.length - length) * 0.128).toBeLessThan(12)
    line.thin(null)
    await warning.waitFor({ state: 'detached', timeout: 25_000 })
    // The warning must stay away, not just blink off once the line is wide again.
    await sleep(5000)
    expect(await warning.count()).toBe(0)
  },
)

it('tells a host who waits of a dead line, and rings soon after it lives again', async () => {
  const [host, guest] = [await arrive(), await arrive()]
  await host.page.goto(stage.client.url)
  await signIn(host.page)
  const link = await invite(host.page)
  await host.page.keyboard.press('Escape')
  host.line.stand()
  await host.page.getByText('The network is unstable').waitFor({ timeout: 15_000 })
  await guest.page.goto(link)
  await askToJoin(guest.page, 'Li')
  // The guest has to be known to the service while the host's line is still dead. Otherwise the
  // ring at the end could come from a guest who arrived after the recovery.
  await expect.poll(() => latestCall(stage.service).session.guestOnline).toBe(true)
  await sleep(10_000)
  host.line.goOn()
  // The short limit is the point of "soon": a page that sat out a long pause between tries would
  // fail here.
  await button(host.page, 'Slide to answer').waitFor({ timeout: 6000 })
  expect(await host.page.getByText('The network is unstable').count()).toBe(0)
})

it('brings a viewer back whose first tries hang', async () => {
  const [presenter, viewer] = [await arrive(), await arrive()]
  const link = await present(presenter.page)
  await followLink(viewer.page, link, 'lin@example.com')
  await enterIn(viewer.page, 'Chinese')
  const { id } = await taskOf()
  const isWatched = (): boolean => viewersOf(stage.service.world, id).length > 0
  await expect.poll(isWatched).toBe(true)
  // Four Chinese characters in a row mean that translated speech has reached the viewer, so the
  // outage interrupts a text that is already running.
  await viewer.page
    .getByRole('log')
    .getByText(/[一-龥]{4}/)
    .first()
    .waitFor()
  viewer.line.swallowNew(true)
  await cause(stage.service, { viewers: true, drop: true })
  await sleep(12_000)
  // Proves that the tries did hang. Without it the poll below could pass on a viewer who had been
  // back all along.
  expect(isWatched()).toBe(false)
  viewer.line.swallowNew(false)
  await expect.poll(isWatched, BACK_WITHIN).toBe(true)
  await expectMissedSpeech(viewer.page)
})

it('finds the call whose creation was never answered', async () => {
  const { page } = await arrive()
  await page.goto(stage.client.url)
  await signIn(page)
  // `fetch` lets the service handle the request and `abort` then withholds the answer, so the call
  // exists while the page believes that creating it failed.
  await page.route('**/call_link/session', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await button(page, 'Call mode').click()
  await button(page, /^Start call/).click()
  // The `?.` covers the time before the service has any call.
  await expect.poll(() => latestCall(stage.service)?.status).toBe('waiting')
  // Lifted before the second press, whose answer would be lost as well.
  await page.unroute('**/call_link/session')
  // Taken before the second press, so the code looked for at the end is that of the first call,
  // even if another one were created.
  const lost = latestCall(stage.service)
  await button(page, /^Start call/).click()
  await button(page, 'Return to call').click()
  await page.getByText(lost.code).first().waitFor()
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
  await sleep(5000)
  // The end must not have reached the service yet, so that the state polled for below can only
  // come from the end being sent later.
  expect((await taskOf()).state).not.toBe('ended')
  presenter.line.goOn()
  await expect.poll(async () => (await taskOf()).state, BACK_WITHIN).toBe('ended')
})

it('ends a call that was hung up while its line was cut', async () => {
  const { host, room } = await call()
  host.line.cut()
  await host.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  // Counted once the page knows of the cut. The same number at the end shows that only the hang-up
  // was delivered, and no sound after it.
  const { length } = room.host.frames
  await hangUp(host.page)
  host.line.goOn()
  await expect.poll(() => room.status, BACK_WITHIN).toBe('ended')
  expect(room.host.frames.length).toBe(length)
})

it('reads on after a task met a line that stood', async () => {
  const { page, line } = await arrive()
  await page.goto(stage.client.url)
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  line.stand()
  await sleep(8000)
  line.goOn()
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
})

/**
 * Resolves once the first sentence can be read, so callers disturb a task that is known to work.
 */
async function translate() {
  const visitor = await arrive()
  await visitor.page.goto(stage.client.url)
  await signIn(visitor.page)
  await startButton(visitor.page).click()
  await readUntil(visitor.page, 0, 'Good morning, everyone')
  return visitor
}

it('loses nothing of an outage in which the first try hangs', async () => {
  const { page, line } = await translate()
  // The cut ends the connection in use, and the standing line then makes the first try to return
  // hang.
  line.cut()
  line.stand()
  await sleep(6000)
  line.goOn()
  await page.getByText('Network restored, translation resumed').waitFor(BACK_WITHIN)
  // Until what waited has been caught up.
  await sleep(10_000)
  const { missingSeconds } = compareSound(await receivedSound(stage.service, (await taskOf()).id))
  expect(missingSeconds).toBeLessThan(0.5)
})

async function presentToViewer() {
  const [presenter, viewer] = [await arrive(), await arrive()]
  await followLink(viewer.page, await present(presenter.page), 'lin@example.com')
  await enterIn(viewer.page, 'Chinese')
  await presenter.page.keyboard.press('Escape')
  // Has the shape that `translate` returns, plus the viewer's page, so one test body serves both.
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
  // The tab may be closed only after the page has said that the end is still outstanding.
  await page.getByText(/task has not ended yet/).waitFor()
  const { origin } = new URL(page.url())
  await page.close()
  line.goOn()
  await sleep(2000)
  // With the line alive and no tab open the task goes on, so it takes the next tab to end it.
  expect((await taskOf()).state).not.toBe('ended')
  // A page of the same context shares storage and cookies with the closed one. A new context would
  // know nothing of the outstanding end.
  const next = await context.newPage()
  await next.goto(origin)
  await expect.poll(async () => (await taskOf()).state, BACK_WITHIN).toBe('ended')
  // A plain task has no viewer. The chain then yields undefined and the `await` passes at once.
  await viewer
    ?.getByText(/The host has ended/)
    .first()
    .waitFor(BACK_WITHIN)
  expect(await next.getByText('Unfinished task found').count()).toBe(0)
})

it('carries out an end of a call that its tab was closed with', async () => {
  const { host, guest, room } = await call()
  host.line.cut()
  await host.page
    .getByText(/reconnect/i)
    .first()
    .waitFor()
  await hangUp(host.page)
  await host.page.getByText('your call ends as soon as').first().waitFor({ timeout: 15_000 })
  await host.page.close()
  host.line.goOn()
  await sleep(2000)
  expect(room.status).toBe('active')
  const next = await host.context.newPage()
  await next.goto(stage.client.url)
  await expect.poll(() => room.status, BACK_WITHIN).toBe('ended')
  await guest.page.getByRole('heading', { name: 'The call has ended' }).waitFor()
  // Waited for first, so that the count of zero below is taken on a page that has finished showing
  // its start.
  await button(next, /^Start call/).waitFor()
  expect(await button(next, 'Return to call').count()).toBe(0)
})

it('says that the service is silent at Start, and starts once it answers', async () => {
  const { page, line } = await arrive()
  await page.goto(stage.client.url)
  await signIn(page)
  // What the first task needs has to be there.
  await page.waitForLoadState('networkidle')
  line.stand()
  await startButton(page).click()
  await page.getByText(/not answered yet/).waitFor({ timeout: 15_000 })
  await button(page, 'Cancel').click()
  line.goOn()
  // The same page starts again without a reload, so a cancelled start must leave nothing behind
  // that blocks the next one.
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning, everyone')
  await endTask(page)
})
