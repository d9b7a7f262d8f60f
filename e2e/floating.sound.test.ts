/*
 * Drives the floating window that accompanies a running task, in the desktop application and on a
 * phone. The desktop tests go through `startTask`, which prepares the user data folder, signs in,
 * starts a task and hands back a way to open the window and to read its saved bounds. They compare
 * places in pixels, so they depend on the fixed screen size given to the browser. The phone test
 * opens no second window; it inspects the calls that the page makes to the fake phone.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { beforeEach, expect, it, onTestFinished } from 'vitest'
import { expectAccessible } from './support/accessibility'
import { openDesktop } from './support/desktop'
import { endTaskAtRecord, readUntil, signIn, startButton } from './support/journey'
import { putIntoPhone } from './support/phone'
import { openStage, openVisitor, type Stage, watchProblems } from './support/stage'

let stage: Stage
// Hooks given to `onTestFinished` run in reverse order of registration. The stage registers first
// and therefore closes last, after the visitor that a test opens later.
beforeEach(async () => {
  stage = await openStage()
  // After the application, which writes into its folder.
  onTestFinished(stage.close)
})

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
/** As the window itself knows it, not as the shell believes. */
const placeOf = (page: Page) =>
  page.evaluate(() => ({ x: screenX, y: screenY, width: innerWidth, height: innerHeight }))

/**
 * Bounds must be on disk before the application starts, as if an earlier run had left them.
 * `mkdirSync` throws when the folder exists, so this can be called once per stage.
 */
async function startTask(platform: 'darwin' | 'win32', savedBounds?: object) {
  const userData = join(stage.folder, 'user-data')
  const boundsFile = join(userData, 'desktop-pip-bounds.json')
  mkdirSync(userData)
  if (savedBounds) writeFileSync(boundsFile, JSON.stringify(savedBounds))
  // The expected places below are worked out for this one screen of 1920 by 1080.
  const extraBrowserArgs = [...stage.microphoneArgs, '--screen-info={1920x1080}']
  const visitor = await openDesktop(stage, { platform, userData, headless: true, extraBrowserArgs })
  onTestFinished(visitor.close)
  const { page } = visitor
  await signIn(page)
  await startButton(page).click()
  await button(page, 'Pause Translation').waitFor()

  async function openFloating(opener = button(page, 'PiP')): Promise<Page> {
    // Waiting begins before the click, otherwise a window that opens quickly could be missed.
    const [floating] = await Promise.all([page.context().waitForEvent('page'), opener.click()])
    await floating.getByRole('log').waitFor()
    return floating
  }
  return {
    ...visitor,
    openFloating,
    savedBounds: (): unknown => JSON.parse(readFileSync(boundsFile, 'utf8')),
  }
}

it.each(['darwin', 'win32'] as const)(
  'follows and steers a task from a second window on %s',
  async (system) => {
    const { page, desktop, openFloating, problems } = await startTask(system)
    const floating = await openFloating()
    const floatingProblems = watchProblems(floating)
    await readUntil(floating, 0, 'Good morning, everyone')
    await readUntil(floating, 0, 'We can hear you clearly in Ningbo.')
    // Without saved bounds the window stands near the right edge: 1920 - 1380 - 492 leaves 48 px.
    await expect.poll(() => placeOf(floating)).toEqual({ x: 1380, y: 72, width: 492, height: 264 })
    expect(desktop.output().includes('rovuze-win-pip-z-order-helper.exe')).toBe(system === 'win32')

    // It is no second client: it neither listens nor calls the service.
    await floating.addInitScript(() => {
      // `reportError` raises an error on the page even if the caller catches the rejection. Init
      // scripts take effect at the next load, which is why the window is reloaded below.
      navigator.mediaDevices.getUserMedia = () => Promise.reject(reportError(new Error('Microphone opened')))
    })
    const addresses: string[] = []
    floating.on('request', (request) => addresses.push(request.url()))
    await floating.reload()
    await readUntil(floating, 0, 'Good morning, everyone')

    await button(floating, 'Pause Translation').click()
    await button(page, 'Resume Translation').waitFor()
    await expectAccessible(floating)
    await button(floating, 'Resume Translation').click()
    await button(page, 'Pause Translation').waitFor()
    // Checked after pausing and resuming, so steering the task is covered as well as loading:
    // requests may go to the client's own address and nowhere else.
    expect(addresses.filter((address) => !address.startsWith(stage.client.url))).toEqual([])

    await button(page, 'PiP Settings').click()
    const settings = page.getByRole('dialog', { name: 'PiP Settings' })
    await settings.getByRole('button', { name: 'Translation' }).click()
    await expectAccessible(page)
    await settings.getByRole('button', { name: 'Confirm' }).click()
    await expect.poll(() => floating.getByRole('log').textContent()).not.toContain('Good morning, everyone')

    await endTaskAtRecord(page)
    await expect.poll(() => floating.isClosed()).toBe(true)
    expect(await button(page, 'PiP').getAttribute('aria-pressed')).toBe('false')
    expect([...problems, ...floatingProblems]).toEqual([])
  },
)

it('comes back from a display that is gone, and opens again where it was left', async () => {
  // The saved x of 4000 lies beyond the 1920 px wide screen. The window is pulled in to 1920 - 500
  // = 1420, while its y and its size are kept.
  const { page, openFloating, savedBounds } = await startTask('win32', {
    x: 4000,
    y: 300,
    width: 500,
    height: 300,
  })
  const floating = await openFloating()
  await expect.poll(() => placeOf(floating)).toEqual({ x: 1420, y: 300, width: 500, height: 300 })

  // A browser has no regions that drag its window, so it is moved as the system would.
  const protocol = await page.context().newCDPSession(floating)
  const { windowId } = await protocol.send('Browser.getWindowForTarget')
  await protocol.send('Browser.setWindowBounds', { windowId, bounds: { left: 200, top: 400 } })
  // The application has to know of the move before the resize starts, since the drag below should
  // keep the new corner.
  await expect
    .poll(() => floating.evaluate(() => window.desktopAPI!.getMacPipBounds!()))
    .toMatchObject({ x: 200 })

  await button(floating, 'Resize se').hover()
  await floating.mouse.down()
  // Mouse positions are relative to the window. The drag takes 100 px off each side, from 500 by
  // 300 to 400 by 200, and the upper left corner stays at 200, 400.
  await floating.mouse.move(394, 194, { steps: 5 })
  await floating.mouse.up()
  const left = { x: 200, y: 400, width: 400, height: 200 }
  await expect.poll(() => placeOf(floating)).toEqual(left)

  // The click closes the window it happens in. Run from a timer, it lets `evaluate` return before
  // its page is gone.
  await button(floating, 'Open main window').evaluate(
    (expand: HTMLElement) => void setTimeout(() => expand.click()),
  )
  await expect.poll(() => floating.isClosed()).toBe(true)
  expect(savedBounds()).toEqual(left)

  await button(page, 'Profile').click()
  await page.getByRole('button', { name: 'Appearance' }).click()
  const inSettings = page.getByRole('switch', { name: 'Picture in Picture' })
  // The switch in the settings opens the same window as the button, so it must land on the bounds
  // just saved.
  const again = await openFloating(inSettings)
  await expect.poll(() => placeOf(again)).toEqual(left)
  await expect.poll(() => inSettings.isChecked()).toBe(true)
})

it('feeds the picture-in-picture of a phone, and opens it from a panel', async () => {
  const { page, context, close, problems } = await openVisitor(stage, { width: 390, height: 844 })
  onTestFinished(close)
  await putIntoPhone(context, 'ios', ['ios_pip'])
  // Consent is stored before the page loads, so that no dialog comes between the start button and
  // the task.
  await page.addInitScript(() => localStorage.setItem('iosAiDataSharingConsentAccepted', 'true'))
  await page.goto(stage.client.url)
  const calls = (method: string) => page.evaluate((name) => fakePhone.rovaraDir.callsOf(name), method)
  // Undefined until the first call; the polls that use it simply fail and try again.
  const lastState = async () => (await calls('syncPictureInPictureState')).at(-1)
  await signIn(page)
  await startButton(page).click()
  await expect.poll(async () => JSON.stringify(await lastState())).toContain('Good morning')

  await button(page, 'More').first().click()
  await button(page, 'PiP').click()
  expect(await calls('enterPictureInPicture')).toHaveLength(1)
  await button(page, 'PiP Settings').click()
  await button(page, 'A+').click()
  await button(page, 'Confirm').click()
  await expect.poll(lastState).toMatchObject({ fontSizeSp: 18, translationActive: true })
  expect(problems).toEqual([])
})
