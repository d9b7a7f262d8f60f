/*
 * Checks in a browser that text which was typed but not yet saved survives a deletion, a closed
 * form, a change of page or a reload, and that it goes once the user discards it. Each test types
 * something, interrupts it, and reads the field's value back. The hooks open a new stage with its
 * own service before a test and close it afterwards, so a test has to sign in and seed what it
 * needs.
 */
import type { Locator, Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { seedRecords } from '../local/service/records/samples'
import { clientOf } from '../local/service/testing'
import { expectAccessible } from './support/accessibility'
import { openSettings, signInOnMainland } from './support/journey'
import { openOrganisationStage, type OrganisationStage } from './support/organisation'
import { button, dialog } from './support/presentation'

const ADA = 'ada@example.com'

let stage: OrganisationStage
beforeEach(async () => {
  stage = await openOrganisationStage()
})
afterEach(() => stage.close())

const press = (within: Page | Locator, name: string) => button(within, name).click()

// The two cases differ in how the page learns of the deletion. After a deletion in another window
// the message has to appear with no press here; after one on another device the page finds out
// when Confirm tries to save.
it.each(['in another window', 'on another device'])(
  'keeps what was corrected in a record that is deleted %s',
  { timeout: 120_000 },
  async (where) => {
    const page = await stage.arrive(ADA)
    const [recordId] = seedRecords(stage.service.world, { target: ADA, library: 'dozen' })
    const transcript = (window: Page) => window.getByRole('region', { name: 'Original', exact: true })
    // The wait for a first time mark is needed because goto can end before the transcript has been
    // fetched, and Edit or More would then act on a page that is still loading.
    async function open(window: Page): Promise<void> {
      await window.goto(`${stage.client.url}/global/trans-task?id=${recordId}`)
      await transcript(window).locator('time').first().waitFor()
    }
    await open(page)
    await press(transcript(page), 'Edit')
    await page.getByRole('textbox', { name: 'Original 00:00' }).fill('What I made of it')

    if (where === 'in another window') {
      // A page of the same context shares its cookies and storage, so this window is signed in
      // without another step.
      const other = await page.context().newPage()
      await open(other)
      await press(transcript(other), 'More')
      await other.getByRole('menuitem', { name: 'Delete' }).click()
      await press(dialog(other, 'Delete Record'), 'Delete')
    } else {
      // This client signs in by itself and calls the service directly, so no window of the browser
      // takes part in the deletion.
      const client = clientOf(stage.service)
      await client.call('DELETE', `/api/trans_task/${recordId}`, { token: await client.signIn(ADA) })
      await press(page, 'Confirm')
    }
    await page.getByText('This record was deleted.').waitFor()
    // A count doesn't wait, so it means something only after the message above has appeared.
    expect(await button(page, 'Confirm').count()).toBe(0)
    await expectAccessible(page, 'a deleted record that is being corrected')
    // Reading the clipboard needs the permission and also a focused document, and in the first
    // case the other window was opened last. Hence the page is brought to the front before
    // copying.
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
    await page.bringToFront()
    await press(page, 'Copy')
    expect(await page.evaluate(() => navigator.clipboard.readText())).toContain('What I made of it')
    // The first Cancel asks to leave the editing, the second declines to discard. The editor must
    // therefore stay open with its text.
    await press(transcript(page), 'Cancel')
    await press(dialog(page, 'Discard changes?'), 'Cancel')
    expect(await page.getByRole('textbox', { name: 'Original 00:00' }).inputValue()).toBe('What I made of it')

    await press(page, 'Safety briefing for visitors')
    await press(dialog(page, 'Discard changes?'), 'Discard')
    await page.getByRole('heading', { name: 'Safety briefing for visitors' }).waitFor()
    await page.getByText('This record was deleted').waitFor({ state: 'detached' })
  },
)

it('closes the invoice form with Escape, and gives back what was typed', async () => {
  const page = await stage.openWindow('/')
  await signInOnMainland(page, stage.client.url)
  await openSettings(page, 'Order History')
  await press(page, 'Get invoice')
  // Locators are looked up anew at each use, so this one finds the form again after it was closed
  // and reopened.
  const invoice = page.getByRole('dialog').last()
  const order = invoice.getByRole('checkbox', { name: '¥68' }).first()
  await order.check()
  await invoice.getByRole('button', { name: 'Apply Invoice' }).last().click()
  await invoice.getByRole('textbox', { name: 'Email' }).fill('finance@example.org')
  await invoice.getByRole('button', { name: '澜川港务' }).click()
  await press(invoice, '+ Add Invoice Recipient')
  await invoice.getByRole('textbox', { name: 'Invoice recipient' }).fill('远帆')
  // The form has to be gone before it is reopened, or the checks below could read the old fields
  // instead of a restored draft.
  await page.keyboard.press('Escape')
  await invoice.getByRole('textbox', { name: 'Invoice recipient' }).waitFor({ state: 'detached' })

  await press(page, 'Get invoice')
  await order.waitFor()
  // The ticked order isn't part of what is given back, unlike the email and the recipient, so it
  // has to be ticked again.
  expect(await order.isChecked()).toBe(false)
  await order.check()
  await invoice.getByRole('button', { name: 'Apply Invoice' }).last().click()
  expect(await invoice.getByRole('textbox', { name: 'Email' }).inputValue()).toBe('finance@example.org')
  await invoice.getByRole('button', { name: '澜川港务' }).click()
  await press(invoice, '+ Add Invoice Recipient')
  expect(await invoice.getByRole('textbox', { name: 'Invoice recipient' }).inputValue()).toBe('远帆')
  await expectAccessible(page, 'a recipient that was begun before')
})

it('gives back the half typed name of an organisation, and the list of people to invite', async () => {
  const page = await stage.arrive('maya@northlight.example')
  await stage.visit(page, 'settings')
  const name = page.getByRole('textbox', { name: 'Name' })
  await name.fill('North')
  await press(page, 'Dashboard')
  await press(page, 'Settings')
  expect(await name.inputValue()).toBe('North')
  await expectAccessible(page, 'the draft of a name')
  await press(page, 'Discard')
  expect(await name.inputValue()).toBe('Northlight Logistics')
  await page.reload()
  // The field can be empty until the name has loaded, hence the poll. A draft that outlived
  // Discard would show up here as North.
  await expect.poll(() => name.inputValue()).toBe('Northlight Logistics')

  await stage.visit(page, 'members')
  await press(page, 'Invite new member')
  const recipient = page.getByRole('textbox', { name: 'Email', exact: true })
  await recipient.pressSequentially('ann@example.com,bo@exa')
  await page.keyboard.press('Escape')
  await recipient.waitFor({ state: 'detached' })
  await page.reload()
  await press(page, 'Invite new member')
  await button(page, 'Delete ann@example.com').waitFor()
  expect(await recipient.inputValue()).toBe('bo@exa')
  await expectAccessible(page, 'an invitation that was begun before')
  // Cancel drops the draft, where Escape kept it. The reload makes sure that nothing stored brings
  // it back.
  await press(page, 'Cancel')
  await page.reload()
  await press(page, 'Invite new member')
  expect(await recipient.inputValue()).toBe('')
  expect(await button(page, 'Delete ann@example.com').count()).toBe(0)
})
