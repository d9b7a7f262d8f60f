/*
 * Checks that text a user has typed is neither lost nor silently overwritten when a session ends,
 * a second window or person saves first, or the workspace changes. Each test makes edits in real
 * pages, brings the disturbance about through the service or another page, and then compares what
 * the page offers with what the service has stored. The helpers share `stage` and `recordId`, both
 * set anew before every test; `openRecord` and `storedTexts` follow whichever record `recordId`
 * names at that moment.
 */
import type { Page, Route } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { assistantOf } from '../local/service/keywords'
import { sampleOrganisation } from '../local/service/organisation/samples'
import { allGrants } from '../local/service/records/grants'
import { findMeeting } from '../local/service/records/meetings'
import { paragraphsOf } from '../local/service/records/record'
import { seedRecords } from '../local/service/records/samples'
import { expectAccessible } from './support/accessibility'
import { signIn } from './support/journey'
import { openOrganisationStage, type OrganisationStage } from './support/organisation'
import { button, dialog } from './support/presentation'
import { cause } from './support/tasks'

const ADA = 'ada@example.com'
const MINE = 'What I made of it'
const THEIRS = 'What the other window made of it'

let stage: OrganisationStage
let recordId: number
beforeEach(async () => {
  stage = await openOrganisationStage()
  recordId = seedRecords(stage.service.world, { target: ADA, library: 'dozen' })[0]!
})
afterEach(() => stage.close())

const press = (page: Page, name: string) => button(page, name).click()
const field = (page: Page, time: string) => page.getByRole('textbox', { name: `Original ${time}` })
const told = (page: Page, text: string | RegExp) => page.getByText(text).first().waitFor()
const keywords = (page: Page) => page.getByRole('textbox', { name: 'Keywords', exact: true })
const context = (page: Page) => page.getByRole('textbox', { name: 'Context', exact: true })
/**
 * Read from the service itself, not from a page. The order is that of the paragraphs: index 0 is
 * the text at 00:00, index 1 the one at 00:09.
 */
const storedTexts = (): string[] => {
  const { world } = stage.service
  return paragraphsOf(world, findMeeting(world, recordId)!).paragraphList.map((one) => one.sourceText ?? '')
}

/**
 * Fails if the page has not stored an account context yet, as there is nothing to parse then.
 */
const workspaceOf = (page: Page): Promise<string> =>
  page.evaluate(() => JSON.parse(localStorage.accountContext).currentContextType)

/**
 * The default query is built at each call, so it follows a `recordId` that a test has replaced.
 * Waiting for a first time mark means that the transcript is there when this returns.
 */
async function openRecord(page: Page, query = `id=${recordId}`): Promise<void> {
  await page.goto(`${stage.client.url}/global/trans-task?${query}`)
  await page.getByRole('region', { name: 'Original', exact: true }).locator('time').first().waitFor()
}

async function editTranscript(page: Page): Promise<void> {
  // Limited to the region, because the list of records has an Edit button of its own.
  await page
    .getByRole('region', { name: 'Original', exact: true })
    .getByRole('button', { name: 'Edit' })
    .click()
}

it(
  'gives corrections back after the session ended, to the same person only',
  { timeout: 120_000 },
  async () => {
    const page = await stage.arrive(ADA)
    await openRecord(page)
    await editTranscript(page)
    await field(page, '00:00').fill(MINE)
    // Between typing and confirming, so the save meets a session that is no longer valid.
    await cause(stage.service, { revokeSessions: true })
    await press(page, 'Confirm')
    await told(page, /^Your unsaved changes are kept/)
    expect(storedTexts()).not.toContain(MINE)

    await page.goto(stage.client.url)
    // Another person in the same browser, and so with the same local storage, must not be shown
    // the first one's draft.
    await signIn(page, { address: 'eve@example.com', again: true })
    await page.goto(`${stage.client.url}/global/trans-task?id=${recordId}`)
    await told(page, 'No meeting records')
    expect(await page.getByText(/not saved yet/).count()).toBe(0)

    // Ends this second session too, so that the owner of the draft can sign in again in the same
    // browser.
    await cause(stage.service, { revokeSessions: true })
    await page.goto(stage.client.url)
    await page.reload()
    await signIn(page, { address: ADA, again: true })
    await openRecord(page)
    await told(page, /^Your changes from .* are not saved yet/)
    await expectAccessible(page, 'the offer of an earlier draft')
    await press(page, 'Continue editing')
    // The draft has to be back in the field that has the focus, so the user continues where the
    // correction was.
    await expect.poll(() => page.locator('textarea:focus').inputValue()).toBe(MINE)
    await press(page, 'Confirm')
    await told(page, 'Transcript updated')
    expect(storedTexts()[0]).toBe(MINE)
    await openRecord(page)
    // A saved draft is used up: opening the record again must not offer it once more.
    expect(await button(page, 'Continue editing').count()).toBe(0)
  },
)

it('saves what the assistant was told as the session ended', { timeout: 120_000 }, async () => {
  const page = await stage.arrive(ADA)
  // Takes the first user of the map, who is the one that arrived above, and looks the assistant up
  // on each call.
  const stored = () => assistantOf(stage.service.world, [...stage.service.world.users.keys()][0]!)
  const editor = dialog(page, 'AI Assistant')
  const field = editor.getByRole('textbox', { name: 'Context' })
  const openAssistant = () => page.locator('.assistant-button').click()
  // Closing the dialog is what sends the text, so the session has to be revoked after typing and
  // before closing.
  async function tellAtTheEnd(text: string): Promise<void> {
    await openAssistant()
    await field.fill(text)
    await cause(stage.service, { revokeSessions: true })
    await editor.getByRole('button', { name: 'Close' }).click()
    await told(page, /^Login expired/)
    await page.goto(stage.client.url)
  }

  await tellAtTheEnd('We build harbours')
  expect(stored().context).toBe('')
  await signIn(page, { address: ADA, again: true })
  // Signing in is enough to deliver the text; the assistant isn't opened again.
  await expect.poll(() => stored().context).toBe('We build harbours')

  await tellAtTheEnd('We build harbours and airports')
  // Written straight into the service's state, as if it had been changed elsewhere. The waiting
  // draft then rests on a text that no longer stands, and must lead to a question instead of a
  // save.
  stored().context = 'We build bridges'
  await signIn(page, { address: ADA, again: true })
  await openAssistant()
  await told(page, /^This text has been changed in the meantime/)
  expect(await field.inputValue()).toBe('We build harbours and airports')
  await expectAccessible(page, 'a context that was written in two places')
  await press(page, 'Use the new one')
  expect(await field.inputValue()).toBe('We build bridges')
})

it('asks which text stands when two windows have corrected the same one', { timeout: 120_000 }, async () => {
  const page = await stage.arrive(ADA)
  const other = await page.context().newPage()
  // Both windows start editing before either saves, so both begin with the same text.
  for (const window of [page, other]) {
    await openRecord(window)
    await editTranscript(window)
  }
  await field(other, '00:00').fill(THEIRS)
  await field(other, '00:09').fill(`${THEIRS} too`)
  await press(other, 'Confirm')
  await told(other, 'Transcript updated')

  await page.bringToFront()
  await field(page, '00:00').fill(MINE)
  await press(page, 'Confirm')
  await told(page, /^This text has been changed in the meantime/)
  await expectAccessible(page, 'a text that was corrected twice')
  // As long as the question is open, the other window's texts stand untouched.
  expect(storedTexts().slice(0, 2)).toEqual([THEIRS, `${THEIRS} too`])
  await press(page, 'Keep mine')
  // Choosing a text only settles the question. It takes a second Confirm to store it.
  await press(page, 'Confirm')
  await told(page, 'Transcript updated')
  // Only the disputed paragraph changes hands: the one at 00:09 was never edited in this window,
  // so its old text there must not overwrite the other window's.
  expect(storedTexts().slice(0, 2)).toEqual([MINE, `${THEIRS} too`])

  // What is on its way to the service can't be given up any more, so nobody is asked.
  let held: Route | undefined
  // The handler keeps the route and neither continues nor aborts it, so the request hangs until
  // the test lets it go. With `times: 1` later saves pass freely.
  await page.route('**/paragraph/confirm', (route) => (held = route), { times: 1 })
  await editTranscript(page)
  await field(page, '00:00').fill('Last words')
  await press(page, 'Confirm')
  await expect.poll(() => held).toBeDefined()
  await press(page, 'Safety briefing for visitors')
  // The other record opens while the save is still held, which shows that no question stood in the
  // way.
  await page.getByRole('heading', { name: 'Safety briefing for visitors' }).waitFor()
  await held!.continue()
  await expect.poll(() => storedTexts()[0]).toBe('Last words')
})

it('keeps corrections while another window works in an organisation', { timeout: 120_000 }, async () => {
  const OWNER = 'maya@northlight.example'
  const { world } = stage.service
  // Replaces the record of the setup, because this test is about another user, and `openRecord`
  // has to find theirs.
  recordId = seedRecords(world, { target: OWNER, library: 'dozen' })[0]!
  const { grantId } = [...allGrants(world).byId.values()].at(-1)!
  const page = await stage.arrive(OWNER)
  await openRecord(page)
  await editTranscript(page)
  await field(page, '00:00').fill(MINE)
  // Shares local storage with the first window, so the workspace chosen in one is the workspace of
  // both.
  const other = await page.context().newPage()
  await stage.visit(other, 'dashboard')
  await told(page, /^Your unsaved changes are kept/)
  // The editor must close here, although it was the other window that changed the workspace.
  await field(page, '00:00').waitFor({ state: 'detached' })

  // A shared record that exists leads back to the personal space.
  await openRecord(page, `sharedGrantId=${grantId}`)
  // Read from the window that did nothing: the first one's visit to the shared record has moved it
  // as well.
  await expect.poll(() => workspaceOf(other)).toBe('personal')
  await openRecord(page)
  await press(page, 'Continue editing')
  await expect.poll(() => field(page, '00:00').inputValue()).toBe(MINE)
})

it('says which records a deletion takes, also those that a search hides', async () => {
  const page = await stage.arrive(ADA)
  await openRecord(page)
  await press(page, 'Select')
  const boxes = page.getByRole('list', { name: 'Record', exact: true }).getByRole('checkbox')
  for (const at of [0, 1, 2, 3]) await boxes.nth(at).check()
  await page.getByRole('textbox', { name: 'Search' }).fill('Budget')
  // The search leaves one of the four ticked records in view; the other three must stay selected.
  await expect.poll(() => boxes.count()).toBe(1)
  await page.locator('[data-records-entry-list]').getByRole('button', { name: 'Edit' }).click()
  await page.getByRole('menuitem', { name: 'Delete', exact: true }).click()
  const question = dialog(page, 'Delete Record')
  await question.getByText('4 records will be deleted:').waitFor()
  // Three titles and a remainder account for all four: 3 + 1.
  expect(await question.getByRole('listitem').allInnerTexts()).toEqual([
    'Budget review, second half',
    expect.stringMatching(/\w/),
    expect.stringMatching(/\w/),
    'and 1 more',
  ])
  await expectAccessible(page, 'the question before a deletion')
})

it(
  'keeps what two administrators change, and a member in the organisation',
  { timeout: 120_000 },
  async () => {
    // Kept for the whole test, and compared after each save with what the pages have sent.
    const knowledge = sampleOrganisation(stage.service.world, 0)
    const [maya, tomas] = [
      await stage.arrive('maya@northlight.example'),
      await stage.arrive('tomas@northlight.example'),
    ]
    for (const page of [maya, tomas]) await stage.visit(page, 'knowledgeBase')
    await keywords(maya).pressSequentially('Kestrel,')
    await keywords(tomas).pressSequentially('crane=Kran,')
    await context(tomas).fill('Harbours')
    // Maya saves first, then Tomas from a page that was opened before her change. Keywords are
    // joined entry by entry, so both additions survive next to the existing ones, and `crane=Kran`
    // is stored with spaces around the sign.
    for (const page of [maya, tomas]) {
      await press(page, 'Save')
      await told(page, 'Saved successfully')
    }
    expect([knowledge.keywords, knowledge.context]).toEqual([
      'handover,site plan,Kestrel,crane = Kran',
      'Harbours',
    ])

    // Maya's page still has the context from before Tomas saved. A context is one whole text that
    // can't be joined like keywords, so this save must end in a question.
    await context(maya).fill('Airports')
    await press(maya, 'Save')
    await told(maya, /^This text has been changed in the meantime/)
    await expectAccessible(maya, 'a context that two people have written')
    expect(knowledge.context).toBe('Harbours')

    // Leaving the page without an answer keeps her text as a draft, which is offered on the next
    // visit.
    await stage.visit(maya, 'knowledgeBase')
    await told(maya, /^Your changes from .* are not saved yet/)
    await press(maya, 'Use the new one')
    expect(await context(maya).inputValue()).toBe('Harbours')

    await maya.goto(`${stage.client.url}/global/trans-task?sharedGrantId=999999`)
    await told(maya, /^The original meeting was deleted/)
    // Read after the message, when the link has been dealt with. A grant that doesn't exist must
    // leave the workspace alone, whereas an existing one leads to the personal space.
    const workspace = await maya.evaluate(() => JSON.parse(localStorage.accountContext).currentContextType)
    expect(workspace).toBe('enterprise')
  },
)
