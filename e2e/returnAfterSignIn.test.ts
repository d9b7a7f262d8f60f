/*
 * Checks where a sign-in leads: back to the page that called for it, or to the home page if
 * another person signs in or the home page was opened in between. The servers run for the whole
 * file, while each test gets a reset world, seeded records and a new visitor. `loseSession` ends
 * the session at an open record, and `missSignIn` continues from there with a sign-in in a second
 * tab. The tests then look for the record itself or compare the address.
 */
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { type LocalService, startService } from '../local/service/server'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { seedRecords } from '../local/service/records/samples'
import { CLIENT_DIST } from '../tools/clientBuild'
import { type ClientServer, serveClient } from '../tools/clientServer'
import { expectAccessible } from './support/accessibility'
import {
  answerMainlandSignIn,
  answerSignIn,
  comeBack,
  goToRecords,
  openSettings,
  startButton,
} from './support/journey'
import { button, dialog } from './support/presentation'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { cause } from './support/tasks'

const ADA = 'ada@example.com'
const PRESENTATION = '/global/speech-share/AbCdEf123456'

let stage: Stage
let mainland: LocalService
let client: ClientServer
let visitor: Visitor
let page: Page
let recordId: number
beforeAll(async () => {
  stage = await openStage()
  mainland = await startService()
  // This client is given both services, so a region can be chosen and changed. The tests open its
  // address and not that of the client which belongs to the stage.
  client = await serveClient(0, stage.service.url, CLIENT_DIST, mainland.url)
})
afterAll(async () => {
  await client?.close()
  await mainland?.close()
  await stage?.close()
})
beforeEach(async () => {
  // The reset has to come before the seeding, or it would take away the records just made. The
  // mainland service is not reset and keeps its state from test to test.
  stage.service.world.reset()
  recordId = seedRecords(stage.service.world, { target: ADA, library: 'dozen' })[0]!
  visitor = await openVisitor(stage)
  ;({ page } = visitor)
})
afterEach(() => visitor.close())

const regionQuestion = () => dialog(page, 'Select server region')
/**
 * Waits for a time inside the transcript and not just for the region, so a transcript without
 * entries doesn't pass for the record.
 */
const seeRecord = () =>
  page.getByRole('region', { name: 'Original', exact: true }).locator('time').first().waitFor()

it('leads to a page that was opened signed out, also after a reload and a wrong code', async () => {
  await page.goto(`${client.url}/global/trans-task?id=${recordId}`)
  await regionQuestion().waitFor()
  // The page to return to has to outlast this reload, after which the sign-in is started by hand
  // with the button.
  await page.reload()
  await page.getByRole('button', { name: 'Sign Up/In' }).click()
  await button(regionQuestion(), 'Confirm').click()
  const form = dialog(page, 'Welcome to Vavuze ZI')
  await form.getByRole('textbox', { name: 'Email' }).fill(ADA)
  await form.getByRole('textbox', { name: 'Verification code' }).fill('123456')
  await form.getByRole('checkbox').check()
  await button(form, 'Login').click()
  await form.getByRole('alert').waitFor()
  // The form stays open after the wrong code. `fill` replaces the code, while the address and the
  // ticked box are kept, so pressing Login once more is enough.
  await form.getByRole('textbox', { name: 'Verification code' }).fill(LOCAL_SIGN_IN_CODE)
  await button(form, 'Login').click()
  await seeRecord()
})

it('asks whether to go back for a presentation that the chosen region does not have', async () => {
  await page.goto(client.url + PRESENTATION)
  await button(dialog(page, 'Sign in to join viewer mode'), 'Sign in').click()
  await regionQuestion()
    .getByRole('radio', { name: /^China/ })
    .click()
  await regionQuestion().getByText('only available in the Global region').waitFor()
  await expectAccessible(page, 'a region without the presentation')
  await button(regionQuestion(), 'Confirm').click()
  await page.waitForURL(`${client.url}/cn`)
  // The names looked for from here on are English. The stored locale takes effect when the page
  // starts again, hence the reload.
  await page.evaluate(() => localStorage.setItem('app_locale', 'en-US'))
  await page.reload()
  await button(page, 'Sign Up/In').click()
  await answerMainlandSignIn(page)

  const question = dialog(page, 'Confirm switch to Global region')
  await question.getByText('only available in the Global region').waitFor()
  await expectAccessible(page, 'the way back to the presentation')
  await button(question, 'Confirm').click()
  await page.waitForURL(client.url + PRESENTATION)
  await button(dialog(page, 'Sign in to join viewer mode'), 'Sign in').click()
  await answerSignIn(page, { again: true })
  // No presentation was set up under this address, so this message is the sign that the sign-in
  // has led back to it.
  await page.getByText('Share link unavailable').waitFor()
})

/** The session ends while the record is open. Another window finds out, and is the answer. */
async function loseSession(): Promise<Page> {
  await comeBack(page, stage, { address: ADA, url: `${client.url}/global/trans-task?id=${recordId}` })
  await seeRecord()
  await cause(stage.service, { revokeSessions: true })
  // Another window finds out.
  const other = await visitor.context.newPage()
  await other.goto(`${client.url}/global/usage`)
  await dialog(other, 'Welcome to Vavuze ZI').waitFor()
  return other
}

it.each([
  ['the same person', ADA],
  ['nobody else', 'eve@example.com'],
])('leads %s back to the record at which a session expired', async (_who, address) => {
  await loseSession()
  // The window opened by `loseSession` came to the front, and the sign-in is to happen in the one
  // with the record.
  await page.bringToFront()
  await answerSignIn(page, { address, again: true })
  // Ada gets her record back. Eve has to arrive at the home page, with no record id left in the
  // address.
  if (address === ADA) return seeRecord()
  await startButton(page).waitFor()
  expect(page.url()).toBe(`${client.url}/global`)
})

/** While this tab is away, the person signs in again in another. */
async function missSignIn(): Promise<void> {
  const other = await loseSession()
  // The tab has to learn of the lost session before it leaves. The blank page then takes the
  // record's place but keeps it in the history, one step back.
  await dialog(page, 'Welcome to Vavuze ZI').waitFor()
  await page.goto('about:blank')
  await answerSignIn(other, { address: ADA, again: true })
}

it('leads back to the record in a tab that was asleep during the sign-in in another', async () => {
  await missSignIn()
  // `commit` returns as soon as the step back is made. A page restored from the browser's cache
  // fires no second load event, so the wait is left to `seeRecord`.
  await page.goBack({ waitUntil: 'commit' })
  await seeRecord()
})

it('leads nobody to the record who has opened the home page since', async () => {
  await missSignIn()
  await page.goto(client.url)
  // `page.url()` is read once, without waiting. Opening the settings first gives a late redirect
  // to the record time to show itself.
  await openSettings(page)
  expect(page.url()).toBe(`${client.url}/global`)
})

it.each(['in the same document', 'in a new one'])(
  'leads nobody to the records that somebody else goes back to after signing out, %s',
  async (document) => {
    await comeBack(page, stage, { address: ADA, url: client.url })
    // Two ways to leave a records page in the history. With `goto` the entries are home, records,
    // home, each a new document, so the records lie one step back. Otherwise the page moves to the
    // records and back by itself, and they lie one step forward.
    if (document === 'in a new one') {
      await page.goto(`${client.url}/global/trans-task`)
      await seeRecord()
      await page.goto(client.url)
    } else {
      await goToRecords(page)
      await page.goBack()
    }
    await openSettings(page)
    await button(page, 'Log out').click()
    await button(dialog(page, 'Logout'), 'Exit').click()
    await button(page, 'Sign Up/In').waitFor()

    // Returns to ada's records after the sign-out, in the direction that matches the history built
    // above. Eve's sign-in there must still end at the home page.
    await (document === 'in a new one' ? page.goBack() : page.goForward())
    await answerSignIn(page, { address: 'eve@example.com', again: true })
    await openSettings(page)
    expect(page.url()).toBe(`${client.url}/global`)
  },
)
