/*
 * Checks the organisation's cost screens by comparing three sources: the table on the page, the
 * Excel file exported from it, and the ledger of the local service. readTable and exportFrom bring
 * both sides into plain rows, and the small formatters turn a raw value of the file into the text
 * that the screen shows. The other tests cover a failed request, a phone's width, the invoice's
 * PDF, and applying for an invoice on the mainland. Each test opens its own stage, so the usage
 * made in one doesn't count in another.
 */
import ExcelJS from 'exceljs'
import type { Locator, Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { selectUsage, totalSeconds } from '../local/service/usage/ledger'
import { expectAccessible } from './support/accessibility'
import { endTask, readUntil, signInOnMainland, startButton } from './support/journey'
import { openOrganisationStage, type OrganisationStage } from './support/organisation'
import { button } from './support/presentation'
import { cause } from './support/tasks'

const OWNER = 'maya@northlight.example'

let stage: OrganisationStage
beforeEach(async () => {
  stage = await openOrganisationStage()
})
afterEach(() => stage.close())

/**
 * Takes the first match, as several buttons on a screen can share a name or fit a pattern. Where
 * another one is meant, the search is narrowed to a dialog.
 */
const press = (within: Page | Locator, name: string | RegExp) => button(within, name).first().click()

/** The first line of every cell, row by row. */
async function readTable(page: Page, name: string): Promise<string[][]> {
  const table = page.getByRole('table', { name, exact: true })
  // evaluateAll doesn't wait for anything, so without this an absent table would be read as one
  // without rows. All cells are then read in one go.
  await table.waitFor()
  return table
    .locator('tbody tr')
    .evaluateAll((rows) =>
      rows.map((row) =>
        [...row.children].map((cell) => (cell as HTMLElement).innerText.trim().split('\n')[0]!),
      ),
    )
}

type Row = Record<string, string | number>

/** Presses an export's button, and reads the file with a reader that isn't ours. */
async function exportFrom(page: Page, within: Page | Locator = page): Promise<{ name: string; rows: Row[] }> {
  const [download] = await Promise.all([page.waitForEvent('download'), press(within, /^Export/)])
  const sheet = (await new ExcelJS.Workbook().xlsx.readFile(await download.path())).worksheets[0]!
  // ExcelJS counts rows and cells from 1 and leaves index 0 of values empty, hence the slice. The
  // first row gives the keys: the columns account and cost with the line 'a', 5 become { account:
  // 'a', cost: 5 }.
  const [columns, ...lines] = sheet
    .getRows(1, sheet.rowCount)!
    .map(({ values }) => (values as Row[string][]).slice(1))
  const rows = lines.map((line) => Object.fromEntries(columns!.map((column, at) => [column, line[at]!])))
  return { name: download.suggestedFilename(), rows }
}

/**
 * 1.5 becomes '1.50 hours'. Anything that isn't a number is passed on as it is, so a text in the
 * file has to equal the one on the screen.
 */
const hours = (value: unknown): unknown => (typeof value === 'number' ? `${value.toFixed(2)} hours` : value)
/**
 * 1234.5 becomes '$1,234.50'. With exceptZero a gain of 12 reads '+$12.00', while 0 stays without
 * a sign.
 */
const dollars = (value: unknown, signDisplay?: 'exceptZero'): string =>
  (value as number).toLocaleString('en-US', { style: 'currency', currency: 'USD', signDisplay })
const dates = (period: unknown): string => String(period).replace('~', ' – ')
/**
 * 3725 seconds become '01:02:05'. It holds for less than 24 hours, since the time of day starts
 * again at zero after that.
 */
const clock = (seconds: unknown): string => new Date((seconds as number) * 1000).toISOString().slice(11, 19)
const sum = (rows: Row[], column: string): number =>
  rows.reduce((all, row) => all + (row[column] as number), 0)

it("finds a member's task in the reports and in an export", { timeout: 120_000 }, async () => {
  const MEMBER = 'priya@northlight.example'
  const priya = await stage.arrive(MEMBER)
  // Being turned away from the administration leaves her in the organisation's workspace.
  await stage.visit(priya, 'costTable')
  await priya.getByText("You don't have admin permission").waitFor()
  await startButton(priya).click()
  await readUntil(priya, 0, 'Good morning')
  await endTask(priya)
  const { id, owner } = [...stage.service.world.tasks.values()][0]!
  // The expected time comes from the service's ledger and not from a screen. It must be above
  // zero, or the comparisons below would also hold for a task that was never billed.
  const seconds = totalSeconds(selectUsage(stage.service.world, owner).filter(({ taskId }) => taskId === id))
  expect(seconds).toBeGreaterThan(0)

  const maya = await stage.arrive(OWNER)
  await stage.visit(maya, 'costTable')
  await press(maya, 'Members & seats')
  await maya.getByRole('textbox', { name: 'Search email or phone' }).fill('priya')
  // Polled until the search has narrowed the table to this one member.
  await expect
    .poll(() => readTable(maya, 'Member activity'))
    .toEqual([[MEMBER, expect.any(String), expect.any(String), 'Today']])
  const [[, billed]] = (await readTable(maya, 'Member activity')) as [string[]]
  await press(maya, `View usage details · ${MEMBER}`)
  await press(maya, `Usage record details · ${MEMBER} · #${id}`)
  await maya.getByRole('dialog').getByText(clock(seconds)).first().waitFor()
  await maya.keyboard.press('Escape')

  // The file follows the member chosen on the screen, so its seconds add up to her total: 5400 of
  // them would have to appear as '1.50 hours' in the activity table read before.
  const { rows } = await exportFrom(maya)
  expect(rows[0]).toMatchObject({
    record_id: id,
    account: MEMBER,
    billed_duration_seconds: seconds,
    deduction_account: 'Organization',
  })
  expect(hours(sum(rows, 'billed_duration_seconds') / 3600)).toBe(billed)
})

it('exports what each of the seven screens shows', { timeout: 120_000 }, async () => {
  const page = await stage.arrive(OWNER, { width: 1440, height: 900 })

  /** A table shows its first page; the file holds all of it. */
  async function expectSame(table: string, file: RegExp, cellsOf: (row: Row) => unknown[], within?: Locator) {
    const shown = await readTable(page, table)
    const { name, rows } = await exportFrom(page, within)
    expect(name).toMatch(file)
    // Compares as many leading columns as cellsOf returns, so the remaining ones, such as those
    // with buttons, may differ. At least one exported row is needed, as the first one gives that
    // number.
    expect(rows.slice(0, shown.length).map(cellsOf)).toEqual(
      shown.map((cells) => cells.slice(0, cellsOf(rows[0]!).length)),
    )
    await expectAccessible(page, table)
    return rows
  }

  await stage.visit(page, 'dashboard')
  // The file gives the time in UTC and the screen in local time, so the hour and minute are worked
  // out in the time zone of the test's process. The page has to run in the same one.
  const ledger = await expectSame(
    'Transaction',
    /^enterprise-71-transactions-all-all-dates\.xlsx$/,
    (row) => [
      row.Description,
      row.Operator,
      row.Target,
      expect.stringContaining(new Date(row['Created (UTC)']!).toTimeString().slice(0, 5)),
      dollars(row['Amount (USD)'], 'exceptZero'),
      dollars(row['Balance After (USD)']),
    ],
  )
  // The balance is the sum of all transactions in the file, including those beyond the table's
  // first page.
  await page
    .getByRole('region', { name: 'Account Balance' })
    .getByText(dollars(sum(ledger, 'Amount (USD)')))
    .waitFor()

  await press(page, 'Usage & costs')
  await press(page, /^\d{4}\.\d\d\.\d\d – /)
  await press(page, 'Last month')
  // Day 0 of this month is the last day of the one before: on any day in May it gives 30. The
  // slider having that many days shows that the new period has loaded, so the export can follow.
  await expect
    .poll(() => page.getByRole('slider').getAttribute('aria-valuemax'))
    .toBe(String(new Date(new Date().setDate(0)).getDate()))
  const days = await exportFrom(page)
  expect(days.name).toMatch(/^enterprise-overview-day-\d{6}01-\d{8}\.xlsx$/)
  const totals = await page.getByRole('group', { name: 'Cost and usage trends' }).last().innerText()
  expect(totals).toContain(hours(sum(days.rows, 'billed_usage_hours')))
  expect(totals).toContain(dollars(sum(days.rows, 'amount')))
  await press(page, 'Total cost')
  // Starts at the first day and moves one day for each row, so the file has to hold the days in
  // order and without gaps.
  await page.getByRole('slider').press('Home')
  for (const { amount } of days.rows) {
    expect(await page.getByRole('slider').getAttribute('aria-valuetext')).toContain(
      `Cost · ${dollars(amount)}`,
    )
    await page.keyboard.press('ArrowRight')
  }
  await expectAccessible(page, 'the overview')

  await press(page, 'Members & seats')
  await expectSame('Member activity', /^enterprise-members-/, (row) => [
    row.account,
    hours(row.billed_usage_hours),
    dollars(row.cost),
  ])

  await press(page, 'Current period')
  await expectSame('Current period', /^enterprise-current-member-periods-full-period-\d{8}/, (row) => [
    row.account,
    dates(row.current_period),
    hours(row.current_period_billed_usage_hours),
    hours(row.previous_period_billed_usage_hours),
    hours(row.two_periods_ago_billed_usage_hours),
    dollars(row.full_period_cost),
  ])

  // The details open in a dialog with an export of its own. The dialog is passed along because the
  // page behind has an export button too, and the first match would be taken.
  await press(page, 'View · wei@northlight.example')
  await expectSame(
    'Member period details',
    /^enterprise-member-period-detail-710003\./,
    (row) => [
      dates(row.subscription_period),
      hours(row.total_billed_usage_hours),
      hours(row.membership_billed_usage_hours),
      hours(row.payg_billed_usage_hours),
      dollars(row.total_cost),
      dollars(row.payg_cost),
    ],
    page.getByRole('dialog'),
  )
  await page.keyboard.press('Escape')

  await press(page, 'Period details')
  const periods = await expectSame('Period details', /^enterprise-period-records-/, (row) => [
    row.account,
    row.period_start,
    row.period_end,
    hours(row.plan_hours),
    hours(row.billed_usage_hours),
    dollars(row.cost),
  ])
  // The table shows a page of the periods, but the number beside it has to be that of the whole
  // file.
  await page.getByText(`${periods.length} periods`).waitFor()

  await press(page, 'Usage records')
  const tasks = await expectSame('Usage records', /^enterprise-usage-/, (row) => [
    row.account,
    row.created,
    row.deduction_account,
    clock(row.billed_duration_seconds),
    row.cost,
  ])
  // The count and the charged amount are again checked against every exported record, not just the
  // visible ones.
  await press(page, 'Matching usage totals')
  await page.getByRole('dialog').getByText(`Records: ${tasks.length}`).waitFor()
  await page
    .getByRole('dialog')
    .getByText(dollars(sum(tasks, 'balance_charge_amount')))
    .waitFor()
})

it('recovers from a failure, and fits a phone in the dark', async () => {
  const page = await stage.arrive(OWNER, { width: 390, colorScheme: 'dark' })
  await cause(stage.service, { http: { path: '/enterprise/prepaid/transactions', status: 500 } })
  await stage.visit(page, 'dashboard')
  await press(page, 'Retry')
  // The dashboard is already open and has just recovered through Retry; visiting it again would
  // hide whether that worked.
  for (const tab of ['dashboard', 'costTable', 'invoice']) {
    if (tab !== 'dashboard') await stage.visit(page, tab)
    await page.getByRole('table').waitFor()
    await expectAccessible(page, tab)
    expect(await page.locator('.content-scroll').evaluate((one) => one.scrollWidth - one.clientWidth)).toBe(0)
  }

  const [, amount] = (await readTable(page, 'Invoice'))[0]!
  // The wait is on the context, because the PDF may be opened in a page other than this one.
  const opened = page.context().waitForEvent('request', (asked) => asked.url().endsWith('.pdf'))
  await press(page, 'View')
  const file = await (await fetch((await opened).url())).text()
  // The PDF holds its text as hexadecimal digits, with USD in place of the sign: '$5.00' would be
  // looked for as '555344352e3030'.
  expect(file).toContain(Buffer.from(amount!.replace('$', 'USD')).toString('hex'))
})

it('applies for the invoice of a top-up on the mainland, and keeps a balance alert', async () => {
  stage.service.world.settings.organisations = 1
  const page = await stage.openWindow('/')
  await signInOnMainland(page, stage.client.url)

  await stage.visit(page, 'dashboard', 'cn')
  // Looked up anew at each use, so the same name serves for the alert, the orders and the history
  // in turn.
  const dialog = page.getByRole('dialog')
  await press(page, 'Edit')
  await dialog.getByRole('switch').click()
  // A negative amount can't be confirmed, while an empty field can and still leaves the alert set
  // after a reload.
  await dialog.getByRole('textbox').fill('-1')
  expect(await button(dialog, 'Confirm').isDisabled()).toBe(true)
  await dialog.getByRole('textbox').fill('')
  await expectAccessible(page, 'the balance alert')
  await press(dialog, 'Confirm')
  await page.getByText('Balance alert settings saved').waitFor()
  await page.reload()
  await page.getByText('Balance Alert is set').waitFor()

  await press(page, 'Invoice')
  await press(page, 'Apply Invoice')
  await dialog
    .getByRole('checkbox', { name: /¥3,?000/ })
    .first()
    .check()
  await expectAccessible(page, "the organisation's orders")
  // The last of the buttons with this name in the dialog is the one that goes on with the chosen
  // order.
  await button(dialog, 'Apply Invoice').last().click()
  await press(dialog, /recipient/i)
  await press(dialog, /Add Invoice Recipient/)
  await dialog.getByRole('textbox', { name: 'Invoice recipient' }).fill('北光物流有限公司')
  await dialog.getByRole('textbox', { name: 'Tax number' }).fill('91330200MA2H3KQ57R')
  await page.keyboard.press('Enter')
  await dialog.getByRole('textbox', { name: 'Email' }).pressSequentially('finance@example.org')
  await page.keyboard.press('Enter')
  await button(dialog, 'View history').waitFor()
  await page.keyboard.press('Escape')
  await press(page, 'View')
  // Exactly one application is expected. The two lookaheads accept the recipient and the amount in
  // either order.
  await expect
    .poll(() => dialog.getByRole('article').allTextContents())
    .toEqual([expect.stringMatching(/(?=.*北光物流)(?=.*¥3,?000)/)])
})
