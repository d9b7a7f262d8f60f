/*
 * Checks that a running translation, presentation or call ends when its owner logs out in another
 * tab or loses the sign-in. The functions translate, present and call bring a visitor to a running
 * task, and the latter two return the page of the person who takes part. A second tab in the same
 * browser context shares the sign-in and does the logging out. The last group cuts the line before
 * the final press, so the end can reach the service only once the line is back.
 */
import type { Page } from 'playwright-core'
import { sleep } from '../src/shared/util/time'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { askToJoin, invite, slide } from './support/call'
import { answerSignIn, comeBack, goToRecords, openSettings, readUntil, startButton } from './support/journey'
import { BACK_WITHIN, openVisitorOnLine } from './support/line'
import { button, dialog, enterIn, followLink, prepareToPresent } from './support/presentation'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { cause, listTasks } from './support/tasks'

vi.setConfig({ testTimeout: 150_000 })

let stage: Stage
beforeEach(async () => {
  stage = await openStage()
})
afterEach(() => stage.close())

async function arrive(): Promise<Visitor> {
  const visitor = await openVisitor(stage)
  // A test may open several visitors, so each one registers its own closing; afterEach knows only
  // the stage.
  onTestFinished(visitor.close)
  return visitor
}

async function translate({ page }: Visitor): Promise<void> {
  await comeBack(page, stage)
  await startButton(page).click()
  await readUntil(page, 1, '早上好')
}

async function present({ page }: Visitor): Promise<Page> {
  await prepareToPresent(stage, page)
  await button(page, 'Start').click()
  const link = await dialog(page, 'Presentation mode').getByText('/speech-share/').textContent()
  const { page: viewer } = await arrive()
  await followLink(viewer, link!, 'lin@example.com')
  await enterIn(viewer, 'Chinese')
  // Four Chinese characters in a row show that translated text has reached the viewer. The
  // sentence is left open, because a viewer may join at any point of the talk.
  await viewer
    .getByRole('log')
    .getByText(/[一-龥]{4}/)
    .first()
    .waitFor()
  return viewer
}

async function call({ page }: Visitor): Promise<Page> {
  await comeBack(page, stage)
  const link = await invite(page)
  const { page: guest } = await arrive()
  await guest.goto(link)
  await askToJoin(guest, 'Li')
  await slide(page)
  await readUntil(guest, 0, '早上好')
  return guest
}

/**
 * Stops at the question, before Exit is pressed, so that a test can cut the line in between.
 */
async function askToLogOut({ page, context }: Visitor): Promise<Page> {
  const tab = await context.newPage()
  // Takes only the origin of the first page's address, so the new tab opens the start page and not
  // the path where the task runs.
  await tab.goto(new URL(page.url()).origin)
  await openSettings(tab)
  await button(tab, 'Log out').click()
  // This warning shows that the new tab knows of the task in the other one.
  await dialog(tab, 'Logout').getByText('Logging out ends it').waitFor()
  return tab
}

async function logOutInOtherTab(visitor: Visitor): Promise<Page> {
  const tab = await askToLogOut(visitor)
  await button(dialog(tab, 'Logout'), 'Exit').click()
  return tab
}

/** Only of a meeting that is over can a summary be made. */
async function expectFinishedRecord(page: Page): Promise<void> {
  await goToRecords(page)
  await page.locator('.detail-pane').getByText('Good morning').first().waitFor()
  await button(page, 'Start Summary').waitFor(BACK_WITHIN)
}

it('ends a translation that runs in another tab', async () => {
  const visitor = await arrive()
  await translate(visitor)
  const tab = await logOutInOtherTab(visitor)
  await button(tab, 'Sign Up/In').click()
  await answerSignIn(tab, { again: true })
  await expectFinishedRecord(tab)
})

it.each([
  ['presentation', present, 'The host has ended'],
  ['call', call, 'The call has ended'],
])('ends a %s that runs in another tab, and whoever takes part reads it', async (_what, begin, words) => {
  const visitor = await arrive()
  const other = await begin(visitor)
  // Both waits start together. The notice may appear in the first tab while the second is still
  // being worked, and might be gone if it were looked for afterwards.
  const [tab] = await Promise.all([
    logOutInOtherTab(visitor),
    visitor.page.getByText('You logged out in another window').waitFor(),
  ])
  await other.getByText(words).first().waitFor(BACK_WITHIN)
  for (const page of [tab, visitor.page]) await button(page, 'Sign Up/In').waitFor(BACK_WITHIN)
  // A record that opened now would ask for the sign-in.
  await sleep(1000)
  // Compares the texts and not a count, so a failure shows which dialog was open.
  expect(await visitor.page.getByRole('dialog').allTextContents()).toEqual([])
})

it('ends a translation whose sign-in was revoked once its owner is back', async () => {
  const visitor = await arrive()
  const { page } = visitor
  await translate(visitor)
  await cause(stage.service, { revokeSessions: true })
  await page.getByText('text is in your meeting records.').waitFor()
  await button(page, 'Login').click()
  await answerSignIn(page, { again: true })
  await expectFinishedRecord(page)
})

type OnLine = Awaited<ReturnType<typeof openVisitorOnLine>>

/**
 * The page that ran the task is closed before the line returns; otherwise it could report the end
 * itself. This way the reloaded tab has to do it.
 */
async function loadAnew({ page, line }: OnLine, tab: Page): Promise<void> {
  await page.close()
  line.goOn()
  await tab.reload()
}

/**
 * Stop requests are aborted before the line returns and let through only after another account has
 * signed in. Without this the task could end during the reload, and the case of a different owner
 * would not be tested.
 */
async function giveWay({ context, line }: OnLine, tab: Page): Promise<void> {
  await context.route('**/stop_task/**', (route) => route.abort())
  line.goOn()
  await tab.reload()
  await button(tab, 'Sign Up/In').click()
  await answerSignIn(tab, { address: 'lin@example.com', again: true })
  await context.unroute('**/stop_task/**')
}

// The first two texts fill the title, the third value starts the task, and the last decides what
// happens between the cut and the end. For a call the line simply returns, with both tabs signed
// out.
it.each<[string, string, (visitor: Visitor) => Promise<unknown>, typeof giveWay]>([
  ['call', 'nobody is signed in', call, async ({ line }) => line.goOn()],
  ['presentation', 'the page was loaded anew', present, loadAnew],
  ['translation', 'somebody else is signed in', translate, giveWay],
])(
  'is not held up by a dead line, and ends a %s when that is back and %s',
  async (_what, _who, begin, go) => {
    const visitor = await openVisitorOnLine(stage)
    await begin(visitor)
    const tab = await askToLogOut(visitor)
    visitor.line.cut()
    await button(dialog(tab, 'Logout'), 'Exit').click()
    for (const page of [tab, visitor.page]) await button(page, 'Sign Up/In').waitFor(BACK_WITHIN)
    // Both tabs are signed out by now, yet the service has not heard of it. This proves that the
    // end seen below was delivered after the line came back.
    expect((await listTasks(stage.service)).map(({ state }) => state)).not.toContain('ended')
    await go(visitor, tab)
    // The exact list also demands that there is one task and that coming back has not started a
    // second.
    await expect
      .poll(async () => (await listTasks(stage.service)).map(({ state }) => state), BACK_WITHIN)
      .toEqual(['ended'])
  },
)
