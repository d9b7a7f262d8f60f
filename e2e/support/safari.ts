/** A page in Safari's engine, used as people do: what they couldn't press, a test can't either. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { onTestFinished, vi } from 'vitest'
import { WELCOME_GUIDE_SEEN } from '../../tools/welcomeGuideSeen'
import { rememberSignIn } from './journey'
import type { Stage } from './stage'

export interface SafariOptions {
  width?: number
  height?: number
  userAgent?: string
}

export const IPHONE: SafariOptions = {
  width: 390,
  height: 664,
  userAgent:
    'Mozilla/5.0 (iPhone; CPU iPhone OS 18_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.5 Mobile/15E148 Safari/604.1',
}

export interface SafariPage {
  goto(url: string): Promise<void>
  /** Runs a function in the page, or the lines of one. */
  evaluate<Answer, Args extends unknown[]>(
    code: string | ((...args: Args) => Answer),
    ...args: Args
  ): Promise<Answer>
  /** Waits until it is there under this name and at rest, and until a press at its middle reaches it. */
  press(name: string): Promise<void>
  /** The same for the one box that can be ticked. */
  tick(): Promise<void>
  type(label: string, text: string): Promise<void>
  /** What the engine has taken for its pages. */
  memoryMb(): number
}

/** On a Mac it is Safari itself, to which a test can give neither a microphone nor another user agent. */
export const isRealSafari = process.platform === 'darwin'

const START_DRIVER = isRealSafari
  ? 'safaridriver --port "$0" &'
  : `Xvfb -displayfd 3 -nolisten tcp -screen 0 1600x1200x24 3>&1 >/dev/null 2>&1 | {
       read -r number
       DISPLAY=:$number exec WebKitWebDriver --port="$0"
     } &`

/** What was started ends with this script's input, and so with the test's process, however that ends. */
const RUN_DRIVER = `
  ${START_DRIVER}
  read -r _
  trap : TERM
  kill 0
  sleep 1
  kill -KILL 0`

const ENGINE_ARGS = [
  '--automation',
  '--javascript-can-open-windows-automatically=true',
  '--enable-media-stream=true',
  '--enable-webrtc=true',
  // A microphone that beeps, whatever this machine has.
  '--enable-mock-capture-devices=true',
  // Safari's own rule: no sound that nobody has pressed for.
  '--autoplay-policy=deny',
  '--media-playback-requires-user-gesture=true',
]

/** For a busy machine: the engine has no graphics card there, and draws with the processor. */
const PATIENCE = { timeout: 45_000 }

const PRESSABLE = 'button, a, [role=button], [role=tab], [role=menuitem], [role=option], [role=radio]'

/** Runs in the page. Answers the last that fits, once it rests. */
const FIND = `
  const [selector, name, answer] = arguments
  const element = [...document.querySelectorAll(selector)].findLast((one) => {
    const names = [one, ...(one.labels ?? [])].map((text) => text.innerText.trim())
    return one.checkVisibility() && (name === null || [one.ariaLabel, ...names].includes(name))
  })
  element?.scrollIntoView({ block: 'nearest' })
  const place = () => JSON.stringify(element?.getBoundingClientRect())
  const before = place()
  setTimeout(() => answer(element && place() === before ? element : null), 100)`

async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  await once(server, 'close')
  return port
}

function memoryOfPages(processGroup: number): number {
  const sizes = readdirSync('/proc').map((id) => {
    try {
      const [, name, rest] = /\((.*)\) (.*)/.exec(readFileSync(`/proc/${id}/stat`, 'utf8'))!
      if (!name!.startsWith('WebKitWebProc') || Number(rest!.split(' ')[2]) !== processGroup) return 0
      return Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))![1])
    } catch {
      return 0 // no process, or one that has just ended
    }
  })
  return sizes.reduce((sum, kb) => sum + kb) / 1024
}

/** Until the test is over. */
async function startDriver() {
  const port = await freePort()
  const driver = spawn('sh', ['-c', RUN_DRIVER, String(port)], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    // Where there is no message bus, the engine would start one that stays.
    env: { ...process.env, DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
  })
  onTestFinished(async () => {
    driver.stdin.end()
    await once(driver, 'exit')
  })

  async function call<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const options = { method, body: body && JSON.stringify(body) }
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, options)
    const { value } = (await answer.json()) as { value: Answer & { error?: string; message?: string } }
    if (value?.error) throw new Error(`${value.error} ${value.message}`)
    return value
  }
  await vi.waitFor(() => call('GET', '/status'))
  return { call, processGroup: driver.pid! }
}

/** A window with a profile of its own, until the test is over. */
export async function openSafari({
  width = 1200,
  height = 800,
  userAgent,
}: SafariOptions = {}): Promise<SafariPage> {
  const driver = await startDriver()
  const args = [...ENGINE_ARGS, ...(userAgent ? [`--user-agent=${userAgent}`] : [])]
  const alwaysMatch = isRealSafari ? { browserName: 'safari' } : { 'webkitgtk:browserOptions': { args } }
  const session = await driver.call<{ sessionId: string }>('POST', '/session', {
    capabilities: { alwaysMatch },
  })
  const call = <Answer>(method: string, path: string, body?: object) =>
    driver.call<Answer>(method, `/session/${session.sessionId}${path}`, body)
  const run = <Answer>(script: string, given: unknown[] = []) =>
    call<Answer>('POST', '/execute/sync', { script, args: given })

  /** The engine's first window has a bar of buttons, and can't be as narrow as a phone. */
  async function openBareWindow(): Promise<void> {
    const first = await call('GET', '/window')
    await run(`open('about:blank', '', 'popup,width=${width},height=${height}')`)
    const handle = await vi.waitFor(async () => {
      const opened = (await call<string[]>('GET', '/window/handles')).find((one) => one !== first)
      if (!opened) throw new Error('The window did not open')
      return opened
    })
    await call('DELETE', '/window')
    await call('POST', '/window', { handle })
  }

  /** Does it as soon as a person could. */
  const act = (action: string, body: object, selector: string, name: string | null): Promise<void> =>
    vi.waitFor(async () => {
      const script = { script: FIND, args: [selector, name] }
      const element = await call<Record<string, string> | null>('POST', '/execute/async', script)
      if (!element) throw new Error(`There is no “${name ?? selector}”`)
      await call('POST', `/element/${Object.values(element)[0]}/${action}`, body).catch((cause: Error) => {
        throw new Error(`“${name ?? selector}” can’t be reached: ${cause.message}`, { cause })
      })
    }, PATIENCE)

  await (isRealSafari ? call('POST', '/window/rect', { width, height }) : openBareWindow())
  return {
    goto: (url) => call('POST', '/url', { url }),
    evaluate: (code, ...given) =>
      run(typeof code === 'string' ? code : `return (${String(code)}).apply(null, arguments)`, given),
    press: (name) => act('click', {}, PRESSABLE, name),
    tick: () => act('click', {}, '[type=checkbox]', null),
    type: (label, text) => act('value', { text }, 'input, [role=slider]', label),
    memoryMb: () => memoryOfPages(driver.processGroup),
  }
}

/** Opens the client as somebody who has signed in on this device before. */
export async function comeBackInSafari(page: SafariPage, stage: Stage): Promise<void> {
  // A file beside the client, which has the same storage.
  await page.goto(`${stage.client.url}/icon.svg`)
  await page.evaluate((entries) => void Object.assign(localStorage, entries), await rememberSignIn(stage))
  await page.evaluate(WELCOME_GUIDE_SEEN)
  await page.goto(`${stage.client.url}/global`)
}

export const readPage = (page: SafariPage): Promise<string> => page.evaluate('return document.body.innerText')

/** Whether the newest words of each panel are in view, with nothing over them. */
export const showsNewestWords = (page: SafariPage): Promise<boolean> =>
  page.evaluate(() => {
    const panels = [...document.querySelectorAll('[role=log]')]
    const isShown = panels.map((panel) => {
      const words = [...panel.querySelectorAll('[data-anchor]')].at(-1)
      const line = [...(words?.getClientRects() ?? [])].at(-1)
      return line && words!.contains(document.elementFromPoint(line.left + 4, line.bottom - 4))
    })
    return isShown.length > 0 && isShown.every(Boolean)
  })
