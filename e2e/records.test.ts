/*
 * Drives the pages for meeting records in a browser, against a local service whose data the tests
 * change directly. One stage, one visitor and one page serve all the tests, and the setup before
 * each one resets the library and the window size but neither the address nor the sign-in. Tests
 * that need certain records therefore seed them first and load the page afterwards. Second windows
 * come from the same browser context and share the session. The last test revokes the sessions and
 * signs somebody else in, so a test for ada can't simply be added after it.
 */
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { changeRecord } from '../local/service/records/record'
import { type Seed, seedRecords } from '../local/service/records/samples'
import { expectAccessible } from './support/accessibility'
import { comeBack, endTaskAtRecord, goToRecords, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'

const BUDGET = 'Budget review, second half'
const SAFETY = 'Safety briefing for visitors'
const TRAINING = 'Training for the new control panel'

let stage: Stage
let visitor: Visitor
let page: Page

/**
 * Returns the ids of the seeded records, which tests pass to `changeRecord` or put into an
 * address. It reads `stage` when called, so it works only once `beforeAll` has run.
 */
const seed = (library: Seed['library'], records?: number) =>
  seedRecords(stage.service.world, { target: 'ada@example.com', library, records })
const button = (name: string, on = page) => on.getByRole('button', { name, exact: true })
const list = (name: string, on = page) => on.getByRole('list', { name, exact: true })
/**
 * Reads the titles once, without waiting, and gives an empty array for an empty list as well as
 * for one that isn't there. Callers therefore poll it wherever the page may still be changing.
 */
const titles = (name: string, on = page) => list(name, on).locator('.record-row-main').allInnerTexts()
const choose = (name: string) => page.getByRole('menuitem', { name, exact: true }).click()
const transcript = (on = page) => on.getByRole('region', { name: 'Original' })

async function openRecords(on = page, query = ''): Promise<void> {
  await on.goto(`${stage.client.url}/global/trans-task${query}`)
  await transcript(on).waitFor()
}

beforeAll(async () => {
  stage = await openStage()
  visitor = await openVisitor(stage)
  page = visitor.page
  await comeBack(page, stage)
})
afterAll(async () => {
  // The hooks after the tests run even if the setup failed halfway, when either variable may still
  // be unset.
  await visitor?.close()
  await stage?.close()
})
beforeEach(async () => {
  seed('none')
  await page.setViewportSize({ width: 1200, height: 800 })
})

it('opens the record of a task at its end, and titles it a little later', async () => {
  // Ten minutes is far longer than the test, so no title can arrive while the provisional one,
  // which begins with a date such as 05.03.2031, is being checked.
  stage.service.world.settings.titleDelayMs = 600_000
  await startButton(page).click()
  await readUntil(page, 1, 'We can hear you clearly in Ningbo.')
  await endTaskAtRecord(page)
  await transcript().getByText('Good morning, everyone, and thank you for joining on time.').waitFor()
  await transcript().getByText('各位早上好，感谢大家准时参加。').waitFor()
  await expect.poll(() => titles('Record')).toEqual([expect.stringMatching(/^\d\d\.\d\d\.\d{4}/)])

  // The record stays open without a reload, so the heading has to arrive by itself. This also puts
  // the delay back for the tests that follow, as `beforeEach` leaves the settings alone.
  stage.service.world.settings.titleDelayMs = 0
  await transcript().getByRole('heading', { name: 'Installation schedule' }).waitFor()
  await expect.poll(() => titles('Record')).toEqual(['Installation schedule'])
  await expectAccessible(page, 'a new record')

  await button('Back').click()
  await goToRecords(page)
  await transcript().getByRole('heading', { name: 'Installation schedule' }).waitFor()
})

it('lets no window delete the record of a meeting before its end', async () => {
  await page.goto(stage.client.url)
  await startButton(page).click()
  await readUntil(page, 1, 'We can hear you clearly')
  const second = await visitor.context.newPage()
  await openRecords(second)
  // The pattern leaves the title open, which is a date at first and may change later. A click
  // needs exactly one match, so this works only while the library holds a single record.
  const askToDelete = async () => {
    await second.getByRole('button', { name: /^More actions: / }).click()
    await second.getByRole('menuitem', { name: 'Delete', exact: true }).click()
  }
  await askToDelete()
  await second.getByText('End the meeting first.').waitFor()
  // `count` doesn't wait. The message has already appeared by now, so a dialog would have had its
  // chance to open.
  expect(await second.getByRole('dialog').count()).toBe(0)

  await endTaskAtRecord(page)
  await askToDelete()
  await second.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => titles('Record')).toEqual([])
  await second.close()
})

it(
  'finds, files, stars, renames and deletes, and a second window follows',
  { timeout: 120_000 },
  async () => {
    seed('dozen')
    const second = await visitor.context.newPage()
    await openRecords(second)
    await openRecords()
    await page.bringToFront()

    await page.getByRole('textbox', { name: 'Search' }).fill('CRANE')
    await expect.poll(() => titles('Record')).toEqual(['Crane and access roads'])
    await expectAccessible(page, 'a search')
    // The search hides the other records, and the steps below need them back in the list.
    await page.getByRole('textbox', { name: 'Search' }).clear()

    await button('New folder').click()
    await page.getByRole('radio', { name: 'Compass' }).check()
    await page.getByRole('textbox', { name: 'Folder name' }).fill('Harbour')
    await expectAccessible(page, 'the folder form')
    await page.keyboard.press('Enter')
    // The form has to be gone before the drag, or it would lie over the list.
    await page.getByRole('dialog').waitFor({ state: 'detached' })
    await button('Harbour').waitFor()
    // This window is not reloaded: the folder made in the first one has to arrive here by itself.
    await button('Show more', second).click()
    await button('Harbour', second).waitFor()
    await button(BUDGET).dragTo(button('Harbour'))
    await expect.poll(() => titles('Harbour')).toEqual([BUDGET])
    await expect.poll(() => titles('Record', second)).not.toContain(BUDGET)

    await button(`More actions: ${SAFETY}`).click()
    await expectAccessible(page, 'the menu of a record')
    await choose('Star')
    await button(`Remove star: ${SAFETY}`, second).waitFor()

    // `titles` reads visible text. The name is found there only if the page shows it as plain
    // characters; parsed as an element, it would leave no text at all.
    const markup = '<img src=x onerror=alert(1)>'
    await button(`More actions: ${SAFETY}`).click()
    await choose('Rename')
    // Typing goes to whatever has the focus, so the field must have it first. The check below
    // wants a title equal to the markup, so the typed text must also replace the old name rather
    // than add to it.
    await page.locator('input:focus').waitFor()
    await page.keyboard.type(markup)
    await expectAccessible(page, 'the rename dialog')
    await page.keyboard.press('Enter')
    await expect.poll(() => titles('Record', second)).toContain(markup)

    await button('Select').click()
    // One record and one folder are chosen together. The budget record was dragged into Harbour
    // above, so it has to go along with its folder.
    for (const name of [TRAINING, 'Harbour']) await page.getByRole('checkbox', { name, exact: true }).check()
    await expectAccessible(page, 'a selection')
    await page.locator('[data-records-entry-list]').getByRole('button', { name: 'Edit' }).click()
    await choose('Delete')
    await expectAccessible(page, 'the question before a deletion')
    await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click()
    await expect.poll(() => titles('Record', second)).not.toContain(TRAINING)
    expect(await titles('Harbour')).toEqual([])
    // Neither window may go on showing the text of a record that was deleted with its folder.
    await expect.poll(() => transcript().innerText()).not.toContain(BUDGET)
    await expect.poll(() => transcript(second).innerText()).not.toContain(BUDGET)
    await second.close()
    // Covers the whole walk: even if the checks above pass, a problem noted by the visitor fails
    // the test.
    expect(visitor.problems).toEqual([])
  },
)

it('fills a tall window, and goes on when the list is scrolled', async () => {
  seed('many', 130)
  await page.setViewportSize({ width: 1200, height: 1900 })
  await openRecords()
  const rows = list('Record').getByRole('listitem')
  // The list grows from 80 rows to 120 when its last row comes into view. Of 130 records 10 are
  // then still left, which shows that one scroll loads a further portion and not simply the rest.
  await expect.poll(() => rows.count()).toBe(80)
  await rows.last().scrollIntoViewIfNeeded()
  await expect.poll(() => rows.count()).toBe(120)
})

it('works on a phone: a shared record from the sheet, a move inside the menu', async () => {
  // Fifty wide letters without a space give a title nowhere to break. If it stretched the sheet,
  // the width measured below would exceed the 390 px of the window.
  changeRecord(stage.service.world, seed('dozen')[0]!, { name: 'W'.repeat(50) })
  await page.setViewportSize({ width: 390, height: 800 })
  await openRecords(page, '?from=settings&section=recordings&id=abc')
  // The address is rewritten: `recordings` becomes `records`, and the id `abc`, which belongs to
  // no record, is dropped.
  await expect.poll(() => new URL(page.url()).search).toBe('?from=settings&section=records')
  await expectAccessible(page, 'a record on a phone')
  await button('Record List').click()
  expect((await page.getByRole('dialog').locator('.record-sheet').boundingBox())?.width).toBe(390)
  await button(`More actions: ${SAFETY}`).click()
  await choose('Move to folder')
  await expectAccessible(page, 'the list on a phone')
  await choose('Supplier calls')
  await expect.poll(() => titles('Supplier calls')).toContain(SAFETY)

  await button('Shared with me').click()
  await button('Customs rules from January').click()
  await transcript().getByRole('heading', { name: 'Customs rules from January' }).waitFor()
})

it('shows the next account nothing of the last one', { timeout: 120_000 }, async () => {
  const [id] = seed('dozen')
  const second = await visitor.context.newPage()
  await openRecords(second)
  await page.goto(stage.client.url)
  // The set is a copy of the keys at this moment, so it ends the sessions that exist now and
  // leaves out the one that the next sign-in creates.
  stage.service.world.revokedSessions = new Set(stage.service.world.sessions.keys())
  await page.reload()
  await button('Sign Up/In', second).waitFor()
  await page.keyboard.press('Escape')
  await signIn(page, { address: 'eve@example.com', again: true })

  // This window was never reloaded, and the service keeps it waiting.
  await second.route('**/api/{trans_task,speech_share}**/**', () => {})
  // The route handler above neither answers nor passes a request on. Whatever `main` shows now has
  // to come from what this window kept, and none of it may be ada's.
  await goToRecords(second)
  await button('New folder', second).waitFor()
  expect(await second.locator('main').innerText()).not.toMatch(/Budget|Rotterdam|Shared with me/)

  // Asks for ada's record by its id while eve is signed in, and has to end at eve's own empty
  // library.
  await page.goto(`${stage.client.url}/global/trans-task?id=${id}`)
  await page.getByText('No meeting records').waitFor()
  await expectAccessible(page, 'an empty library')
})
