/*
 * Checks what the client does when its scripts, styles or texts are slow, missing or out of date,
 * and how heavy its first screen is. The tests pick built files by their content, refuse them
 * through a route and then let them through again. Each test gets a visitor of its own, while the
 * stage and the weighing of the build are shared. Routes are set before the page loads, since a
 * file that has already arrived can't be cut off.
 */
import { cpSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import type { Page, Request, Route } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, expect, it } from 'vitest'
import { CLIENT_DIST } from '../tools/clientBuild'
import { serveClient } from '../tools/clientServer'
import { FIRST_SCREEN_LIMIT_KB, weighFirstScreen } from '../tools/firstScreenScript'
import { expectAccessible } from './support/accessibility'
import { comeBack, endTask, openSettings, readUntil, signIn, startButton } from './support/journey'
import { openStage, openVisitor, type Stage, type Visitor } from './support/stage'

/**
 * Finds a text key that was shown instead of its text: "settings.pageTitle" matches, while
 * "example.com" has no capital after the dot and doesn't.
 */
const RAW_KEY = /\b[a-z]\w+\.[a-z]+[A-Z]\w*/

let stage: Stage
let visitor: Visitor
let page: Page
let firstScreen: ReturnType<typeof weighFirstScreen>
beforeAll(async () => {
  stage = await openStage()
  firstScreen = weighFirstScreen(CLIENT_DIST)
})
afterAll(() => stage?.close())
beforeEach(async () => {
  visitor = await openVisitor(stage)
  page = visitor.page
})
afterEach(() => visitor.close())

type FileTest = (file: string) => boolean

/** Built files are named by their content, so they are found by it. */
function holding(words: string, ending = '.js'): FileTest {
  // Searches the build for the given words. Finding nothing is an error, because a test that then
  // cuts off no file would pass without having tested anything.
  const files = readdirSync(join(CLIENT_DIST, 'assets'))
    .map((name) => `assets/${name}`)
    .filter((file) => file.endsWith(ending) && readFileSync(join(CLIENT_DIST, file), 'utf8').includes(words))
  expect(files, `files with "${words}"`).not.toEqual([])
  return (file) => files.includes(file)
}

/**
 * Turns the address of a request into the form of the file lists: /assets/a.js becomes
 * assets/a.js.
 */
const fileOf = (request: Request): string => new URL(request.url()).pathname.slice(1)

/**
 * Reads `firstScreen` when it is called, so it can be defined before the setup has filled it.
 */
const isLaterScript: FileTest = (file) => file.endsWith('.js') && !firstScreen.files.includes(file)

/** The files can't be had until `mend` is called. */
async function cutOff(isCut: FileTest) {
  // Keeps repeats: a file that is refused twice is in here twice, and triedAgain counts on that.
  const refused: string[] = []
  const imported: string[] = []
  let isMended = false
  await page.route('**/assets/*', (route) => {
    const file = fileOf(route.request())
    if (isMended || !isCut(file)) return route.continue()
    refused.push(file)
    // Kept apart from other requests, because a failed module import can be remembered by the
    // browser, whereas a plain fetch of the same file can be repeated.
    if (route.request().resourceType() === 'script') imported.push(file)
    return route.abort('connectionreset')
  })
  return {
    // Counts refusals beyond the first of each file. After a, b, a there are 3 refusals of 2
    // files, so 1 repeat, and the wait is over.
    triedAgain: () => expect.poll(() => refused.length - new Set(refused).size).toBeGreaterThan(0),
    mend: () => void (isMended = true),
    /** What an older Chromium would never ask for again. */
    imported,
  }
}

it(`shows a usable home screen with at most ${FIRST_SCREEN_LIMIT_KB} kB of script in any language`, async () => {
  await cutOff(isLaterScript)
  await page.goto(stage.client.url)
  // A trial click checks that the button is visible, enabled and uncovered, but doesn't press it,
  // so no task starts.
  await startButton(page).click({ trial: true })
  expect(await page.locator('body').ariaSnapshot()).not.toMatch(RAW_KEY)

  const { kilobytes, contributors } = weighFirstScreen(CLIENT_DIST, 'first-russian')
  // Goes into the message of the check below, so that a failure tells where the weight lies.
  const heaviest = contributors.slice(0, 25).map(([name, size]) => `${size.toFixed(1)} kB ${name}`)
  expect(kilobytes, `The heaviest:\n${heaviest.join('\n')}\n`).toBeLessThan(FIRST_SCREEN_LIMIT_KB)
})

it.each(['guest', 'share-viewer'] as const)('keeps the home screen’s script from the %s screen', (screen) => {
  const homeFiles = weighFirstScreen(CLIENT_DIST, screen).files.filter(holding('home-content'))
  expect(homeFiles, 'What both screens import belongs in SHARED_PARTS of firstScreenScript.ts').toEqual([])
})

const NEEDED_AT_ONCE = [
  ['the home page’s script', 'home-content', '.js'],
  ['the home page’s styles', 'home-content', '.css'],
  ['the first texts', 'Sign Up/In', '.js'],
]

it.each(NEEDED_AT_ONCE)('opens by itself after a failure of %s', async (_, words, ending) => {
  const line = await cutOff(holding(words, ending))
  await page.goto(stage.client.url)
  await line.triedAgain()
  line.mend()
  await startButton(page).click({ trial: true })
  // The client must have recovered without a failed import of the file, or it would stay broken in
  // a browser that remembers such failures.
  expect(line.imported).toEqual([])
  // The value comes from the style sheet, so this proves that the styles have arrived and not just
  // the markup.
  expect(await page.locator('.home-content').evaluate((main) => getComputedStyle(main).display)).toBe('flex')
})

const ENTRY = ['the entry script', 'App initialization failed', '.js']

it.each([...NEEDED_AT_ONCE, ENTRY])(
  'offers a reload after lasting failures of %s',
  async (_, words, ending) => {
    // Nothing is mended until the failure screen has come up. For the entry script this means that
    // the screen has to work without it.
    const line = await cutOff(holding(words, ending))
    await page.goto(stage.client.url)
    const reload = page.getByRole('alert').getByRole('button', { name: 'Reload' })
    await reload.waitFor()
    await expectAccessible(page, 'the failure screen')
    line.mend()
    await reload.click()
    await startButton(page).click({ trial: true })
  },
)

it('holds a dialog back until its texts are there', async () => {
  const line = await cutOff(holding('Select server region'))
  await page.goto(stage.client.url)
  await page.getByRole('button', { name: 'Sign Up/In' }).click()
  await line.triedAgain()
  // Lets the network come to rest first, so that a dialog without its texts would have had time to
  // appear.
  await page.waitForLoadState('networkidle')
  const dialog = page.getByRole('dialog', { name: 'Select server region' })
  expect(await dialog.count()).toBe(0)
  line.mend()
  await dialog.waitFor()
})

it('says in its place that a section could not be loaded, and brings it once somebody tries again', async () => {
  const line = await cutOff(holding('settings-usage'))
  await comeBack(page, stage)
  const settings = await openSettings(page, 'Usage')
  await settings.getByRole('alert').getByText('Failed to load').waitFor()
  await expectAccessible(page, 'a section that could not be loaded')
  // The line is mended after the press, so the new attempt may still meet a refusal and has to get
  // over it.
  await settings.getByRole('button', { name: 'Retry' }).click()
  line.mend()
  await settings.getByRole('heading', { name: 'Daily usage' }).waitFor()
})

it('opens nothing that somebody has stopped waiting for', async () => {
  const line = await cutOff(isLaterScript)
  await comeBack(page, stage)
  const coming = page.getByRole('dialog', { name: 'Loading' })
  const profile = page.getByRole('button', { name: 'Profile', exact: true })
  await profile.click()
  await coming.waitFor()
  await expectAccessible(page, 'a dialog on its way')
  await page.keyboard.press('Escape')
  await coming.waitFor({ state: 'detached' })
  // Giving up returns the focus to the button that was pressed, so a keyboard user doesn't lose
  // their place.
  expect(await profile.evaluate((button) => button === document.activeElement)).toBe(true)

  // Asked for while the files are still cut off. After the mending both dialogs could load, but
  // the abandoned profile must not open: one dialog in the end, not two.
  await page.getByRole('button', { name: 'AI Assistant' }).click()
  line.mend()
  await page.getByRole('dialog', { name: 'AI Assistant' }).waitFor()
  await page.waitForLoadState('networkidle')
  expect(await page.getByRole('dialog').count()).toBe(1)
})

it('says in the place of call mode that it could not be loaded, and brings it once somebody tries again', async () => {
  const line = await cutOff(isLaterScript)
  await comeBack(page, stage)
  await page.getByRole('button', { name: 'Call mode', exact: true }).click()
  const place = page.getByRole('main')
  await place.getByText('Failed to load').waitFor()
  await expectAccessible(page, 'a mode that could not be loaded')
  // As with the settings, the retry starts before the line is back.
  await place.getByRole('button', { name: 'Retry' }).click()
  line.mend()
  await place.getByRole('button', { name: 'Start call' }).waitFor()
})

it('runs a whole task without a reload after all later script had failed', async () => {
  const line = await cutOff(isLaterScript)
  await page.goto(stage.client.url)
  // Mending waits until some file has failed twice, so the task really runs on scripts that were
  // fetched after a failure. No reload follows.
  await line.triedAgain()
  line.mend()
  await signIn(page)
  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await endTask(page)
})

it('needs no line for another language or for presentation mode after a quiet moment', async () => {
  // The file with these Portuguese words serves as the sign that the client has finished loading
  // ahead. The wait for it starts before the page does, so it can't be missed.
  const isLast = holding('Escolha o aspeto')
  const hasAll = page.waitForEvent('requestfinished', (request) => isLast(fileOf(request)))
  await comeBack(page, stage)
  await openSettings(page, 'Appearance')
  await hasAll
  // From here on, whatever isn't loaded yet can't be had, so the language and presentation mode
  // have to come from what was fetched in the quiet moment.
  await visitor.context.setOffline(true)
  await page.getByRole('button', { name: /^Language/ }).click()
  await page.getByRole('radio', { name: 'Português' }).click()
  await page.getByRole('button', { name: 'Confirm' }).click()
  await page.getByRole('heading', { name: 'Aspeto' }).waitFor()
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: 'Modo de apresentação', exact: true }).click()
  await page.getByRole('button', { name: '3 Langs' }).first().waitFor()
})

// In the first case a file is missing however it is asked for. In the second a plain fetch still
// works, yet loading it as a script keeps failing, so the client can't help itself by fetching
// again.
it.each<[string, (route: Route) => Promise<void>]>([
  ['a new release has taken its files off the server', (route) => route.fulfill({ status: 404 })],
  [
    'the browser remembers that they once failed to load',
    (route) => (route.request().resourceType() === 'script' ? route.abort() : route.continue()),
  ],
])('offers a reload, which leads to the wanted page, once %s', async (_, refuse) => {
  const isRecordsPage = holding('data-records-route-surface')
  await page.route('**/assets/*', (route) =>
    isRecordsPage(fileOf(route.request())) ? refuse(route) : route.continue(),
  )
  await page.goto(stage.client.url)
  await signIn(page)
  await openSettings(page, 'Meeting Records')
  const reload = page.getByRole('dialog', { name: 'Loading' }).getByRole('button', { name: 'Reload' })
  await reload.waitFor()
  await expectAccessible(page, 'a page that only a reload can bring')
  // Lifted before the click, so that the reloaded page gets its files. It must then open at the
  // records, not at the home screen.
  await page.unroute('**/assets/*')
  await reload.click()
  await page.getByRole('heading', { name: 'Meeting Records' }).waitFor()
})

it('runs a whole task in a window that is older than the release, and then offers to reload it', async () => {
  // A copy of its own with its own server, because the test deletes files that the other tests
  // still need.
  const served = join(stage.folder, 'client')
  cpSync(CLIENT_DIST, served, { recursive: true })
  const client = await serveClient(0, stage.service.url, served)
  const hasWorklet = page.waitForEvent('requestfinished', (request) =>
    request.url().includes('CaptureProcessor'),
  )
  const hasWorker = page.waitForEvent('worker', (worker) => worker.url().includes('WebsocketWorker'))
  await comeBack(page, stage, { url: client.url })
  // Both are needed for the task and come from the folder that is about to vanish. Removing it
  // earlier would test a window that was never fully loaded.
  await Promise.all([hasWorklet, hasWorker])
  // The page keeps running on what it has, while files that it asks for from now on are gone.
  rmSync(join(served, 'assets'), { recursive: true })

  await startButton(page).click()
  await readUntil(page, 0, 'Good morning')
  await page.getByRole('button', { name: 'End Translation' }).click()
  await page
    .getByRole('dialog', { name: 'End Translation' })
    .getByRole('button', { name: 'End', exact: true })
    .click()
  const sign = page.getByRole('dialog', { name: 'Loading' })
  await sign.getByRole('button', { name: 'Reload' }).waitFor()
  // A click near the corner, beside the button, must not dismiss the dialog: Reload is still
  // pressed afterwards.
  await sign.click({ position: { x: 8, y: 8 } })
  // The files are back before the reload, which then leads to the record of the task that has just
  // ended.
  cpSync(CLIENT_DIST, served, { recursive: true })
  await sign.getByRole('button', { name: 'Reload' }).click()
  await page.getByRole('heading', { name: 'Meeting Records' }).waitFor()
  await client.close()
})
