/*
 * Checks that the windows of one browser agree on region and sign-in, and that a task runs without
 * the younger built-in functions. The stage is shared and its world reset before each test, while
 * every test gets a new visitor. Pages of a visitor share one localStorage, where app_region holds
 * the region; the tests read a window's region from its path and its sign-in from the Profile
 * button.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import type { Page } from 'playwright-core'
import { endTask, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'

let stage: Stage
let visitor: Visitor
beforeAll(async () => {
  stage = await openStage()
})
afterAll(() => stage?.close())
beforeEach(async () => {
  stage.service.world.reset()
  visitor = await openVisitor(stage)
})
afterEach(() => visitor.close())

const pathOf = (page: Page): string => new URL(page.url()).pathname
const profileButton = (page: Page) => page.getByRole('button', { name: 'Profile' })

it('follows a region switch of another window, and signs nobody out when it is reloaded', async () => {
  const first = visitor.page
  await first.goto(`${stage.client.url}/cn`)
  // The region has to be stored before the second window opens, since that one starts at the bare
  // address and must find it.
  await first.waitForFunction(() => localStorage.getItem('app_region') === 'cn')
  const second = await visitor.context.newPage()
  await second.goto(stage.client.url)
  await expect.poll(() => pathOf(second)).toBe('/cn')

  await first.goto(`${stage.client.url}/global`)
  // The second window isn't touched here, so it has to follow by itself.
  await expect.poll(() => pathOf(second)).toBe('/global')
  await signIn(first)
  await profileButton(second).waitFor()

  await second.reload()
  await profileButton(second).waitFor()
  await profileButton(first).waitFor()
  expect([pathOf(first), pathOf(second)]).toEqual(['/global', '/global'])
})

it('takes a tab that comes back at the old region to the new one, and signs nobody out', async () => {
  const first = visitor.page
  const stale = await visitor.context.newPage()
  await stale.goto(`${stage.client.url}/cn`)
  await stale.waitForFunction(() => localStorage.getItem('app_region') === 'cn')
  await stale.getByRole('log').first().waitFor()
  // On the blank page the tab runs nothing of the client and misses the switch, but its history
  // still leads to /cn.
  await stale.goto('about:blank')
  await first.goto(`${stage.client.url}/global`)
  await signIn(first)

  const comebacks = [
    () => stale.goBack(),
    // As a tab that slept through the switch.
    () => stale.evaluate(() => history.replaceState(null, '', '/cn')).then(() => stale.reload()),
  ]
  for (const comeBack of comebacks) {
    await comeBack()
    await expect.poll(() => pathOf(stale), { timeout: 10_000 }).toBe('/global')
    await profileButton(stale).waitFor()
  }
  // The returning tab must not write its old region over the new one.
  expect(await first.evaluate(() => localStorage.getItem('app_region'))).toBe('global')
  await profileButton(first).waitFor()
})

it('runs a task in a window of the oldest browser that the start-up accepts', async () => {
  const { page, problems } = visitor
  // An init script runs before the page's own scripts, so the client never sees these functions.
  // Reflect.deleteProperty returns a result where delete could throw, so a name that the browser
  // lacks does no harm.
  await page.addInitScript(() => {
    const younger: [object, string[]][] = [
      [URL, ['canParse', 'parse']],
      [AbortSignal, ['any', 'timeout']],
      [Promise, ['withResolvers', 'try']],
      [Object, ['groupBy']],
      [Array.prototype, ['findLast', 'findLastIndex', 'toSorted', 'toReversed', 'toSpliced', 'with']],
      [window, ['requestIdleCallback']],
    ]
    for (const [owner, names] of younger) for (const name of names) Reflect.deleteProperty(owner, name)
  })
  await page.goto(stage.client.url)
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 1, 'We can hear you clearly')
  await endTask(page)
  expect(problems).toEqual([])
})
