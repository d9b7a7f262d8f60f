import { chromium, type Page } from 'playwright-core'
import { startDesktop, type Desktop, type DesktopOptions } from '../../local/desktop'
import { startButton } from './journey'
import { watchProblems, type Stage } from './stage'

export interface DesktopVisitor {
  desktop: Desktop
  page: Page
  problems: string[]
  close(): Promise<void>
}

/** The same client in the application's own window. */
export async function openDesktop(
  stage: Stage,
  options: Partial<DesktopOptions> = {},
): Promise<DesktopVisitor> {
  const desktop = await startDesktop({
    appUrl: stage.client.url,
    platform: 'win32',
    openLinks: false,
    extraBrowserArgs: stage.microphoneArgs,
    ...options,
  })
  const browser = await chromium.connectOverCDP(desktop.devtoolsUrl, { noDefaults: true })
  const page = browser.contexts()[0]!.pages()[0]!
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
