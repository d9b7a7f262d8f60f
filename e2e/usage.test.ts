/*
 * Checks the usage figures, the calendar and the list of records in a browser, mostly against
 * records that are put straight into the service's world. The hook opens a stage, but a test calls
 * arrive itself, since some records and the window's size have to be settled before the visitor
 * comes. arrive also sets the page that rows and scrollToEnd work on, so it has to run before
 * them.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { addSample } from '../local/service/records/samples'
import { seedUsage } from '../local/service/usage/samples'
import { expectAccessible } from './support/accessibility'
import { comeBack, endTask, startButton } from './support/journey'
import { openSettingsPage } from './support/settingsPage'
import { openStage, openVisitor, type Stage, type Visitor, type VisitorOptions } from './support/stage'
import { cause, listTasks } from './support/tasks'

const ADA = 'ada@example.com'

let stage: Stage
let visitor: Visitor
let page: Page
beforeEach(async () => {
  stage = await openStage()
})
// Either variable can still be unset when opening failed, and the optional calls keep that first
// error from being followed by another.
afterEach(async () => {
  await visitor?.close()
  await stage?.close()
})

async function arrive(options?: VisitorOptions): Promise<void> {
  visitor = await openVisitor(stage, options)
  page = visitor.page
  await comeBack(page, stage)
}

/**
 * One locator serves the table under both of its names, and tbody keeps the header out of the
 * counts.
 */
const rows = () => page.getByRole('table', { name: /^(Cost table|Usage Records)$/ }).locator('tbody tr')
/**
 * Gives 0 while there is no task, so it can be polled from the start. 3,600 ms count as 4 seconds.
 */
const heardSeconds = async () => Math.round(((await listTasks(stage.service))[0]?.audioMs ?? 0) / 1000)

async function scrollToEnd(): Promise<void> {
  // The wheel acts on what lies under the pointer, so the pointer goes over the list first. Each
  // poll then scrolls once more, because a newly loaded part moves the end further down.
  await page.mouse.move(200, 500)
  const scrollOn = () => page.mouse.wheel(0, 2000).then(() => page.getByText('No more data').count())
  await expect.poll(scrollOn).toBe(1)
  await page.getByText('No more data').scrollIntoViewIfNeeded()
}

it('shows the time of a task that has just ended in the totals, the calendar and the table', async () => {
  await arrive()
  await openSettingsPage(page, 'Usage')
  await page.getByText('No data').waitFor()
  await page.keyboard.press('Escape')

  await startButton(page).click()
  await expect.poll(heardSeconds, { timeout: 30_000 }).toBeGreaterThan(3)
  await endTask(page)
  // Read only after the task has ended, since the value grows while it runs. 7 seconds give the
  // clock 00:00:07; the format holds for less than a minute.
  const seconds = await heardSeconds()
  const clock = `00:00:${String(seconds).padStart(2, '0')}`

  const settings = await openSettingsPage(page, 'Usage')
  await expect.poll(() => rows().allTextContents()).toEqual([expect.stringContaining(clock)])
  await expect.poll(() => settings.getByRole('definition').allInnerTexts()).toEqual([clock, clock])
  await settings.getByRole('button', { name: clock, pressed: true }).waitFor()
  await settings.getByText(new RegExp(`1 meeting\\s*0m ${seconds}s`)).waitFor()
  await expectAccessible(page, 'the usage page')
  expect(visitor.problems).toEqual([])
})

it('counts days in the user’s time zone, the one of 25 hours too', async () => {
  const owner = { userId: stage.service.world.userId(ADA), workspace: null }
  // In Los Angeles the clocks go back on 2 November 2025. These instants are 23:59 on the 1st,
  // 00:00 and 23:59 on the 2nd, and 00:00 on the 3rd, so the 2nd has two records of 60 seconds, or
  // 00:02:00.
  const starts = ['2025-11-02T06:59Z', '2025-11-02T07:00Z', '2025-11-03T07:59Z', '2025-11-03T08:00Z']
  for (const start of starts)
    addSample(stage.service.world, owner, 0, { startedAt: Date.parse(start), seconds: 60 })
  await arrive()
  const session = await visitor.context.newCDPSession(page)
  await session.send('Emulation.setTimezoneOverride', { timezoneId: 'America/Los_Angeles' })
  // With this date November 2025 is the current month, whenever the test runs.
  await page.clock.setSystemTime('2025-11-20T20:00Z')

  const settings = await openSettingsPage(page, 'Usage')
  await settings.getByRole('button', { name: '2025-11-01 · 00:01:00' }).click()
  await page.keyboard.press('ArrowRight')
  await settings.getByRole('button', { name: '2025-11-02 · 00:02:00', pressed: true }).waitFor()
  await settings.getByText('Nov 2 · 2 meetings').waitFor()

  await settings.getByRole('button', { name: 'Start date – End date: Nov 2025' }).click()
  const second = page.locator('.is-right td.available').getByText('2', { exact: true })
  // The same day is clicked as start and as end, and the range must still hold the whole day,
  // newest record first.
  await second.click()
  await second.click()
  await expect
    .poll(() => rows().locator('td:nth-child(2)').allInnerTexts())
    .toEqual(['2025.11.02 · 23:59', '2025.11.02 · 00:00'])
})

it('grows by scrolling on a phone, and asks an organisation only for the titles that come near', async () => {
  stage.service.world.settings.organisations = 1
  const owner = { userId: stage.service.world.userId(ADA), workspace: '501' }
  // The highest number is added last and is expected on top, so Meeting 1 marks the end of the
  // list.
  for (let number = 1; number <= 45; number++) {
    addSample(stage.service.world, owner, 0, { startedAt: Date.now(), topic: `Meeting ${number}` })
  }
  await arrive({ width: 390, height: 700 })
  const titleRequests: string[] = []
  page.on(
    'request',
    (request) => request.url().endsWith('/title_status') && titleRequests.push(request.url()),
  )
  await page.getByRole('button', { name: 'Profile' }).click()
  await page.getByRole('button', { name: /^Switch workspace/ }).click()
  await page.getByRole('button', { name: /^Northlight Logistics/ }).click()
  await page.getByRole('button', { name: 'Usage', exact: true }).click()

  await rows().getByText('Meeting 45').waitFor()
  expect(await rows().count()).toBe(20)
  // Twenty rows are there, but fewer than ten titles were asked for, so rows far out of view must
  // not cause a request. The last check of the test adds that no address is asked twice.
  expect(titleRequests.length).toBeLessThan(10)
  await scrollToEnd()
  await rows().last().getByText('Meeting 1', { exact: true }).waitFor()
  expect(await rows().count()).toBe(45)
  expect(new Set(titleRequests).size).toBe(titleRequests.length)
})

it('tells a failed history from an empty one, and reaches its end in a tall window', async () => {
  seedUsage(stage.service.world, { target: ADA, history: 'many', records: 70 })
  await arrive({ height: 1400 })
  await cause(stage.service, { http: { path: '/credit_usage/my/page', status: 500 } })
  await page.goto(`${stage.client.url}/global/usage`)
  await page.getByText('Failed to load').waitFor()
  await page.getByRole('button', { name: 'Retry' }).click()

  // Nothing has scrolled yet, so these 40 rows have to come by themselves. Scrolling then brings
  // the other 30.
  await expect.poll(() => rows().count()).toBe(40)
  await scrollToEnd()
  expect(await rows().count()).toBe(70)
  await page.getByRole('button', { name: 'Start date – End date' }).click()
  await page.locator('.is-right td.today.available').waitFor()
  await expectAccessible(page, 'the usage history')
})
