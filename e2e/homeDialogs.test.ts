/*
 * Drives the dialogs and banners around the home screen: updates, notices, invitations, new
 * organisations and the end of a task. A test publishes settings to the local service, opens a
 * visitor or a desktop window, acts by role and name as a user would, and checks the result on the
 * screen or directly in the service's world. What it opened goes into the shared `opened`, which
 * the teardown closes and asks for problems. Settings reach a page when it next asks for them, so
 * a test publishes before it arrives, reloads or returns to the home screen.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { Settings } from '../local/service/settings'
import { invitationsOf, organisationsOf } from '../local/service/workspaces'
import { expectAccessible } from './support/accessibility'
import { invite } from './support/call'
import { openDesktop } from './support/desktop'
import { comeBack, endTask, endTaskAtRecord, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage } from './support/stage'
import { cause } from './support/tasks'

/**
 * One honest link among things that must not survive. Whatever script got through would set the
 * title to "taken", which the update test looks for at its end.
 */
const HOSTILE_NOTES = `<h3>Faster start</h3><ul><li><a href="https://www.example.com/notes">All changes</a></li></ul>
  <a href="javascript:document.title='taken'">Free minutes</a><img alt="" src="x" onerror="document.title='taken'">
  <script>document.title='taken'</script><iframe src="/"></iframe><form action="/"><button>Pay</button></form>`

let stage: Stage
/**
 * Set by arrive or by the test itself. A test that opens its page in another way has to assign it
 * too, or the teardown finds no list of problems and fails.
 */
let opened: { close(): Promise<void>; problems: string[] } | undefined
beforeEach(async () => {
  stage = await openStage()
})
afterEach(async () => {
  // The content policy already objects to a handler in the inert copy that the sanitiser reads.
  const problems = opened?.problems.filter((problem) => !problem.includes('inline event handler'))
  // Both are closed before the expectation, so that a failed check leaves no browser or service
  // behind for the next test.
  await opened?.close()
  await stage.close()
  expect(problems).toEqual([])
})

async function publish(settings: Partial<Settings>): Promise<void> {
  // Names just the settings that a test wants to change. A page that is already open learns of
  // them with its next request.
  await fetch(`${stage.service.url}/_local/settings`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(settings),
  })
}

async function arrive(): Promise<Page> {
  const { page } = (opened = await openVisitor(stage))
  await comeBack(page, stage)
  return page
}

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const userId = (): string => stage.service.world.userId('ada@example.com')
/**
 * Read from the service's own state, so it shows what was really stored and not what the screen
 * claims.
 */
const memberships = (): string[] =>
  organisationsOf(stage.service.world, userId()).map(({ enterpriseName }) => enterpriseName)

/** Goes to another page of the client without loading it anew. */
const goWithin = (page: Page, path: string) =>
  page.evaluate((to) => {
    // Keeps the first part of the path: from /en/ the argument "trans-task" leads to
    // /en/trans-task, and an empty one back to /en/. pushState fires no popstate by itself, so the
    // event is sent by hand to make the client follow.
    history.pushState(null, '', `/${location.pathname.split('/')[1]}/${to}`)
    dispatchEvent(new PopStateEvent('popstate'))
  }, path)

it('offers an update with harmless notes, and insists on a forced one on every page', async () => {
  const { page, desktop } = (opened = await openDesktop(stage))
  await signIn(page)
  const update = {
    platform: 'windows',
    versionCode: 999_000,
    versionName: '9.9.0',
    desktopUpdateDelivery: 'manual' as const,
    downloadUrl: 'https://www.example.com/setup',
    updateContent: 'Starts in <b>half</b> the time',
    updateDetail: HOSTILE_NOTES,
  }
  await publish({ updates: [update] })
  await page.reload()
  const offer = dialog(page, 'Vavuze ZI v9.9.0 Update')
  // The tags show up as written: the short content is plain text, whereas the details below it are
  // rendered as markup.
  await offer.getByText('Starts in <b>half</b> the time').waitFor()
  await expectAccessible(page, 'an update')
  expect(await offer.locator('script, iframe, form, [onerror], [href^="javascript"]').count()).toBe(0)
  // Clicked by its text, because it must no longer be a link that runs script. If it still were,
  // the title would change.
  await offer.getByText('Free minutes').click()
  await offer.getByRole('link', { name: 'All changes' }).click()
  await press(page, 'Update now')
  await offer.waitFor({ state: 'detached' })
  // Exactly two addresses, in the order of the clicks: the link in the notes, then the download.
  // The click on "Free minutes" has added nothing.
  await expect
    .poll(() => desktop.openedAddresses)
    .toEqual(['https://www.example.com/notes', update.downloadUrl])
  expect(await page.title()).not.toBe('taken')

  await publish({ updates: [{ ...update, isForceUpdate: true }] })
  await page.reload()
  await press(page, 'Update now')
  // Two addresses came from the optional update, so the third shows that the button works here
  // too.
  await expect.poll(() => desktop.openedAddresses).toHaveLength(3)
  // Neither Escape nor a change of page may get rid of a forced update. Waiting for the start
  // button to go proves that the home screen was left before the dialog is looked at again.
  await page.keyboard.press('Escape')
  await goWithin(page, 'trans-task')
  await startButton(page).waitFor({ state: 'detached' })
  await expectAccessible(page, 'a forced update')
  // The list is compared as a whole, so a button to close or postpone would fail the test.
  expect(await offer.getByRole('button').allTextContents()).toEqual(['Update now'])
})

it('keeps a forced update from covering a running task, and insists when that has ended', async () => {
  const { page } = (opened = await openDesktop(stage))
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await goWithin(page, 'trans-task')
  // The home screen has to be gone before the way back, since it is the return that asks for
  // updates again.
  await page.getByRole('log').first().waitFor({ state: 'detached' })
  await publish({
    updates: [{ platform: 'windows', versionCode: 999_000, versionName: '9.9.0', isForceUpdate: true }],
  })
  // The wait is set up before the move, so a quick answer isn't missed. Once it is in, the client
  // knows of the forced update.
  await Promise.all([page.waitForResponse('**/checkUpdate'), goWithin(page, '')])
  // A dialog in front would catch these clicks, so pausing and resuming shows that the task stays
  // usable. The update may appear after the task has ended.
  await press(page, 'Pause Translation')
  await press(page, 'Resume Translation')
  await endTaskAtRecord(page)
  await dialog(page, 'Vavuze ZI v9.9.0 Update').waitFor()
})

it('keeps a forced update from covering a call, and insists when that has ended', async () => {
  const { page } = (opened = await openDesktop(stage))
  await signIn(page)
  await invite(page)
  // Escape closes what inviting has left open, and the call goes on waiting for its answer on the
  // next page and back.
  await page.keyboard.press('Escape')
  await goWithin(page, 'trans-task')
  await page.getByText('Waiting for an answer').waitFor({ state: 'detached' })
  await publish({
    updates: [{ platform: 'windows', versionCode: 999_000, versionName: '9.9.0', isForceUpdate: true }],
  })
  await Promise.all([page.waitForResponse('**/checkUpdate'), goWithin(page, '')])
  // Reachable only while no update covers the call. The question that follows has to be confirmed
  // before the call is over and the update shows.
  await press(page, 'Cancel call')
  await dialog(page, 'End call').getByRole('button', { name: 'End', exact: true }).click()
  await dialog(page, 'Vavuze ZI v9.9.0 Update').waitFor()
}, 120_000)

it('shows the notices one by one, follows links only, and remembers what was dismissed', async () => {
  // Sorted by priority these would come as 4, 2, 3, 1 (10, 9, 5, 1). The first is for iOS and
  // doesn't show here, so the visitor meets 2, then 3, then 1.
  await publish({
    notices: [
      { id: 1, priority: 1, title: 'Still here', dismissible: true },
      { id: 2, priority: 9, content: '<img src=x>', actionUrl: 'javascript:alert(1)', displayOnce: true },
      {
        id: 3,
        priority: 5,
        title: 'Maintenance',
        actionUrl: 'https://status.example/',
        repeatIntervalHours: 24,
      },
      { id: 4, priority: 10, title: 'For phones', platforms: ['IOS'] },
    ],
  })
  const page = await arrive()
  // Set on the context, because the link opens in a new page that a route on this page wouldn't
  // cover.
  await page.context().route('https://status.example/', (route) => route.fulfill({ body: 'All is well' }))
  const banner = page.getByRole('region', { name: 'Notice' })
  await banner.getByText('<img src=x>').waitFor()
  // The one button is Close. An address that starts with javascript: gets no "View details", and
  // the content above shows as text, not as an image.
  expect(await banner.getByRole('button').count()).toBe(1)
  await banner.getByRole('button', { name: 'Close' }).click()

  await banner.getByText('Maintenance').waitFor()
  await expectAccessible(page, 'a notice')
  // The wait for the new page starts together with the click; started afterwards, it could miss
  // the page.
  const [status] = await Promise.all([page.context().waitForEvent('page'), press(page, 'View details')])
  await status.waitForURL('https://status.example/')
  // Without an opener the foreign page can't steer the tab that it came from.
  expect(await status.evaluate(() => window.opener)).toBeNull()
  await status.close()

  // Notice 2 was to be shown once and has been closed, so the client names it in its request.
  // Notice 3 has been followed and repeats after 24 hours, which leaves notice 1 to show.
  await Promise.all([page.waitForRequest(/notification\/active.*excludeIds=2/), page.reload()])
  await banner.getByText('Still here').waitFor()
})

it('lets the user postpone, decline and accept invitations, and work in the organisation', async () => {
  // Two invitations wait, Northlight Logistics before Harbour Clinic. The third, Lindgren Studio,
  // is published later in the test.
  await publish({ invitations: 2 })
  const page = await arrive()
  const invitation = dialog(page, 'Organization Invitation')
  await invitation.getByText('Northlight Logistics').waitFor()
  await expectAccessible(page, 'an invitation')
  await press(page, 'Decide later.')
  await invitation.waitFor({ state: 'detached' })

  // Later is the next start, not the next return to the home screen.
  await goWithin(page, 'trans-task')
  await startButton(page).waitFor({ state: 'detached' })
  // The answer is awaited so that the invitations have had their chance to reappear before the
  // test finds none.
  await Promise.all([page.waitForResponse('**/account_contexts*'), goWithin(page, '')])
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  expect(await invitation.count()).toBe(0)
  // One that arrives meanwhile waits for the end of the task, and comes without those that were put off.
  await publish({ invitations: 3 })
  await endTask(page)
  await invitation.getByText('Lindgren Studio').waitFor()
  await press(page, 'Decline')
  await invitation.waitFor({ state: 'detached' })

  // A full load counts as a new start, so the two that were put off come back, Northlight
  // Logistics first.
  await page.goto(stage.client.url)
  // The second click of a double click must not decline the invitation that moves up. Harbour
  // Clinic still being there shows that one was declined, not two.
  await invitation.getByRole('button', { name: 'Decline' }).dblclick()
  await invitation.getByText('Harbour Clinic').waitFor()

  // A refused join asks again; one that only the list of workspaces missed does not.
  await page.route('**/invitation/accept*', (route) => route.abort(), { times: 1 })
  // This request is aborted, and the route then wears out after its single use. The dialog stays,
  // so Join can be pressed again.
  await press(page, 'Join')
  await page.route('**/account_contexts*', (route) => route.abort(), { times: 1 })
  // Now the join itself succeeds and the next request for the workspaces fails. The success is
  // still reported, and the invitation goes.
  await press(page, 'Join')
  await dialog(page, 'Join successful').getByText('Harbour Clinic').waitFor()
  await invitation.waitFor({ state: 'detached' })
  await expectAccessible(page, 'the offer to switch')
  await press(page, 'Switch')

  await page.getByRole('button', { name: 'Harbour Clinic Member · Current' }).waitFor()
  // Three invitations in all: two declined, one accepted. So one membership remains, and nothing
  // is left to answer.
  expect(memberships()).toEqual(['Harbour Clinic'])
  expect(invitationsOf(stage.service.world, userId())).toEqual([])
  await page.getByRole('button', { name: 'Personal workspace' }).click()
  await page.getByRole('button', { name: 'Switch workspace Personal' }).waitFor()

  await press(page, 'Help & Academy')
  await page.getByRole('button', { name: /^Support/ }).click()
  await expectAccessible(page, 'the ways to get help')
  await page.getByRole('button', { name: 'Customer Service' }).click()
  await page.getByText('support@rovuze.example').waitFor()
})

it('creates an organisation only for whoever passes the challenge', async () => {
  await publish({ captcha: true })
  const page = await arrive()
  await press(page, 'Profile')
  await press(page, 'Create')
  await press(page, 'Create organization')
  const form = dialog(page, 'Create Organization')
  await form.getByRole('textbox', { name: 'Name' }).fill('Ravel')
  // Sends the form, then presses the given buttons of the challenge in turn, and returns when the
  // challenge has closed. The form itself stays open, so answer can be called again.
  async function answer(...choices: string[]): Promise<void> {
    await press(page, 'Confirm')
    for (const choice of choices) await press(page, choice)
    await dialog(page, 'Verification').waitFor({ state: 'detached' })
  }

  // A failed attempt leaves the challenge open, which is why a second choice can follow it.
  // Dismissing it creates nothing and brings the visitor back to the form.
  await answer('Fail', 'Dismiss')
  await answer('Fail', 'Break down')
  await page.getByText('Verification failed. Please try again.').waitFor()
  // Without a challenge the request goes out, and the service decides.
  await answer('Break down')
  await page.getByText('Please complete the verification first').waitFor()
  // After three rounds without a pass the service must hold no organisation, whatever the screen
  // has said.
  expect(memberships()).toEqual([])

  await answer('Fail', 'Pass')
  await form.waitFor({ state: 'detached' })
  expect(memberships()).toEqual(['Ravel'])
})

it('creates an organisation, runs a task in it, and tells of its pause on another page', async () => {
  // The user starts as a member of Northlight Logistics, which makes that name a duplicate further
  // down.
  await publish({ organisations: 1 })
  const page = await arrive()
  await press(page, 'Profile')
  await press(page, 'Create')
  await press(page, 'Create organization')
  const form = dialog(page, 'Create Organization')
  const name = form.getByRole('textbox', { name: 'Name' })
  // One character is below the minimum of two, so the form objects before anything is sent.
  await name.fill('R')
  await form.getByText('at least 2 characters').waitFor()
  await expectAccessible(page, 'the form')
  await name.fill('Northlight Logistics')
  await name.press('Enter')
  await page.getByText('Failed to create organization').waitFor()
  // A refused name stays in the field, so that it can be corrected instead of typed again.
  expect(await name.inputValue()).toBe('Northlight Logistics')
  // The outer spaces are trimmed, while the ampersand and the brackets survive: the service stores
  // "Ravel & Sons (East)".
  await name.fill('  Ravel & Sons (East) ')
  await press(page, 'Confirm')
  await page.waitForURL('**/organization*')
  await goWithin(page, '')
  await press(page, 'Profile')
  await page.getByRole('button', { name: 'Switch workspace Ravel & Sons (East)' }).waitFor()
  await form.waitFor({ state: 'detached' })
  await expectAccessible(page, 'the workspaces')
  expect(memberships()).toEqual(['Northlight Logistics', 'Ravel & Sons (East)'])

  await dialog(page, 'Settings').getByRole('button', { name: 'Close' }).click()
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  const [task] = stage.service.world.tasks.values()
  // The new organisation comes second, after the one that the user started with.
  const created = organisationsOf(stage.service.world, userId())[1]!
  // The task keeps its workspace as a string, so the numeric id is converted before they are
  // compared.
  expect(task!.owner.workspace).toBe(String(created.enterpriseAccountId))

  await press(page, 'Profile')
  await press(page, 'Create')
  // The running task belongs to the current workspace, and creating another is refused until it
  // ends. The form must not even open.
  await page.getByText('A task is still in progress.').waitFor()
  expect(await form.count()).toBe(0)

  await goWithin(page, 'trans-task')
  await page.getByRole('log').first().waitFor({ state: 'detached' })
  // The service reports the error while the home screen is gone, so the dialog has to come from a
  // part of the client that outlives a change of page.
  await cause(stage.service, { send: { action: 'error', msg: 'NoResponse' } })
  await dialog(page, 'Auto Pause').waitFor()
})

it('leads the keyboard from the end of a task on into its record, and back', async () => {
  const page = await arrive()
  await startButton(page).press('Enter')
  // Joining the locator with :focus makes the wait succeed only when the focus has moved there by
  // itself. The same pattern checks the later stops.
  await page.getByRole('button', { name: 'Pause Translation' }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Tab')
  await page.getByRole('button', { name: 'End Translation' }).press('Enter')
  const question = dialog(page, 'End Translation')
  await question.waitFor()
  await page.keyboard.press('Tab')
  await question.getByRole('button', { name: 'End', exact: true }).press('Enter')
  await page.getByRole('heading', { name: 'Meeting Records', level: 1 }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Tab')
  await page.getByRole('button', { name: 'Close', exact: true }).and(page.locator(':focus')).waitFor()
  await page.keyboard.press('Enter')
  await startButton(page).waitFor()
  // Asks for the heading to be attached, not visible, so a heading that is there just for screen
  // readers would do.
  await page.getByRole('heading', { level: 1 }).and(page.locator(':focus')).waitFor({ state: 'attached' })
})
