/*
 * Covers the invoice dialog of the order page and the page that WeChat's sign-in returns to. The
 * service is started once for all tests, while its world is reset and a new visitor opened before
 * each one. frameCallback puts the callback page into an iframe on the client's origin or another
 * one, and the title of the outer page carries the result back to the test.
 */
import type { FrameLocator, Page, Route } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { expectAccessible } from './support/accessibility'
import { comeBack, signInOnMainland } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'
import { loseAnswer } from './support/tasks'

let stage: Stage
let visitor: Visitor
beforeAll(async () => {
  stage = await openStage()
})
// The stage is undefined if its opening failed, and the question mark keeps that first error from
// being followed by a second one.
afterAll(() => stage?.close())
beforeEach(async () => {
  // The stage outlives a test, so changes such as the limit of one device must be cleared before
  // the next visitor arrives.
  stage.service.world.reset()
  visitor = await openVisitor(stage)
})
afterEach(() => visitor.close())

it('requests an invoice under the name that the service corrects, and fetches its file', async () => {
  const { page } = visitor
  await signInOnMainland(page, stage.client.url)
  await page.goto(`${stage.client.url}/cn/order`)
  await page.getByRole('button', { name: 'Get invoice' }).click()
  const dialog = page.getByRole('dialog')
  // One order is chosen by its checkbox and the other by a click on its price cell. Together they
  // make ¥68 + ¥148 = ¥216, the sum expected in the history and in the file.
  await dialog.getByRole('checkbox', { name: '¥68' }).first().check()
  await dialog.getByRole('cell', { name: '¥148', exact: true }).first().click()
  await expectAccessible(page, 'the orders to invoice')
  // The second half of a double click falls on "Submit", which would complain of the missing address.
  await dialog.getByRole('button', { name: 'Apply Invoice' }).last().dblclick()
  expect(await dialog.getByRole('textbox', { name: 'Email' }).getAttribute('aria-invalid')).toBe('false')

  await dialog.getByRole('button', { name: '澜川港务' }).click()
  await dialog.getByRole('button', { name: 'Add Invoice Recipient' }).click()
  // Typed with half-width brackets. The service answers with the full-width form, which the alert
  // shows before anything is confirmed.
  await dialog.getByRole('textbox', { name: 'Invoice recipient' }).fill('远帆 (宁波) 有限公司')
  await visitor.context.grantPermissions(['clipboard-read', 'clipboard-write'])
  // Spaces, hyphens and small letters have to be removed or corrected on pasting: the file must
  // print 91330200MA2H3KQ57R.
  await page.evaluate(() => navigator.clipboard.writeText('9133 0200-ma2h 3kq5 7r'))
  await dialog.getByRole('textbox', { name: 'Tax number' }).press('Control+V')
  await expectAccessible(page, 'a new recipient')
  await page.keyboard.press('Enter')
  await dialog.getByRole('textbox', { name: 'Email' }).pressSequentially('finance@example.org')
  await dialog.getByRole('button', { name: 'Submit' }).click()
  await dialog.getByRole('alert').getByText('远帆（宁波）有限公司').waitFor()
  await expectAccessible(page, 'the corrected name')
  // Tries to close the dialog while the application is under way. The dialog has to stay open,
  // because the next step presses "View history" in it after the answer was lost.
  async function loseAnswerTo(application: Route): Promise<void> {
    // Nobody would learn what has become of it.
    await page.keyboard.press('Escape')
    await loseAnswer(application)
  }
  await page.route('**/invoice/apply', loseAnswerTo, { times: 1 })
  await dialog.getByRole('button', { name: 'Confirm and submit' }).click()
  await dialog.getByRole('button', { name: 'View history' }).click()

  // A locator searches again at each use, so it keeps finding the request after the list has been
  // refreshed.
  const request = dialog.getByRole('article').filter({ hasText: '远帆（宁波）有限公司' })
  async function refreshed(): Promise<string | null> {
    await dialog.getByRole('button', { name: 'Refresh' }).first().click()
    return request.textContent()
  }
  // The request needs time to be issued, so the list is refreshed about every half second for up
  // to 20 seconds.
  await expect.poll(refreshed, { timeout: 20_000, interval: 500 }).toMatch(/¥216.*Issued/)
  await request.getByRole('button', { name: 'Refresh' }).click()
  // Waits on the whole context, because the file may open in another tab than this page. The wait
  // starts before the click so that the request isn't missed.
  const opened = visitor.context.waitForEvent('request', (asked) => asked.url().endsWith('.pdf'))
  await request.getByRole('button', { name: 'invoice.pdf' }).click()
  const file = await (await fetch((await opened).url())).text()
  expect(file).toMatch(/^%PDF-/)
  // The file holds its text as hexadecimal codes, so the search text is converted first: "CNY"
  // becomes 434e59.
  for (const printed of ['CNY 216.00', '91330200MA2H3KQ57R']) {
    expect(file).toContain(Buffer.from(printed).toString('hex'))
  }
  await expectAccessible(page, 'past requests')
  expect(visitor.problems).toEqual([])
})

/** Shows WeChat's callback inside a page of the client's origin or of another. Its title is what it was told. */
async function frameCallback(page: Page, host: 'own' | 'foreign', query: string): Promise<FrameLocator> {
  const callback = `${stage.client.url}/global/wxlogin?${query}`
  const emptyPage = `${stage.client.url}/empty`
  // Gives the client's origin a page with none of the client's scripts on it, so nothing but the
  // listener below reacts to the messages.
  await page.route(emptyPage, (route) => route.fulfill({ contentType: 'text/html', body: '' }))
  if (host === 'foreign') {
    // A server that doesn't say who may frame the client leaves it to the page.
    await page.route(callback, async (route) => {
      const response = await route.fetch()
      // Takes the policy header out and passes the others on, so the browser shows the frame and
      // the page itself has to refuse.
      const { 'content-security-policy': _rule, ...headers } = response.headers()
      await route.fulfill({ response, headers })
    })
  }
  await page.goto(host === 'own' ? emptyPage : `${stage.service.url}/_local/settings`)
  await page.evaluate((src) => {
    // The title keeps the type of the last message, where a test can poll for it from outside.
    addEventListener('message', ({ data }) => (document.title = data.type))
    document.body.append(Object.assign(document.createElement('iframe'), { src, width: 800, height: 700 }))
  }, callback)
  return page.frameLocator('iframe')
}

const boundAccounts = (): Map<string, string> => stage.service.world.area('wechat accounts', () => new Map())

it('binds WeChat only inside a window of its own origin', async () => {
  const { page } = visitor
  await comeBack(page, stage)

  // Opened directly, without a surrounding window, the callback has to refuse as well.
  await page.goto(`${stage.client.url}/global/wxlogin?type=bind&code=stranger`)
  await page.getByText('was not started here').waitFor()
  await expectAccessible(page)
  const foreign = await frameCallback(page, 'foreign', 'type=bind&code=stranger')
  await foreign.getByText('was not started here').waitFor()

  const own = await frameCallback(page, 'own', 'type=bind&code=ada')
  await own.getByText('Login successful').waitFor()
  await expect.poll(() => page.title()).toBe('wx-login-success')
  // Comparing the whole map also proves that neither refused attempt bound "stranger".
  expect([...boundAccounts()]).toEqual([['ada', 'ada@example.com']])
})

it('claims no WeChat sign-in that lacks a phone, and finishes one that waits for a free device', async () => {
  const { page } = visitor
  const unbound = await frameCallback(page, 'own', 'code=ada&state=1')
  await expect.poll(() => page.title(), { timeout: 20_000 }).toBe('wx-login-success')
  // No account is bound to "ada" yet, so the frame reports to its window but must not show "Login
  // successful" itself.
  expect(await unbound.getByRole('main').getByRole('status').textContent()).toBe('WeChat login...')

  boundAccounts().set('ada', 'ada@example.com')
  stage.service.world.settings.maxDevices = 1
  // Signs in from outside the browser and takes the single device place, so the WeChat sign-in
  // finds it occupied.
  await fetch(`${stage.service.url}/api/user/loginWithVerifyCode`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ type: 'email', target: 'ada@example.com', code: LOCAL_SIGN_IN_CODE }),
  })
  const held = await frameCallback(page, 'own', 'code=ada&state=2')
  // Picks the device that holds the place; after its logout is confirmed, the waiting sign-in can
  // continue.
  await held.getByRole('listitem').getByRole('button').click()
  await held.getByRole('dialog').getByRole('button', { name: 'Logout' }).click()
  await held.getByRole('button', { name: /^Continue/ }).click()
  await held.getByText('Login successful').waitFor()
  // The orders appear for somebody signed in, so this checks that the session holds beyond the
  // frame.
  await page.goto(`${stage.client.url}/global/order`)
  await page.getByRole('button', { name: 'View Stripe invoice' }).first().waitFor()
})
