import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { chromium, type Browser, type BrowserContext, type Page } from 'playwright-core'
import { startService, type LocalService } from '../../local/service/server'
import { findBrowser } from '../../tools/browser'
import { serveClient, type ClientServer } from '../../tools/clientServer'
import { WELCOME_GUIDE_SEEN } from '../../tools/welcomeGuideSeen'
import { writeTimeCodedSound } from './timeCodedSound'

const SOUND_SECONDS = 30

/** What every journey of a file needs, and what takes longer to make than most of their pages. */
const browsers = new Map<string, Promise<Browser>>()
const sharedSound = join(tmpdir(), `rovuze-microphone-${process.pid}.wav`)

/** To be called once the last journey of a file is over. */
export async function closeBrowsers(): Promise<void> {
  const opened = await Promise.all(browsers.values())
  browsers.clear()
  await Promise.all(opened.map((browser) => browser.close()))
  rmSync(sharedSound, { force: true })
}

export interface Stage {
  service: LocalService
  client: ClientServer
  folder: string
  /** What a browser needs for a file to be its microphone, which plays from the beginning whenever it is opened. */
  microphoneArgs: string[]
  close(): Promise<void>
}

const playFile = (path: string): string[] => [
  '--use-fake-device-for-media-stream',
  `--use-file-for-fake-audio-capture=${path}`,
  '--autoplay-policy=no-user-gesture-required',
]

/** The same stage for somebody who says something else. */
export const withMicrophone = (stage: Stage, soundFile: string): Stage => ({
  ...stage,
  microphoneArgs: playFile(soundFile),
})

/** The built client and a service of its own, on free ports: journeys run side by side. */
export async function openStage(): Promise<Stage> {
  const folder = mkdtempSync(join(tmpdir(), 'rovuze-journey-'))
  if (!existsSync(sharedSound)) writeTimeCodedSound(sharedSound, SOUND_SECONDS)
  const service = await startService()
  const client = await serveClient(0, service.url)
  return {
    service,
    client,
    folder,
    microphoneArgs: playFile(sharedSound),
    async close() {
      await client.close()
      await service.close()
      // A browser that has just ended may still write into it. rmSync would not try its files again.
      await rm(folder, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

export interface Visitor {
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
  /** Address of a proxy on the way to everything. */
  proxy?: string
}

function browserFor({ microphoneArgs }: Stage): Promise<Browser> {
  const kind = microphoneArgs.join()
  const browser =
    browsers.get(kind) ?? chromium.launch({ executablePath: findBrowser(), args: microphoneArgs })
  browsers.set(kind, browser)
  return browser
}

/** With a profile of their own. */
export async function openVisitor(stage: Stage, options: VisitorOptions = {}): Promise<Visitor> {
  const { microphone = 'granted', width = 1200, height = 800, colorScheme, hasTouch, proxy } = options
  const browser = await browserFor(stage)
  const context = await browser.newContext({
    viewport: { width, height },
    locale: 'en-US',
    colorScheme,
    hasTouch,
    proxy: proxy === undefined ? undefined : { server: proxy },
  })
  if (microphone === 'granted') await context.grantPermissions(['microphone'])
  if (!options.firstLaunch) await context.addInitScript(WELCOME_GUIDE_SEEN)
  const page = await context.newPage()
  return { context, page, problems: watchProblems(page), close: () => context.close() }
}

export function watchProblems(page: Page): string[] {
  const problems: string[] = []
  page.on('pageerror', (error) => problems.push(String(error)))
  page.on('console', (message) => {
    if (message.text().includes('Content Security Policy')) problems.push(message.text())
  })
  return problems
}
