/*
 * Drives the settings panel in a browser against a service that runs inside the test process.
 * Before each test a fresh stage is opened and filled with records, then arrive or openDesktop
 * sets the shared page and opened. The helpers below look page up when they are called, so they
 * work only after that step. Tests compare what the panel shows with the service's world, and they
 * also change that world directly to set up a case. Once a test ends, the problems gathered by its
 * page must be an empty list.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { seedRecords } from '../local/service/records/samples'
import { createOrganisation, invitationsOf, organisationsOf } from '../local/service/workspaces'
import { expectAccessible } from './support/accessibility'
import { openDesktop } from './support/desktop'
import { comeBack, openSettings, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type VisitorOptions } from './support/stage'

const USER = 'ada@example.com'
const PHONE = { width: 390, height: 700, hasTouch: true }
/**
 * Each name serves twice in checkEveryPage: as the navigation button to press and as the exact
 * title that must follow. An entry that matches the button only in part would fail on the title.
 */
const PAGES = [
  'General',
  'Usage',
  'Order History',
  'Appearance',
  'AI Assistant',
  'Security',
  'Help & Academy',
  'About',
]

let stage: Stage
let page: Page
let opened: { page: Page; problems: string[]; close(): Promise<void> } | undefined

beforeEach(async () => {
  stage = await openStage()
  seedRecords(stage.service.world, { target: USER, library: 'dozen' })
})
// The expectation comes last, so a page with problems is still closed along with its stage.
// Without an opened page, problems is undefined, which does not equal an empty list, so a test has
// to set opened as well as page.
afterEach(async () => {
  const problems = opened?.problems
  await opened?.close()
  await stage.close()
  expect(problems).toEqual([])
})

/**
 * Sets opened before comeBack runs, so afterEach can close the browser even when coming back
 * fails.
 */
async function arrive(options?: VisitorOptions): Promise<void> {
  page = (opened = await openVisitor(stage, options)).page
  await comeBack(page, stage)
}

const userId = (): string => stage.service.world.userId(USER)
const dialog = (name: string) => page.getByRole('dialog', { name, exact: true })
const settings = () => dialog('Settings')
/**
 * Playwright applies exact to strings only. A regular expression such as /^Switch workspace/
 * matches by its own rules, which allows for names that go on with changing text.
 */
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
/**
 * Looks inside the panel's navigation only, because the same words can stand on buttons elsewhere.
 * The name is not exact here, so part of a label is enough.
 */
const choose = (name: string) => settings().getByRole('navigation').getByRole('button', { name }).click()
const title = () => page.locator('[data-settings-title]').textContent()
const toggle = (name: string) => page.getByRole('switch', { name, exact: true })
const recentRecords = () => page.locator('[data-recent-records]').getByRole('button')

/** What a switch says once it has finished loading or saving. */
async function isOn(name: string): Promise<boolean> {
  // isChecked does not wait for a switch to become enabled. Read without this wait, it could
  // report a state that is still being loaded or saved.
  await toggle(name).and(page.locator(':enabled')).waitFor()
  return toggle(name).isChecked()
}

it('keeps what the switches say across a reload, and takes back what was not saved', async () => {
  const TITLES = 'Automatically generate record titles'
  const names = [
    'Automatically generate keywords',
    'Automatically generate personal memories',
    'Apply personal memories to context',
    TITLES,
    'Open Meeting Records when a task ends',
  ]
  await arrive()
  await openSettings(page, 'AI Assistant')
  const wanted = new Map<string, boolean>()
  for (const name of names) {
    // Aims for the opposite of what is shown, so that each switch really changes: one that starts
    // on is wanted off. The map keeps the targets for the comparison after the reload.
    wanted.set(name, !(await isOn(name)))
    await toggle(name).click()
    await expect.poll(() => isOn(name), { message: name }).toBe(wanted.get(name))
  }
  await choose('Appearance')
  await button('Dark').click()
  await toggle('Show Chinese pinyin').click()
  await button(/^Translation Text Font/).click()
  await page.getByRole('radio', { name: 'System Font' }).click()

  await page.reload()
  await openSettings(page, 'Appearance')
  expect(await isOn('Show Chinese pinyin')).toBe(true)
  await page.locator('html.dark').waitFor()
  // Asks only for presence in the document, since the element with the font's class need not be
  // visible behind the panel.
  await page.locator('.transcript-font-system').first().waitFor({ state: 'attached' })
  await choose('AI Assistant')
  for (const name of names) expect(await isOn(name), name).toBe(wanted.get(name))

  // From here on requests to this address fail, so the click below cannot be saved. The switch has
  // to show the error and then go back.
  await page.route('**/user/settings', (route) => route.abort())
  await toggle(TITLES).click()
  await page.getByText('Error', { exact: true }).waitFor()
  // Relies on this switch having been on at the start: the loop turned it off and saved that, the
  // failed click tried to turn it on, and it must be off again.
  expect(await isOn(TITLES)).toBe(false)

  // The last switch is off now, so the end of a task leads nowhere.
  await page.keyboard.press('Escape')
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await button('End Translation').click()
  await dialog('End Translation').getByRole('button', { name: 'End', exact: true }).click()
  await startButton(page).waitFor()
  await openSettings(page)
  // The start button is back, so the task is over. A path that is still /global shows that its end
  // did not lead to another page.
  expect(new URL(page.url()).pathname).toBe('/global')
})

it('switches, joins and leaves workspaces, but not during a task', async () => {
  await arrive()
  // Starts on a page that an organisation does not offer, so that the switch further down has to
  // move the panel to General.
  await openSettings(page, 'Order History')
  Object.assign(stage.service.world.settings, { invitations: 3 })
  const list = dialog('Switch workspace')
  const line = (name: string) => list.getByRole('listitem').filter({ hasText: name })
  const openList = () => button(/^Switch workspace/).click()

  await openList()
  await line('Lindgren Studio').getByRole('button', { name: 'Decline' }).click()
  await line('Lindgren Studio').waitFor({ state: 'detached' })
  await expectAccessible(page, 'the workspaces')
  await line('Harbour Clinic').getByRole('button', { name: 'Join' }).click()
  await button('Later').click()
  // Three invitations, less the one declined and the one accepted, leave one. Joining and then
  // pressing Later does not yet change the workspace, which is why the list is opened again below.
  expect(invitationsOf(stage.service.world, userId())).toHaveLength(1)

  // An organisation has no orders of the user's, and records of its own.
  await openList()
  await button(/^Harbour Clinic/).click()
  await settings().getByText('No Records').waitFor()
  expect(await title()).toBe('General')
  // count answers at once, without waiting. The two lines above make sure that the panel has
  // already changed to the organisation.
  expect(await button('Order History').count()).toBe(0)

  await openList()
  await button('Leave').click()
  await dialog('Exit Organization').getByRole('button', { name: 'Confirm' }).click()
  await list.waitFor({ state: 'detached' })
  await expect.poll(() => recentRecords().count()).toBe(4)
  expect(organisationsOf(stage.service.world, userId())).toEqual([])

  await openList()
  // One invitation is left, so a plain Join is unambiguous. With two of them Playwright would
  // refuse the click, as the locator would match more than one button.
  await button('Join').click()
  await button('Later').click()
  await settings().getByRole('button', { name: 'Close' }).click()
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await openSettings(page)
  await openList()
  await button(/^Northlight Logistics/).click()
  await page.getByText('A task is still in progress.').waitFor()
  // The button still carries the name Personal, so the refused choice has not changed the
  // workspace.
  await button(/^Switch workspace Personal/).waitFor()
})

it('leads to the records and back to where the panel was left', async () => {
  await arrive(PHONE)
  // Set before the panel opens, so that the very first load fails. The route is removed before
  // Retry, which then reaches the service.
  await page.route('**/trans_task/recent*', (route) => route.abort())
  await openSettings(page)
  await settings().getByText('Failed to load').waitFor()
  await page.unroute('**/trans_task/recent*')
  await button('Retry').click()
  await expect.poll(() => recentRecords().count()).toBe(4)

  const scroller = page.locator('[data-settings-content]')
  const offset = () => scroller.evaluate(({ scrollTop }) => scrollTop)
  await scroller.evaluate((element) => element.scrollTo(0, 260))
  await choose('Usage')
  await expect.poll(title).toBe('Usage')
  // On a phone Escape goes back one level, from Usage to the list titled Settings, and leaves the
  // panel open. In the wide window further down the same key closes it.
  await page.keyboard.press('Escape')
  await expect.poll(title).toBe('Settings')
  // The page that is being left stays in the document as inert for a while. Reading the offset
  // before it is gone could find two scrollers, and Playwright would reject the locator.
  await page.locator('.settings-page[inert]').last().waitFor({ state: 'detached' })
  await expect.poll(offset).toBe(260)

  await choose('Meeting Records')
  await page.waitForURL('**/trans-task?from=settings')
  await page.locator('[data-records-route-surface]').getByRole('button', { name: 'Back' }).click()
  await settings().waitFor()
  // The way to the records is a real change of address, so the offset of 260 has to survive longer
  // here than it did between two pages of the panel.
  await expect.poll(offset).toBe(260)

  await page.setViewportSize({ width: 1200, height: 800 })
  const name = await recentRecords().nth(1).locator('[title]').getAttribute('title')
  await recentRecords().nth(1).click()
  await page.getByRole('region', { name: 'Original' }).getByRole('heading', { name: name! }).waitFor()
  await button('Back').click()
  await expect.poll(title).toBe('General')
  await page.keyboard.press('Escape')
  await settings().waitFor({ state: 'detached' })

  await page.goto(`${stage.client.url}/global?widgetPanel=usage`)
  await expect.poll(title).toBe('Usage')
  // The parameter has done its work once the page is open, and it must be gone from the address.
  expect(new URL(page.url()).search).toBe('')
})

it('deletes the account with the right code only, and starts anew without it', async () => {
  // Made before the deletion begins, so that the dialog has an organisation to name among the
  // things that are lost.
  createOrganisation(stage.service.world, userId(), 'Harbour Works')
  await arrive()
  // A second tab in the same context shares the sign-in. It is left with an edit that was not
  // saved, to see how it takes a sign-out that happens elsewhere.
  const other = await page.context().newPage()
  await other.goto(`${stage.client.url}/global/trans-task`)
  await other.getByRole('region', { name: 'Original' }).getByRole('button', { name: 'Edit' }).click()
  await other.getByRole('textbox', { name: 'Original 00:00' }).fill('Never saved')
  await openSettings(page)
  await button('Delete account').click()
  const code = page.getByRole('textbox', { name: 'Verification code' })
  await button('Get code').click()
  await code.fill('000001')
  await expectAccessible(page, 'the deletion')
  await button('Delete').click()
  await button('Read and agree').click()
  await page.getByText('You also lose Harbour Works').waitFor()
  // Whoever presses that twice has not read the last question.
  await button('Confirm').dispatchEvent('click')
  await page.waitForTimeout(1100)
  await button('Confirm').click()
  await code.and(page.locator('[aria-invalid]')).waitFor()
  // The wrong code went through every question, and yet the user is still in the service's world.
  expect(stage.service.world.users.has(userId())).toBe(true)

  // The sign-out takes longer than the time before the reload.
  await page.route('**/user/logout', (route) => void setTimeout(() => void route.continue(), 2500))
  await code.fill(LOCAL_SIGN_IN_CODE)
  await button('Delete').click()
  await page.waitForTimeout(1100)
  const signedCalls: string[] = []
  // The wait for the navigation starts together with the click. Started afterwards, it could miss
  // a reload that comes quickly.
  await Promise.all([page.waitForEvent('framenavigated'), button('Confirm').click()])
  // Listens only after the navigation, so calls of the old page made before it are left out. A
  // request with an authorization header from here on would mean that the fresh page still uses
  // the deleted account's sign-in.
  page.on('request', (request) => request.headers().authorization && signedCalls.push(request.url()))
  await button('Sign Up/In').waitFor()
  expect(signedCalls).toEqual([])
  expect(stage.service.world.users.has(userId())).toBe(false)
  await other.getByRole('button', { name: 'Sign Up/In' }).waitFor()
  // The other tab has to end up signed out quietly, with neither a notice about an expired login
  // nor a question about its edit.
  expect(await other.getByText(/^Login expired|^Your unsaved changes/).count()).toBe(0)

  await signIn(page, { again: true })
  await openSettings(page)
  await settings().getByText('No Records').waitFor()
  // The same address signs in again, but nothing of the former account may come back: no records
  // and no organisation.
  expect(organisationsOf(stage.service.world, userId())).toEqual([])
})

/**
 * Visits the named pages one after another and checks each for accessibility and for content that
 * is too wide. isNarrow says that a page covers the navigation, so Back is needed before the next
 * one can be chosen.
 */
async function checkEveryPage(names: readonly string[], isNarrow: boolean): Promise<void> {
  await openSettings(page)
  await recentRecords().first().waitFor()
  await expectAccessible(page, 'the first page')
  for (const name of names) {
    await choose(name)
    await expect.poll(title).toBe(name)
    // Waits until no visible text says that something is loading, as the check would otherwise
    // judge a half-filled page. Hidden copies of that text do not count.
    await expect.poll(() => settings().getByText('Loading...').filter({ visible: true }).count()).toBe(0)
    await expectAccessible(page, name)
    // The difference is what sticks out sideways: content 400 wide in a space of 390 gives 10, and
    // 0 means that nothing is cut off.
    const overflow = await page
      .locator('[data-settings-content]')
      .evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)
    expect(overflow, `what ${name} cuts off`).toBe(0)
    if (isNarrow) await button('Back').first().click()
  }
}

it('can be used by everybody on a phone', { timeout: 120_000 }, async () => {
  await arrive({ ...PHONE, colorScheme: 'dark' })
  await checkEveryPage(PAGES, true)
})

it('can be used by everybody in the desktop window', { timeout: 120_000 }, async () => {
  // The desktop window does not go through arrive, so page and opened are set here and the sign-in
  // is done by hand.
  page = (opened = await openDesktop(stage)).page
  await signIn(page)
  await checkEveryPage([...PAGES, 'Storage'], false)

  await choose('Appearance')
  await button('How to add').click()
  // press puts the focus on the tab first, so the arrow key is handled by the row of tabs, which
  // must then show the neighbouring tutorial.
  await page.getByRole('tab', { name: 'iOS', exact: true }).press('ArrowLeft')
  await page.getByRole('img', { name: 'iOS Lock Screen tutorial' }).waitFor()
  await expectAccessible(page, 'the widgets')
  await page.keyboard.press('Escape')
  await dialog('How to add widgets').waitFor({ state: 'detached' })
  // Closing the dialog has to give the focus back to the button that opened it, or keyboard users
  // would lose their place.
  expect(await button('How to add').evaluate((one) => one === document.activeElement)).toBe(true)

  await button('Create').click()
  await button('Join organization').click()
  await dialog('Join organization').getByText(USER).waitFor()
  await expectAccessible(page, 'the way into an organisation')
})
