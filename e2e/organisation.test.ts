/*
 * Drives the organisation pages in real browser pages against a local service whose state,
 * stage.service.world, the tests can read and change directly. Each test gets its own stage, walks
 * through the screens, and then compares what is shown with what the service stored. The first two
 * tests create their organisation, while the later ones work with the Northlight organisation that
 * is there from the start. From interpretForNorthlight on, the subject is the text of a meeting
 * whose organisation its speaker can no longer reach: it has to stay on the screen until it is
 * closed or signed out.
 */
import type { Locator, Page, Route } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { LOCAL_SIGN_IN_CODE } from '../local/service/areas/signIn'
import { allOrganisations, removeMember } from '../local/service/organisation/model'
import { clientOf } from '../local/service/testing'
import { expectAccessible } from './support/accessibility'
import { askToJoin, hangUp, invite } from './support/call'
import {
  answerSignIn,
  endTask,
  endTaskAtRecord,
  openSettings,
  readUntil,
  startButton,
} from './support/journey'
import { openOrganisationStage, type OrganisationStage } from './support/organisation'
import { button, dialog } from './support/presentation'
import { cause } from './support/tasks'

/**
 * Replaced before each test, so tasks, members and settings changed in one world don't reach the
 * next test. The helpers below read it when they are called, which is why they work with whichever
 * stage is current.
 */
let stage: OrganisationStage
beforeEach(async () => {
  stage = await openOrganisationStage()
})
afterEach(() => stage.close())

const press = (page: Page | Locator, name: string) => button(page, name).click()
/**
 * The text is matched as a part of the row, so the beginning of an address such as 'amara@' is
 * enough.
 */
const row = (page: Page, address: string) => page.getByRole('row').filter({ hasText: address })
/**
 * Reads the list anew at each call, so an assertion sees the present state. It relies on the
 * organisation just created being the last one; the Northlight tests take index 0 instead.
 */
const organisation = () => allOrganisations(stage.service.world).at(-1)!
const file = (name: string, mimeType: string, content: string | Buffer) => ({
  name,
  mimeType,
  buffer: Buffer.from(content),
})

/**
 * Below 768 px the tabs are behind a button that has to be pressed first: at 390 px this takes the
 * extra step, at 900 px it doesn't. The heading alone isn't enough to go on, so the tab's content
 * is awaited as well.
 */
async function openTab(page: Page, name: string): Promise<void> {
  if (page.viewportSize()!.width < 768) await press(page, 'Settings navigation')
  await page
    .getByRole('navigation', { name: 'Settings navigation' })
    .getByRole('button', { name, exact: true })
    .click()
  await page.getByRole('heading', { name, level: 1 }).waitFor()
  await page.locator('main [data-org-enter]').first().waitFor()
}

/**
 * The wait for the file chooser has to begin before the press, or the event could pass unnoticed.
 */
async function choose(page: Page, opener: string, chosen: ReturnType<typeof file>): Promise<void> {
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), press(page, opener)])
  await chooser.setFiles(chosen)
}

/**
 * The button carries the address in its name, so it is unique in the table. The menu's entries are
 * looked up on the whole page, not within the row.
 */
async function act(page: Page, address: string, action: string): Promise<void> {
  await press(page, `Action · ${address}`)
  await page.getByRole('menuitem', { name: action }).click()
}

/**
 * Starts from the main screen and returns once the Dashboard is shown, so that openTab can follow
 * at once.
 */
async function createOrganisation(page: Page, name: string): Promise<void> {
  await press(page, 'Profile')
  await press(page, 'Create')
  await press(page, 'Create organization')
  await dialog(page, 'Create Organization').getByRole('textbox', { name: 'Name' }).fill(name)
  await press(page, 'Confirm')
  await page.getByRole('heading', { name: 'Dashboard', level: 1 }).waitFor()
}

// Ada's and Bo's pages stay open side by side: what one of them does must reach the other, and the
// steps build on each other from top to bottom.
it('takes a colleague from the invitation through a task to the removal', { timeout: 180_000 }, async () => {
  const BO = 'bo@example.com'
  const ada = await stage.arrive('ada@example.com')
  await createOrganisation(ada, 'Ravel & Sons')

  await press(ada, 'Set up the knowledge base')
  await press(ada, 'Open knowledge base')
  // Typed key by key, so the field meets each comma and the equals sign as a user would enter
  // them. Bo's task later carries 'Kestrel,handover = 移交', without the last comma.
  await ada.getByRole('textbox', { name: 'Keywords' }).pressSequentially('Kestrel,handover=移交,')
  await ada.getByRole('textbox', { name: 'Context' }).fill('We fit out warehouses.')
  await press(ada, 'Save')
  await ada.getByText('Saved successfully').waitFor()
  await ada.getByText('1/5 steps completed').waitFor()
  await expectAccessible(ada, 'the knowledge base')

  await openTab(ada, 'Members')
  await press(ada, 'Invite new member')
  // Seven bytes times 400,000 make 2,800,000 bytes, which is above 2 MB, although every line is a
  // valid address.
  await choose(ada, 'Import CSV', file('list.csv', 'text/csv', 'a@b.co\n'.repeat(400_000)))
  await ada.getByRole('alert').getByText('File size exceeds 2MB limit').waitFor()
  // Both are named and typed as CSV, so the content has to decide: raw bytes in one case, two
  // columns in the other.
  for (const unreadable of [Buffer.from([137, 80, 78, 71, 0, 0]), 'a@b.co,Ann']) {
    await choose(ada, 'Import CSV', file('list.csv', 'text/csv', unreadable))
    await ada.getByRole('alert').getByText('Use a one-column list').waitFor()
  }
  const list =
    'Name;Email\nBo;Bo@example.com\nAda;ada@example.com\nCy;cy@example.com\nBo;bo@example.com\nDi;di@example'
  await choose(ada, 'Import CSV', file('list.csv', 'text/csv', list))
  await ada.getByText('Ready 3 · Repeated 1 · Invalid 1').waitFor()
  await expectAccessible(ada, 'the review of a list')
  // A list is not lost to one wrong key.
  await ada.keyboard.press('Escape')
  await press(ada, 'Add accounts (3)')
  const email = ada.getByRole('textbox', { name: 'Email' })
  // The invalid address is put into the field to be corrected. Emptying it leaves the three ready
  // ones, which is the number on the next button.
  expect(await email.inputValue()).toBe('di@example')
  await email.fill('')
  await press(ada, 'Next (3)')
  await press(ada, 'Confirm Invitation')
  await ada.getByText('Already a member').waitFor()
  // Ada is a member already, and one such address holds back the whole batch: Bo and Cy must not
  // have been invited either. Once she is taken out, two remain.
  expect(organisation().invitations).toEqual([])
  await press(ada, 'Remove these')
  await press(ada, 'Next (2)')
  await press(ada, 'Confirm Invitation')
  await ada.getByRole('textbox', { name: 'Search account or display name' }).fill('example')
  // The promise's callback runs at once, so saveName is set before anything uses it. Until it is
  // called, the request that saves the name is held back, which leaves time to open the dialog
  // about Cy.
  let saveName!: () => void
  const isDue = new Promise<void>((resolve) => (saveName = resolve))
  await ada.route('**/member/display_name', (route) => isDue.then(() => route.continue()))
  await row(ada, 'ada@example.com').getByRole('button', { name: 'Set display name' }).click()
  await ada.keyboard.type('Example')
  await ada.keyboard.press('Enter')
  await act(ada, 'cy@example.com', 'Cancel Invitation')
  // A name that is saved late reads the rows anew, and leaves the dialog about somebody else alone.
  await Promise.all([ada.waitForResponse('**/member/page*'), saveName()])
  await press(dialog(ada, 'Cancel Invitation'), 'Cancel Invitation')
  await ada.getByText('Invitation cancelled').waitFor()

  const bo = await stage.arrive(BO)
  await press(bo, 'Join')
  await press(bo, 'Switch')
  await bo.getByRole('button', { name: 'Ravel & Sons Member · Current' }).waitFor()
  // Joining made Bo a plain member, who is refused the administration but can still start a task
  // in the organisation's workspace.
  await stage.visit(bo, 'members')
  await bo.getByText("You don't have admin permission").waitFor()
  await startButton(bo).waitFor()
  await expectAccessible(bo, 'a member who was turned away')
  await bo.locator('.assistant-button').click()
  const assistant = dialog(bo, 'AI Assistant')
  // A member without administration rights still sees the keywords that Ada saved.
  await assistant.getByText('Organization', { exact: true }).click()
  await assistant.getByText('Kestrel').waitFor()
  await assistant.getByRole('group', { name: 'AI Assistant' }).getByRole('button').click()
  await assistant.getByRole('button', { name: 'Close' }).click()
  await startButton(bo).click()
  await readUntil(bo, 0, 'Good morning')
  // Bo's task is the first in this world. What it was started with shows that the knowledge base
  // reaches the interpretation itself and not just the settings page.
  const [task] = stage.service.world.tasks.values()
  expect(task!.start).toMatchObject({
    aiContextData: { keywords: 'Kestrel,handover = 移交', context: 'We fit out warehouses.' },
  })
  await endTask(bo)

  await ada.reload()
  await ada.getByText('2/5 steps completed').waitFor()
  await row(ada, BO).getByRole('button', { name: 'Set display name' }).click()
  await ada.getByRole('textbox', { name: 'Display name', exact: true }).fill('Bo Lindgren')
  // Whoever comes back to the page sees who has changed since, and types on.
  organisation().members[0]!.displayName = 'Ada Ravel'
  // The name was changed in the service's world, so the page can learn of it only by reading the
  // rows again. Bo's field is still open with an unsaved name during this, and the Enter that
  // follows has to save that name.
  await ada.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await row(ada, 'ada@example.com').getByText('Ada Ravel').waitFor()
  await ada.keyboard.press('Enter')
  await row(ada, BO).getByText('Bo Lindgren').waitFor()
  await row(ada, BO).getByRole('button', { name: 'Member', exact: true }).click()
  await ada.getByRole('menuitemradio', { name: 'Admin' }).click()
  await press(ada, 'Confirm')
  await row(ada, BO).getByRole('button', { name: 'Admin' }).waitFor()
  // The rows are read anew, and whoever uses the keyboard goes on at the same one.
  await button(ada, `Action · ${BO}`).and(ada.locator(':focus')).waitFor()
  await act(ada, BO, 'Member limit')
  await ada.getByRole('radio', { name: 'Custom limit' }).check()
  const hours = ada.getByRole('textbox', { name: 'Custom period limit' })
  // Whoever chooses it types at once.
  await hours.and(ada.locator(':focus')).waitFor()
  // Both 70 and 705 would lie within 40 to 2000, so a field that cut the number or dropped the
  // comma would let this pass. It has to refuse the entry as not whole; 120 is then accepted.
  await ada.keyboard.type('70,5')
  await ada.keyboard.press('Enter')
  await ada.getByText('Enter a whole number of hours from 40 to 2000.').waitFor()
  await expectAccessible(ada, "a member's limit")
  await hours.fill('120')
  await hours.press('Enter')
  await row(ada, BO).getByText('120h').waitFor()
  // Ada, who created the organisation, is at index 0 and Bo, who joined, at index 1. All three
  // changes made through the table must have arrived at the same member.
  expect(organisation().members[1]).toMatchObject({
    target: BO,
    displayName: 'Bo Lindgren',
    role: 3,
    usageLimit: 120,
  })
  await expectAccessible(ada, "the owner's members")

  await stage.visit(ada, 'costTable')
  await press(ada, `View usage details · ${BO}`)
  // The id ties the record in the costs to the very task that Bo ran above.
  await button(ada, `Usage record details · ${BO} · #${task!.id}`).waitFor()
  // The pressed button went with its table.
  await button(ada, 'Usage records').and(ada.locator(':focus')).waitFor()
  await openTab(ada, 'Members')

  // The new role shows without a reload.
  await press(bo, 'Profile')
  await dialog(bo, 'Settings').getByRole('button', { name: 'Settings', exact: true }).click()
  await bo.getByRole('heading', { name: 'Dashboard', level: 1 }).waitFor()
  await openTab(bo, 'Settings')
  // An administrator can leave the organisation here; the owner's same tab offers to delete it, as
  // the next test shows.
  await button(bo, 'Exit Organization').waitFor()
  await expectAccessible(bo, "an administrator's settings")

  await act(ada, BO, 'Remove member')
  await press(ada, 'Send')
  const code = ada.getByRole('textbox', { name: 'Verification code' })
  await code.fill('123456')
  // A wrong code must remove nobody. The answer is awaited before the members are counted, as two
  // members would otherwise prove nothing: the request might still be under way.
  await Promise.all([ada.waitForResponse('**/member/remove'), press(ada, 'Delete')])
  expect(organisation().members).toHaveLength(2)
  await expectAccessible(ada, 'the removal')
  await code.fill(LOCAL_SIGN_IN_CODE)
  await press(ada, 'Delete')
  await ada.getByText('The member has been removed').waitFor()
  // The header and Ada's own row are left. The count is polled because the table is read again
  // after the removal.
  await expect.poll(() => ada.getByRole('row').count()).toBe(2)
  // The button that had the focus went with Bo's row, so the focus has to move to a row that still
  // exists.
  await button(ada, 'Action · ada@example.com').and(ada.locator(':focus')).waitFor()

  // Bo's page still shows the administration when he is removed. His next step there has to tell
  // him that he is out, and not that he merely lacks a permission.
  await bo.locator('[data-org-tab=members]').click()
  await bo.getByText('You no longer belong to this organization').waitFor()
  expect(await bo.getByText("You don't have admin permission").count()).toBe(0)
  await startButton(bo).click()
  // The first task belongs to Bo's account in the organisation, whose id is now found among the
  // former members. The second has no workspace, so it no longer runs for the organisation.
  await expect
    .poll(() => [...stage.service.world.tasks.values()].map(({ owner }) => owner.workspace))
    .toEqual([String(organisation().formerMembers[0]!.accountId), null])
  await readUntil(bo, 0, 'Good morning')
})

it('lets the owner change the name and the logo, and delete the organisation', async () => {
  const page = await stage.arrive('ada@example.com')
  // Collected from the start, with the address each message came from, so that the upload's
  // credentials can be searched for further down.
  const logged: string[] = []
  page.on('console', (message) => logged.push(`${message.text()} ${message.location().url}`))
  await createOrganisation(page, 'Ravel')
  await openTab(page, 'Settings')

  // With the captcha on, Save first brings up a challenge. Dismissing it must save nothing and a
  // second Save must ask again, so the old name stands until Pass.
  stage.service.world.settings.captcha = true
  await page.getByRole('textbox', { name: 'Name' }).fill(' Ravel & Daughters ')
  await press(page, 'Save')
  await press(page, 'Dismiss')
  await press(page, 'Save')
  expect(organisation().name).toBe('Ravel')
  await press(page, 'Pass')
  await page.getByRole('complementary').getByText('Ravel & Daughters').waitFor()

  // A real picture of known width, which is recognised at the end by its 64 pixels. Buffer.concat
  // fills up to the given size with zeros, so the same picture can be made to hit the limit
  // exactly: 2,097,153 bytes are refused and 2,097,152 accepted.
  const picture = await page.screenshot({ clip: { x: 0, y: 0, width: 64, height: 64 } })
  const padded = (size: number) => file('logo.png', 'image/png', Buffer.concat([picture], size))
  // The last case has the right name and type but no picture inside, so checking the extension
  // alone wouldn't be enough.
  for (const [refused, message] of [
    [file('logo.svg', 'image/svg+xml', '<svg/>'), 'Invalid file format'],
    [padded(2 ** 21 + 1), 'File size exceeds'],
    [file('logo.png', 'image/png', 'no picture'), 'Invalid file format'],
  ] as const) {
    await choose(page, 'Edit Logo', refused)
    await page.getByRole('alert').getByText(message).waitFor()
  }
  // Fails the first storage request alone; the second upload below goes through.
  await page.route('**/_storage/**', (route) => route.abort(), { times: 1 })
  const granted = page.waitForResponse('**/sts_token')
  await choose(page, 'Edit Logo', padded(2 ** 21))
  await page.getByText('Failed to upload logo.').waitFor()
  // The three values are taken from the page's own response and joined into one pattern, so a
  // single one of them in a logged text or address fails the test. A failed upload must also leave
  // no logo behind.
  const { securityToken, accessKeyId, accessKeySecret } = (await (await granted).json()).data
  expect(logged.join()).not.toMatch(new RegExp([securityToken, accessKeyId, accessKeySecret].join('|')))
  expect(organisation().logo).toBeNull()

  const shownLogo = page.getByRole('complementary').locator('img')
  // The upload ends when its tab has long been left.
  const held = new Promise<Route>((resolve) => void page.route('**/_storage/**', resolve, { times: 1 }))
  await choose(page, 'Edit Logo', padded(2 ** 21))
  await openTab(page, 'Security & Compliance')
  await (await held).continue()
  // The width is 0 until the image has loaded, so 64 shows that the picture arrived although
  // another tab was open.
  await expect.poll(() => shownLogo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(64)
  await openTab(page, 'Settings')
  await press(page, 'Delete Logo')
  await press(page, 'Confirm')
  await shownLogo.waitFor({ state: 'detached' })
  // The deletion below presses a button called Confirm as well, so the logo's dialog has to be
  // gone first.
  await dialog(page, 'Confirm').waitFor({ state: 'detached' })

  await press(page, 'Delete Organization')
  await press(page, 'Confirm')
  await startButton(page).waitFor()
  // A deleted organisation stays in the list and is marked, which is why it can still be read
  // here.
  expect(organisation().isDeleted).toBe(true)
  expect(await page.getByText("You don't have admin permission").count()).toBe(0)
})

it(
  'serves an administrator in windows of all widths, from the settings and back',
  { timeout: 180_000 },
  async () => {
    const page = await stage.arrive('tomas@northlight.example', { colorScheme: 'dark' })
    // Set before the visit, so that the first reading of the members fails and Retry is offered.
    // The retry then has to bring the list.
    await cause(stage.service, { http: { path: '/enterprise/member/page', status: 500 } })
    await stage.visit(page, 'members')
    await press(page, 'Retry')
    await page.getByText('1–10 of 19').waitFor()
    await page.getByRole('textbox', { name: 'Search account' }).fill('okafor')
    await row(page, 'amara@').waitFor()
    await expect.poll(() => page.getByRole('row').count()).toBe(2)

    // The last width and the last tab matter: the keyboard steps after the loop need the narrow
    // window, where the navigation is a drawer, with Members open.
    for (const width of [1200, 900, 390]) {
      await page.setViewportSize({ width, height: 800 })
      for (const tab of [
        'Knowledge base',
        'Security & Compliance',
        'Help & support',
        'Settings',
        'Members',
      ]) {
        await openTab(page, tab)
        await expectAccessible(page, `${tab} at ${width} px`)
        // The width by which the content could be scrolled sideways: 410 px of content in a 390 px
        // box would give 20.
        const overflow = await page
          .locator('.content-scroll')
          .evaluate((one) => one.scrollWidth - one.clientWidth)
        expect(overflow, `${tab} at ${width} px`).toBe(0)
      }
    }

    // Opening the drawer by keyboard puts the focus on the current tab, and Escape gives it back
    // to the button that opened it.
    await button(page, 'Settings navigation').press('Enter')
    await page.locator('[data-org-tab=members]:focus').waitFor()
    await page.keyboard.press('Escape')
    await page.locator('.org-drawer-trigger:focus').waitFor()

    await page.setViewportSize({ width: 1200, height: 800 })
    await press(page, 'Close')
    // Closing leads to the app's own Settings dialog, and going in again starts at the Dashboard,
    // not at the tab last used.
    await dialog(page, 'Settings').getByRole('button', { name: 'Settings', exact: true }).click()
    await page.getByRole('heading', { name: 'Dashboard', level: 1 }).waitFor()
  },
)

const NOAH = 'noah@northlight.example'

/**
 * The name is a pattern for the beginning, since a workspace's button also carries the role and
 * whether it is current. The dialog is closed at the end because callers go on with the page
 * behind it.
 */
async function enterWorkspace(page: Page, name: RegExp): Promise<void> {
  const settings = await openSettings(page)
  await settings.getByRole('button', { name: /^Switch workspace/ }).click()
  await page.getByRole('button', { name }).click()
  await settings.getByRole('button', { name: 'Close' }).click()
}

/** A member's task runs in their organisation. */
async function interpretForNorthlight() {
  // Returns after the first words have been shown, so there is text to keep. The organisation and
  // the member are the service's own objects, and removing the member afterwards acts on the
  // running world.
  const page = await stage.arrive(NOAH)
  await enterWorkspace(page, /^Northlight Logistics/)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  const sample = allOrganisations(stage.service.world)[0]!
  return { page, sample, noah: sample.members.find(({ target }) => target === NOAH)! }
}

/** The service ends the task of a member whom the owner removes. */
async function removeByOwner({ sample, noah }: Awaited<ReturnType<typeof interpretForNorthlight>>) {
  // Goes through the API as the owner, with her account in the organisation as the context. That
  // is what ends the running task; endAsRemovedMember calls removeMember directly, and the task
  // goes on until the member ends it.
  const client = clientOf(stage.service)
  const token = await client.signIn('maya@northlight.example')
  const headers = { 'x-account-context': String(sample.members[0]!.accountId) }
  const body = { targetEnterpriseAccountId: noah.accountId, verifyCode: LOCAL_SIGN_IN_CODE }
  await client.call('POST', '/api/enterprise/member/remove', { token, headers, body })
}

const OUT_OF_REACH = 'an organization that you no longer belong to'

async function copyKeptText(page: Page): Promise<void> {
  // Reading the clipboard back needs the permission, so it is granted before the press.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await press(page, 'Copy')
  expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('Good morning')
}

async function endAsRemovedMember({
  page,
  sample,
  noah,
}: Awaited<ReturnType<typeof interpretForNorthlight>>) {
  removeMember(sample, noah)
  await press(page, 'End Translation')
  await press(dialog(page, 'End Translation'), 'End')
}

async function endPausedTask(task: Awaited<ReturnType<typeof interpretForNorthlight>>) {
  // Waits until the pause has taken effect before the owner removes him. The page still offers End
  // Translation afterwards, so the member ends the task himself.
  await press(task.page, 'Pause Translation')
  await button(task.page, 'Resume Translation').waitFor()
  await removeByOwner(task)
  await endAsRemovedMember(task)
}

// Three ways to lose the organisation, one expected result: every step after end is the same for
// all of them.
it.each([
  ['a removed member’s task ends', removeByOwner],
  ['a removed member ends their task', endAsRemovedMember],
  ['a removed member ends a task that was paused', endPausedTask],
])('keeps the text on the screen when %s', { timeout: 120_000 }, async (_how, end) => {
  const task = await interpretForNorthlight()
  const { page } = task
  await end(task)

  const notice = page.getByText(OUT_OF_REACH)
  await notice.waitFor()
  await startButton(page).waitFor()
  const text = page.getByText('Good morning').first()
  await text.waitFor()
  await expectAccessible(page, 'the kept text')
  await copyKeptText(page)
  // A page with kept text asks before it is left. The reload is put off with setTimeout so that
  // evaluate returns before the question blocks the page; dismissing it means staying.
  const question = page.waitForEvent('dialog')
  await page.evaluate(() => void setTimeout(() => location.reload()))
  await (await question).dismiss()
  // A sign-out doesn't take it unasked, and the next task not at all.
  await openSettings(page)
  await press(page, 'Log out')
  const logout = dialog(page, 'Logout')
  await logout.getByText('The text of your last meeting is only on the screen').waitFor()
  await expectAccessible(page, 'a sign-out that loses the text')
  await press(logout, 'Cancel')
  await press(dialog(page, 'Settings'), 'Close')
  await text.waitFor()
  // The kept text has to outlast a whole further task, from its start to its end. Closing it is
  // what finally takes it away.
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await copyKeptText(page)
  await endTask(page)
  await text.waitFor()
  await press(page, 'Close')
  await notice.waitFor({ state: 'detached' })
})

it(
  'keeps that text for its own account when the session expires, until they sign out in any window',
  { timeout: 120_000 },
  async () => {
    const task = await interpretForNorthlight()
    const { page } = task
    await endAsRemovedMember(task)
    const notice = page.getByText(OUT_OF_REACH)
    await notice.waitFor()
    const text = page.getByText('Good morning').first()

    // Shares its sign-in with the first page. It is the one that loads after the sessions are
    // revoked, yet the first page has to show the sign-in button too.
    const other = await page.context().newPage()
    await cause(stage.service, { revokeSessions: true })
    await other.goto(stage.client.url)
    await button(page, 'Sign Up/In').waitFor()
    await expectAccessible(page, 'the kept text of an expired session')
    await copyKeptText(page)
    await startButton(page).click()
    // The same account signs in again, so its text may still be shown.
    await answerSignIn(page, { address: NOAH, again: true })
    await notice.waitFor()
    await text.waitFor()

    // The text is on the first page, but this window has to warn of its loss as well. Leaving here
    // clears it there.
    await openSettings(other)
    await press(other, 'Log out')
    const logout = dialog(other, 'Logout')
    await logout.getByText('The text of your last meeting is only on the screen').waitFor()
    await press(logout, 'Exit')
    await notice.waitFor({ state: 'detached' })
    // count doesn't wait, so the notice has to be gone before this is asked.
    expect(await text.count()).toBe(0)
  },
)

it('keeps the text of a removed member’s call until they close it', { timeout: 120_000 }, async () => {
  const page = await stage.arrive(NOAH)
  await enterWorkspace(page, /^Northlight Logistics/)
  const link = await invite(page)
  const guest = await stage.openWindow(new URL(link).pathname)
  await askToJoin(guest, 'Li')
  await button(page, 'Slide to answer').press('Enter')
  await readUntil(page, 0, 'Good morning')
  const sample = allOrganisations(stage.service.world)[0]!
  // Removed in the service's world while the call is running, so that hanging up is what ends it.
  removeMember(
    sample,
    sample.members.find(({ target }) => target === NOAH)!,
  )
  await hangUp(page)
  const notice = page.getByText(OUT_OF_REACH)
  await notice.waitFor()
  await page.getByText('Good morning').waitFor()
  await expectAccessible(page, 'the kept text of a call')

  // The text isn't bound to the mode it came from: it can be copied in the other one, too.
  await press(page, 'Translation mode')
  await copyKeptText(page)
  await press(page, 'Call mode')
  // As somebody else's guest, too, a reload would take it.
  await press(page, 'Join a call')
  // The link is that of the call just ended, which leads to a page without the text. The text is
  // still held behind it, so the reload has to ask there as well, and going back shows it again.
  await dialog(page, 'Join a call').getByRole('textbox').fill(link)
  await press(dialog(page, 'Join a call'), 'Join')
  await page.getByRole('heading', { name: 'This call has ended' }).waitFor()
  const question = page.waitForEvent('dialog')
  await page.evaluate(() => void setTimeout(() => location.reload()))
  await (await question).dismiss()
  await page.goBack()
  await page.getByText('Good morning').waitFor()
  await press(page, 'Close')
  await notice.waitFor({ state: 'detached' })
})

it(
  'leads to a meeting’s record, or keeps its text, after another window has changed the workspace',
  { timeout: 180_000 },
  async () => {
    const task = await interpretForNorthlight()
    const { page } = task
    const other = await page.context().newPage()
    await other.goto(stage.client.url)
    // Both windows share the account, and its workspace changes while the first one's task is
    // running. The record belongs to the organisation and has to open all the same.
    await enterWorkspace(other, /^Personal workspace/)
    await endTaskAtRecord(page)
    await page
      .getByRole('region', { name: 'Original', exact: true })
      .getByText('Good morning')
      .first()
      .waitFor()

    await page.goto(stage.client.url)
    await enterWorkspace(page, /^Northlight Logistics/)
    await startButton(page).click()
    await readUntil(page, 0, 'Good morning')
    await enterWorkspace(other, /^Personal workspace/)
    // The same change, but now the member is removed too. There is no record he could be led to,
    // so the text has to stay on the screen.
    await removeByOwner(task)
    await page.getByText(OUT_OF_REACH).waitFor()
    await copyKeptText(page)
  },
)
