import { chromium, type Page } from 'playwright-core'
import { startDesktop, type Desktop, type DesktopOptions } from '../../local/desktop'
import { WELCOME_GUIDE_SEEN } from '../../tools/welcomeGuideSeen'
import { startButton } from './journey'
import { watchProblems, type Stage } from './stage'

export interface DesktopVisitor {
  desktop: Desktop
  page: Page
  problems: string[]
  close(): Promise<void>
}

/** The shell loads its page before a test can reach it. A client that has started may have chosen a guide already. */
async function keepGuidesAway(page: Page): Promise<void> {
  await page.addInitScript(WELCOME_GUIDE_SEEN)
  await page.waitForURL(/^https?:/, { waitUntil: 'commit' })
  await page.evaluate(WELCOME_GUIDE_SEEN)
  if (!(await page.locator('[data-v-app]').count())) return
  await page.waitForLoadState()
  await page.reload()
}

/** The same client in the application's own window. */
export async function openDesktop(
  stage: Stage,
  options: Partial<DesktopOptions> = {},
): Promise<DesktopVisitor> {
  const desktop = await startDesktop({
    appUrl: stage.client.url,
    platform: 'win32',
    host: 'browser',
    debuggingPort: true,
    openLinks: false,
    extraBrowserArgs: stage.microphoneArgs,
    ...options,
  })
  const browser = await chromium.connectOverCDP(desktop.devtoolsUrl, { noDefaults: true })
  const page = browser.contexts()[0]!.pages()[0]!
  await keepGuidesAway(page)
  await startButton(page).waitFor()
  return {
    desktop,
    page,
    problems: watchProblems(page),
    async close() {
      await browser.close()
      await desktop.close()
    },
  }
}
