/** The browser that is running now. It ends with its last window, and the next window starts another. */
import { Browser, type Target } from './browser'

const switches: string[] = []
let running: Promise<{ browser: Browser; window: Target }> | null = null
let spare = false
let processId = 0

/** Adds a switch for the browser's next start. */
export const addSwitch = (name: string, value?: string): void =>
  void switches.push(value === undefined ? `--${name}` : `--${name}=${value}`)

export function startBrowser(onPopup: (browser: Browser, target: Target) => void): Promise<Browser> {
  const start = Browser.launch(switches)
  running = start
  spare = true
  return start.then(({ browser }) => {
    processId = browser.processId
    browser.onPopup = (target) => onPopup(browser, target)
    void browser.exited.then(() => {
      if (running === start) running = null
    })
    return browser
  })
}

export const isBrowserRunning = (): boolean => running !== null

export const browserProcessId = (): number => processId

export const currentBrowser = async (): Promise<Browser | null> => (await running)?.browser ?? null

/** The window that the browser started with, or a further one. */
export async function takeWindow(): Promise<{ browser: Browser; target: Target }> {
  if (!running) throw new Error('The browser is not running')
  const isFirst = spare
  spare = false
  const { browser, window } = await running
  return { browser, target: isFirst ? window : await browser.openWindow() }
}
