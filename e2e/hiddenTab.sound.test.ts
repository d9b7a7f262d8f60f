/*
 * Starts a browser process before a test and checks that speech plays in a tab that has gone to
 * the background. The setup spawns the browser on a profile inside the stage's folder and leaves
 * its debugging address in `address`. Then openTab attaches to the tab that is already there and
 * prepares it, the test gets speech going, and expectSpeechBehind drops the connection, puts
 * another tab in front and polls the titles over plain HTTP. The order matters: the init scripts
 * have to be in place before the client loads, and the speech player is held back until the
 * connection closes.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Browser, chromium } from 'playwright-core'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { findBrowser } from '../tools/browser'
import { WELCOME_GUIDE_SEEN } from '../tools/welcomeGuideSeen'
import { comeBack, startButton } from './support/journey'
import { findSpeechPlayer } from './support/listener'
import { button, enterIn, prepareToPresent } from './support/presentation'
import { openStage, openVisitor, type Stage } from './support/stage'

const HEARD = 'Heard while hidden'
/** A tab's title can be read from outside. */
const TELL_IN_TITLE = `
  const play = HTMLMediaElement.prototype.play
  HTMLMediaElement.prototype.play = async function () {
    const { src } = this
    await play.call(this)
    if (src.startsWith('blob:') && document.hidden) document.title = '${HEARD}'
  }`

let stage: Stage
let browser: ChildProcess
let address: string

// A browser that has played anything would hide the fault from a second attempt.
beforeEach(async () => {
  stage = await openStage()
  const profile = join(stage.folder, 'profile')
  // Port 0 lets the browser choose a free port, which it writes into its profile. Chromium refuses
  // to run as root with its sandbox, hence the extra switch for user id 0.
  const args = [
    '--headless=new',
    '--no-first-run',
    '--disable-background-networking',
    '--use-fake-ui-for-media-stream',
    '--remote-debugging-port=0',
    `--user-data-dir=${profile}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ...stage.microphoneArgs,
  ]
  browser = spawn(findBrowser()!, [...args, 'about:blank'], { stdio: 'ignore' })
  await vi.waitFor(
    () => {
      const [port] = readFileSync(join(profile, 'DevToolsActivePort'), 'utf8').split('\n')
      address = `http://127.0.0.1:${port}`
    },
    { timeout: 20_000 },
  )
})
afterEach(async () => {
  // kill() returns false when the process has already gone, and waiting for an exit that has
  // passed would hang. The profile lies in the stage's folder, so the browser ends before the
  // stage closes.
  if (browser?.kill()) await once(browser, 'exit')
  await stage?.close()
})

/** The first tab of the browser, in which the script that speaks comes late, as on a slow line. */
async function openTab() {
  const connection = await chromium.connectOverCDP(address, { noDefaults: true })
  const page = connection.contexts()[0]!.pages()[0]!
  await page.addInitScript(WELCOME_GUIDE_SEEN)
  await page.addInitScript(TELL_IN_TITLE)
  // The handler neither continues nor answers the request, so it stays pending until the
  // connection is closed.
  await page.route(findSpeechPlayer(), () => undefined)
  return { connection, page }
}

async function expectSpeechBehind(connection: Browser): Promise<void> {
  // Every page stays in sight for as long as this is connected, and what its routes hold is held.
  await connection.close()
  // The new tab takes the foreground, which turns `document.hidden` true in the first one.
  await fetch(`${address}/json/new?about:blank`, { method: 'PUT' })
  const titles = async () => {
    const tabs = (await (await fetch(`${address}/json`)).json()) as { title: string }[]
    return tabs.map(({ title }) => title)
  }
  await expect.poll(titles, { timeout: 40_000 }).toContain(HEARD)
}

it('speaks in a tab that somebody leaves for their meeting right after the start', async () => {
  const { connection, page } = await openTab()
  await comeBack(page, stage)
  await page.getByRole('button', { name: 'Voice playback:' }).first().click()
  await page.getByRole('button', { name: 'Start Playback' }).click()
  await page.getByRole('slider', { name: 'Playback Delay' }).press('Home')
  await page.keyboard.press('Escape')
  await startButton(page).click()
  await page.getByRole('button', { name: 'Pause Translation' }).waitFor()
  await expectSpeechBehind(connection)
})

it('speaks to a viewer who opens a presentation and leaves for another tab', async () => {
  const { page: host, close } = await openVisitor(stage)
  onTestFinished(close)
  await prepareToPresent(stage, host)
  await host.getByRole('checkbox', { name: 'German' }).click()
  await button(host, 'Start').click()
  const link = await host.getByText('/speech-share/').textContent()

  const { connection, page } = await openTab()
  await comeBack(page, stage, { address: 'lin@example.com', url: link! })
  await enterIn(page, 'German')
  await expectSpeechBehind(connection)
})
