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

/** All that it starts ends with its input, and so with the process that has started it, however that ends. */
const DRIVER = `
  Xvfb -displayfd 3 -nolisten tcp -screen 0 1600x1200x24 3>&1 >/dev/null 2>&1 | {
    read -r number
    DISPLAY=:$number exec WebKitWebDriver --port="$0"
  } &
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

/** With a profile of its own, until the test is over. */
export async function openSafari({ width = 1200, height = 800, userAgent }: SafariOptions = {}) {
  const port = await freePort()
  const driver = spawn('sh', ['-c', DRIVER, String(port)], {
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
    // Where there is no message bus, the engine would start one that stays.
    env: { ...process.env, DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
  })
  onTestFinished(async () => {
    driver.stdin.end()
    await once(driver, 'exit')
  })

  let session = ''
  async function call<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const answer = await fetch(`http://127.0.0.1:${port}${session}${path}`, {
      method,
      body: body && JSON.stringify(body),
    })
    const { value } = (await answer.json()) as { value: Answer & { error?: string; message?: string } }
    if (value?.error) throw new Error(`${value.error} ${value.message}`)
    return value
  }
  const run = <Answer>(script: string, args: unknown[]) =>
    call<Answer>('POST', '/execute/sync', { script, args })

  await vi.waitFor(() => call('GET', '/status'))
  const args = [...ENGINE_ARGS, ...(userAgent ? [`--user-agent=${userAgent}`] : [])]
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': { args } } }
  session = `/session/${(await call<{ sessionId: string }>('POST', '/session', { capabilities })).sessionId}`

  // The first window has a bar of buttons, and can't be as narrow as a phone.
  const first = await call('GET', '/window')
  await run(`open('about:blank', '', 'popup,width=${width},height=${height}')`, [])
  const handle = await vi.waitFor(async () => {
    const opened = (await call<string[]>('GET', '/window/handles')).find((one) => one !== first)
    if (!opened) throw new Error('The window did not open')
    return opened
  })
  await call('DELETE', '/window')
  await call('POST', '/window', { handle })

  /** Does something to an element as soon as that is possible. */
  const act = (action: string, body: object, selector: string, name: string | null): Promise<void> =>
    vi.waitFor(async () => {
      const script = { script: FIND, args: [selector, name] }
      const element = await call<Record<string, string> | null>('POST', '/execute/async', script)
      if (!element) throw new Error(`There is no “${name ?? selector}”`)
      await call('POST', `/element/${Object.values(element)[0]}/${action}`, body).catch((cause: Error) => {
        throw new Error(`“${name ?? selector}” can’t be used: ${cause.message}`, { cause })
      })
    })

  const page: SafariPage = {
    goto: (url) => call('POST', '/url', { url }),
    evaluate: (code, ...given) =>
      run(typeof code === 'string' ? code : `return (${String(code)}).apply(null, arguments)`, given),
    press: (name) => act('click', {}, PRESSABLE, name),
    tick: () => act('click', {}, '[type=checkbox]', null),
    type: (label, text) => act('value', { text }, 'input, [role=slider]', label),
    memoryMb: () => memoryOfPages(driver.pid!),
  }
  return page
}

/** Opens the client as somebody who has signed in on this device before. */
export async function comeBackInSafari(
  page: SafariPage,
  stage: Stage,
  { address = 'ada@example.com', url = `${stage.client.url}/global` } = {},
): Promise<void> {
  // A file beside the client, which has the same storage.
  await page.goto(`${stage.client.url}/icon.svg`)
  await page.evaluate(
    (entries) => void Object.assign(localStorage, entries),
    await rememberSignIn(stage, address),
  )
  await page.evaluate(WELCOME_GUIDE_SEEN)
  await page.goto(url)
}

/** Whether the newest words of each panel are in view, with nothing over them. */
export const showsNewestWords = (page: SafariPage): Promise<boolean> =>
  page.evaluate(() =>
    [...document.querySelectorAll('[role=log]')].every((log) => {
      const words = [...log.querySelectorAll('[data-anchor]')].at(-1)
      const line = [...(words?.getClientRects() ?? [])].at(-1)
      return line && words!.contains(document.elementFromPoint(line.left + 4, line.bottom - 4))
    }),
  )
