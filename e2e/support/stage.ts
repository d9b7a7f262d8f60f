import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core'
import { startService, type LocalService } from '../../local/service/server'
import { findBrowser } from '../../tools/browser'
import { serveClient, type ClientServer } from '../../tools/clientServer'
import { WELCOME_GUIDE_SEEN } from '../../tools/welcomeGuideSeen'
import { writeTimeCodedSound } from './timeCodedSound'

const SOUND_SECONDS = 30

export interface Stage {
  service: LocalService
  client: ClientServer
  folder: string
  /** File that plays as the microphone, once, from the first time that it is opened. */
  soundFile: string
  /** What a browser needs for that file to be its microphone. */
  microphoneArgs: string[]
  close(): Promise<void>
}

/** The built client and a service of its own, on free ports: journeys run side by side. */
export async function openStage(): Promise<Stage> {
  const folder = mkdtempSync(join(tmpdir(), 'rovuze-journey-'))
  const soundFile = join(folder, 'microphone.wav')
  writeTimeCodedSound(soundFile, SOUND_SECONDS)
  const service = await startService()
  const client = await serveClient(0, service.url)
  return {
    service,
    client,
    folder,
    soundFile,
    microphoneArgs: [
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-audio-capture=${soundFile}`,
      '--autoplay-policy=no-user-gesture-required',
    ],
    async close() {
      await client.close()
      await service.close()
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

export interface Visitor {
  browser: Browser
  context: BrowserContext
  page: Page
  /** Errors that the page raised or wrote to its console. */
  problems: string[]
  close(): Promise<void>
}

export interface VisitorOptions {
  microphone?: 'granted' | 'refused'
  width?: number
  height?: number
  colorScheme?: 'light' | 'dark'
  hasTouch?: boolean
  /** The welcome guide has not been seen yet. */
  firstLaunch?: boolean
}

export const launchBrowser = (stage: Stage): Promise<Browser> =>
  chromium.launch({ executablePath: findBrowser(), args: stage.microphoneArgs })

/** In a browser of their own, so that the microphone's file plays from its beginning. */
export async function openVisitor(stage: Stage, options: VisitorOptions = {}): Promise<Visitor> {
  const browser = await launchBrowser(stage)
  return { ...(await openVisitorIn(browser, options)), close: () => browser.close() }
}

/** With a profile of their own in a browser that stays open. */
export async function openVisitorIn(browser: Browser, options: VisitorOptions = {}): Promise<Visitor> {
  const { microphone = 'granted', width = 1200, height = 800, colorScheme, hasTouch } = options
  const context = await browser.newContext({
    viewport: { width, height },
    locale: 'en-US',
    colorScheme,
    hasTouch,
  })
  if (microphone === 'granted') await context.grantPermissions(['microphone'])
  if (!options.firstLaunch) await context.addInitScript(WELCOME_GUIDE_SEEN)
  const page = await context.newPage()
  return { browser, context, page, problems: watchProblems(page), close: () => context.close() }
}

export function watchProblems(page: Page): string[] {
  const problems: string[] = []
  page.on('pageerror', (error) => problems.push(String(error)))
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) problems.push(message.text())
  })
  return problems
}
