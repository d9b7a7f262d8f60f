/*
 * Runs whole presentations with a host and viewers in browsers, against a service in the test
 * process that speaks in tones. present starts the task and returns the host's page, dialog and
 * link; viewers then come in by link, room ID or QR image. The reading helpers compare a viewer's
 * screen with the transcript that the service holds, and since they wait for new sentences they
 * need a task that is running. Opened visitors are collected in a list, which is closed and
 * checked for problems after each test.
 */
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { viewersOf } from '../local/service/share/audience'
import { expectAccessible } from './support/accessibility'
import { openDesktop } from './support/desktop'
import { comeBack, readUntil, signIn, startButton } from './support/journey'
import { listenTo } from './support/listener'
import {
  button,
  choosePresentationMode,
  dialog,
  enterIn,
  followLink,
  prepareToPresent,
  strictOrigin,
  withCameraOn,
} from './support/presentation'
import { openStage, openVisitor, type Stage, type Visitor, type VisitorOptions } from './support/stage'
import { cause } from './support/tasks'

vi.setConfig({ testTimeout: 240_000 })

const PHONE = { width: 390, height: 844, hasTouch: true }
/**
 * Every test begins with a fresh stage and expects its first task under this number. The lookups
 * below rely on that and fail if no such task exists.
 */
const TASK = 1001
const PAUSED = 'The host has paused for a moment'

let stage: Stage
let visitors: Pick<Visitor, 'page' | 'problems' | 'close'>[]
beforeEach(async () => {
  stage = await openStage()
  stage.service.world.settings.speech = 'tones'
  visitors = []
})
// Closes everything before it looks at the problems, so that a failure leaves nothing open. The
// problems of all visitors go into one error, as any of them may explain the others.
afterEach(async () => {
  for (const visitor of visitors) await visitor.close()
  await stage.close()
  if (visitors.some(({ problems }) => problems.length > 0)) {
    throw new Error(visitors.flatMap(({ problems }) => problems).join('\n'))
  }
})

/**
 * The default for at is taken at each call, so it is the current test's stage. The visitor enters
 * the list before the page is handed out, which leaves its closing to afterEach.
 */
async function arrive(options?: VisitorOptions, at = stage): Promise<Page> {
  visitors.push(await openVisitor(at, options))
  return visitors.at(-1)!.page
}

/** Speaks English to an audience of Chinese, Japanese and German readers. The dialog stays open. */
async function present() {
  const page = await arrive()
  await prepareToPresent(stage, page)
  await page.getByRole('button', { name: /^Source Language/ }).click()
  await dialog(page, 'Source Language').getByRole('radio', { name: 'English' }).click()
  await page.getByRole('checkbox', { name: 'German' }).click()
  await expectAccessible(page, 'the languages of a presentation')
  await button(page, 'Start').click()
  const share = dialog(page, 'Presentation mode')
  const link = (await share.getByText('/speech-share/').textContent())!
  return { page, share, link }
}

const watching = () => viewersOf(stage.service.world, TASK)
/**
 * Gives 0 as long as nothing has been said, so readsOn can be called right after the start.
 */
const spoken = (): number => stage.service.world.tasks.get(TASK)!.transcript.latest?.sentenceId ?? 0
/** The sentences on a viewer's screen, by the service's numbers. */
const numbersOn = (page: Page): Promise<number[]> =>
  page
    .locator('.source-text [data-anchor]')
    .evaluateAll((all) => all.map((one) => Number(/_(\d+):/.exec(one.getAttribute('data-anchor')!)![1])))

/**
 * Waits until the screen has moved at least two sentences past what the service had said at the
 * time of the call: with 5 spoken, 7 must appear. Text that was there already can therefore not
 * satisfy it. An empty screen gives -Infinity and simply keeps the poll going.
 */
async function readsOn(page: Page): Promise<void> {
  const next = spoken() + 2
  await expect
    .poll(async () => Math.max(...(await numbersOn(page))), { timeout: 30_000 })
    .toBeGreaterThanOrEqual(next)
}

/** What the service has said last, in one language. */
async function readsIn(page: Page, lang: string): Promise<void> {
  // Comes first so that the viewer is known to be receiving. The sentence to look for is picked
  // only then, because the speech goes on in the meantime.
  await readsOn(page)
  const { translations } = stage.service.world.tasks.get(TASK)!.transcript.latest!
  await readUntil(page, 0, translations.get(lang)!)
}

it('takes one speaker to two viewers, each in their language, from the start to the shared record', async () => {
  const { page: host, share, link } = await present()
  await button(host, 'Room ID').click()
  const code = (await share.locator('.join-options-code').textContent())!
  await expectAccessible(host, 'the ways to join')

  const byLink = await arrive(PHONE)
  // Set up before the link is followed, so that it is in place when the viewer's sound begins.
  const heard = await listenTo(byLink)
  await followLink(byLink, link, 'lin@example.com')
  await byLink.getByText('shared by ada').waitFor()
  await expectAccessible(byLink, 'the choice of a language')
  await enterIn(byLink, 'German')

  const byCode = await arrive()
  await comeBack(byCode, stage, { address: 'ken@example.com', url: strictOrigin(stage) })
  await choosePresentationMode(byCode)
  await button(byCode, 'Join presentation panel').click()
  await byCode.getByLabel('Room ID').fill('NOSUCHROOM')
  await byCode.keyboard.press('Enter')
  await byCode.getByText('The room ID does not exist').waitFor()
  await byCode.getByLabel('Room ID').fill(code)
  await byCode.keyboard.press('Enter')
  await enterIn(byCode, 'Japanese')

  // Both viewers are checked at the same time, as they follow the same running speech.
  await Promise.all([readsIn(byLink, 'de'), readsIn(byCode, 'ja')])
  await expect.poll(async () => (await heard()).length).toBeGreaterThan(0)
  // Three languages for the readers give 3x, and the two viewers give the 2 at the end. The $
  // keeps a number such as 20 from passing.
  await expect.poll(() => share.textContent()).toMatch(/Total multiplier: 3x.*Online audience2$/)
  await expectAccessible(byLink, 'a presentation')

  // Whoever runs a task of their own stays with it.
  await host.keyboard.press('Escape')
  // pushState alone fires no popstate event, so one is sent by hand. The host thus gets to the
  // link without a reload, which would interrupt the running task.
  await host.evaluate((path) => {
    history.pushState(null, '', path)
    dispatchEvent(new PopStateEvent('popstate'))
  }, link)
  await host.getByText('can only be changed before the task starts').waitFor()
  await button(host, 'Pause Translation').waitFor()

  // A name is text, whatever it looks like.
  const name = '<b>Hannah</b>'
  await button(host, 'Pause Translation').click()
  const pause = dialog(host, 'Task paused')
  await pause.getByText(/The task will end at .*\d\d:\d\d/).waitFor()
  for (const viewer of [byLink, byCode]) await viewer.getByText(PAUSED).waitFor()
  await expectAccessible(host, 'a paused presentation')
  await pause.getByRole('button', { name: 'Close' }).click()
  await host.locator('button.speaker').nth(-2).click()
  await dialog(host, 'Change Speaker')
    .locator('.speaker-row', { has: host.getByRole('radio', { checked: true }) })
    .getByRole('button', { name: 'Rename' })
    .click()
  await host.getByRole('textbox').fill(name)
  await host.keyboard.press('Enter')
  for (const viewer of [byLink, byCode]) await viewer.getByText(name).first().waitFor()
  await host.keyboard.press('Escape')

  await button(host, 'Resume Translation').click()
  for (const viewer of [byLink, byCode]) await viewer.getByText(PAUSED).waitFor({ state: 'detached' })
  await readsIn(byCode, 'ja')

  await button(host, 'End Translation').click()
  await dialog(host, 'End Translation').getByRole('button', { name: 'End', exact: true }).click()
  for (const viewer of [byLink, byCode]) await dialog(viewer, 'Sharing ended').waitFor()
  // The dialogs alone would not prove that the viewers' lines are closed, so the service is asked
  // too.
  await expect.poll(() => watching().length).toBe(0)
  await button(byCode, 'View record').click()
  await byCode.getByText('Shared with me').first().waitFor()
  // This viewer read in Japanese, and the shared record has to contain the Japanese text as well.
  await byCode.getByText('皆さん、おはようございます').first().waitFor()
})

it('lets a viewer in by the QR image, keeps them through every outage, and leaves nothing behind', async () => {
  const { page: host, share } = await present()
  await button(host, 'QR code').click()
  const image = (await share.locator('img.qr-image').getAttribute('src'))!

  const viewer = await arrive(PHONE, await withCameraOn(stage, host, image))
  await viewer.context().grantPermissions(['camera'])
  // Runs before the page's own scripts on every load. It wraps getUserMedia to keep each video
  // track, so the test can later see whether the camera was let go.
  await viewer.addInitScript(`
    window.cameras = []
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
    navigator.mediaDevices.getUserMedia = async (wish) => {
      const stream = await open(wish)
      cameras.push(...stream.getVideoTracks())
      return stream
    }`)
  await comeBack(viewer, stage, { address: 'lin@example.com', url: strictOrigin(stage) })
  await viewer.goto(`${strictOrigin(stage)}/global/scan-qr`)
  await enterIn(viewer, 'German')
  // Exactly one track was opened, and it has ended. A camera still running after the scan would
  // read live.
  expect(await viewer.evaluate('cameras.map((track) => track.readyState)')).toEqual(['ended'])
  // High enough for all rows to be drawn.
  await viewer.setViewportSize({ width: 1200, height: 4000 })
  await readsOn(viewer)

  const setHidden = (hidden: boolean) =>
    viewer.evaluate(`
      Object.defineProperty(document, 'hidden', { value: ${hidden}, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))`)
  // Each entry breaks the viewer's connection in a different way. The loop expects the same of all
  // of them: a new line, further sentences and no gap in the earlier ones.
  const outages: Record<string, () => Promise<unknown>> = {
    'a cut line': () => cause(stage.service, { viewers: true, drop: true }),
    'a draining server': () => cause(stage.service, { viewers: true, notify: 'server_draining' }),
    'an expired ticket': () => cause(stage.service, { viewers: true, expireTickets: true, drop: true }),
    'a hidden page': async () => {
      await setHidden(true)
      await cause(stage.service, { viewers: true, close: { code: 1001 } })
      await setHidden(false)
    },
  }
  for (const [outage, happen] of Object.entries(outages)) {
    const [before, [line]] = [await numbersOn(viewer), watching()]
    await happen()
    // Compares the line objects themselves, so a new object means a new connection. Exactly one
    // true is wanted: an old line that lingers beside the new one would give two entries and fail.
    await expect.poll(() => watching().map((one) => one !== line), { message: outage }).toEqual([true])
    await readsOn(viewer)
    // What was on screen before must still open the list in the same order. With 1, 2, 3 before,
    // 1, 2, 3, 4 passes, while a lost or repeated sentence does not.
    expect((await numbersOn(viewer)).slice(0, before.length), outage).toEqual(before)
  }

  // The presenter's own line comes back without them, and nobody asks them to resume.
  await cause(stage.service, { task: TASK, drop: true })
  await host
    .getByText(/reconnecting/)
    .first()
    .waitFor()
  expect(await dialog(host, 'Task paused').count()).toBe(0)
  await readsOn(viewer)

  // Unlike a dropped line, a reload stops the presenter until the task is continued, so the viewer
  // must see the pause first.
  await host.reload()
  await viewer.getByText(PAUSED).waitFor()
  await button(host, 'Continue task').click()
  await readsIn(viewer, 'de')
  await expect.poll(() => share.textContent()).toMatch(/Online audience1$/)
  const numbers = await numbersOn(viewer)
  // The numbers must equal their own sorted set, so they rise without a repeat: 4, 5, 5 would be
  // compared with 4, 5 and fail.
  expect(numbers).toEqual([...new Set(numbers)].toSorted((a, b) => a - b))

  // Finds the stored settings by their content instead of their key, and reads them anew at each
  // call.
  const settings = () =>
    viewer.evaluate(() => JSON.parse(Object.values(localStorage).find((text) => text.includes('"panels"'))))
  const own = await settings()
  await button(viewer, 'More').first().click()
  await button(viewer, 'Flip').click()
  // Makes sure that Flip really changed the stored settings. Otherwise the comparison after
  // leaving would hold without anything having been restored.
  expect(await settings()).not.toMatchObject(own)
  await viewer.getByRole('banner').getByRole('button', { name: 'Close' }).click()
  await button(viewer, 'Exit').click()
  await startButton(viewer).waitFor()
  await expect.poll(() => watching().length).toBe(0)
  expect(await settings()).toMatchObject(own)
  expect(await viewer.locator('.source-text').count()).toBe(0)
})

it('asks in every window what becomes of a presentation, and takes one answer for all', async () => {
  const { page: host } = await present()
  // Both windows belong to the host's browser context and share its storage. They are opened
  // before the host closes and load the page only afterwards, when the task has lost its window.
  const others = [await host.context().newPage(), await host.context().newPage()] as const
  await host.close()
  for (const page of others) {
    await page.goto(strictOrigin(stage))
    await dialog(page, 'Unfinished task found').waitFor()
  }
  const [first, second] = others
  await button(first, 'Continue task').click()
  await dialog(second, 'Unfinished task found').waitFor({ state: 'detached' })
  await button(first, 'Pause Translation').waitFor()
  // The answer given in the first window closes the question here, but the task itself runs only
  // there, so this window is free to start.
  expect(await startButton(second).isVisible()).toBe(true)
})

it('shows a viewer’s language in the floating window, and none of the presenter’s controls', async () => {
  const { page: host, share } = await present()
  await button(host, 'Room ID').click()
  const code = (await share.locator('.join-options-code').textContent())!

  const desktop = await openDesktop(stage, { platform: 'darwin', headless: true })
  visitors.push(desktop)
  const { page } = desktop
  await signIn(page, { address: 'lin@example.com' })
  await choosePresentationMode(page)
  await button(page, 'Join presentation panel').click()
  await page.getByLabel('Room ID').fill(code)
  await page.keyboard.press('Enter')
  await enterIn(page, 'German')
  await readsOn(page)

  // The wait for the new window starts before the click, so that a window opening at once is not
  // missed.
  const [floating] = await Promise.all([page.context().waitForEvent('page'), button(page, 'PiP').click()])
  // Progress is measured on the main page, while the translation is looked for in the floating
  // window. Both must therefore keep up with the speech.
  const readsFloating = async (lang: string): Promise<void> => {
    await readsOn(page)
    const { translations } = stage.service.world.tasks.get(TASK)!.transcript.latest!
    await readUntil(floating, 0, translations.get(lang)!)
  }
  await readsFloating('de')
  expect(await button(floating, 'Pause Translation').count()).toBe(0)
  await page.locator('.channel-trigger').first().click()
  await page.getByRole('radio', { name: 'Japanese' }).click()
  // The language was changed in the main window only, and the floating one has to follow.
  await readsFloating('ja')
})
