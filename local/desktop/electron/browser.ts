/** The installed browser as the host of the shell's windows. */
import { type ChildProcess, spawn } from 'node:child_process'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { BROWSER_SETTING, findBrowser } from '../../../tools/browser'
import { ProtocolPipe } from './protocol'
import { argument, hostSettings } from './settings'

export interface Target {
  targetId: string
  sessionId: string
  /** The page that opened it. */
  openerId: string | undefined
}

const FLAGS = [
  '--remote-debugging-pipe',
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--disable-features=Translate',
  '--hide-crash-restore-bubble',
  '--password-store=basic',
  '--use-mock-keychain',
  '--window-size=1200,800',
  // As in Electron: pages open windows and play sound unasked, and a covered window goes on working.
  '--disable-popup-blocking',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-background-timer-throttling',
  '--disable-backgrounding-occluded-windows',
  '--disable-renderer-backgrounding',
]
// Chromium refuses to run its sandbox for root, and says so in a bar unless it is under test.
const ROOT_FLAGS = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []

const BLANK = 'data:text/html,<title>Vavuze ZI</title>'
/** What a page opens when the shell wants a further window. */
export const SHELL_WINDOW = 'about:blank#shell-window'
const END_WAIT_MS = 3000

export class Browser {
  readonly exited: Promise<void>
  userAgent = ''
  /** Called for every window that a page opens; it waits until it is resumed. */
  onPopup: (target: Target) => void = () => undefined

  private readonly targets = new Map<string, (target: Target) => void>()
  private readonly attached = new Map<string, Target>()
  private readonly wantedWindows: ((target: Target) => void)[] = []

  private constructor(
    private readonly process: ChildProcess,
    readonly pipe: ProtocolPipe,
  ) {
    this.exited = new Promise((resolve) => process.once('exit', () => resolve()))
    pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
      const target = { sessionId, targetId: targetInfo.targetId, openerId: targetInfo.openerId }
      const claim = target.openerId ? this.wantedWindows.shift() : undefined
      if (target.openerId && !claim) return this.onPopup(target)
      if (waitingForDebugger) void this.resume(target)
      this.attached.set(target.targetId, target)
      const deliver = claim ?? this.targets.get(target.targetId)
      deliver?.(target)
    })
    pipe.on('Target.detachedFromTarget', ({ targetId = '' }) => this.attached.delete(targetId))
  }

  get processId(): number {
    return this.process.pid ?? 0
  }

  /** Starts the browser with one empty application window. */
  static async launch(switches: string[]): Promise<{ browser: Browser; window: Target }> {
    const program = findBrowser()
    if (!program) throw new Error(`No Chromium, Chrome or Edge found; name its program in ${BROWSER_SETTING}`)
    const { headless, browserArgs } = hostSettings
    const args = [
      ...FLAGS,
      ...ROOT_FLAGS,
      ...(headless ? ['--headless'] : []),
      `--user-data-dir=${join(argument('user-data-dir') ?? '.', 'Browser')}`,
      ...switches,
      ...browserArgs,
      `--app=${BLANK}`,
    ]
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'] })
    const failure = new Promise<never>((_resolve, reject) => {
      child.once('error', reject)
      child.once('exit', (code) => reject(new Error(`The browser ended with code ${code}`)))
    })
    failure.catch(() => undefined) // an end after the start is heard through `exited`
    // Where a test has asked for a debugging port, this line tells it which.
    child.stderr!.on('data', (data: Buffer) => {
      const line = /^DevTools listening on .*$/m.exec(data.toString())
      if (line) process.stderr.write(`${line[0]}\n`)
    })
    const pipe = new ProtocolPipe(child.stdio[3] as Writable, child.stdio[4] as Readable)
    const browser = new Browser(child, pipe)
    return Promise.race([failure, browser.prepare().then((window) => ({ browser, window }))])
  }

  private async prepare(): Promise<Target> {
    const { pipe } = this
    this.userAgent = (await pipe.send('Browser.getVersion')).userAgent
    const { targetInfos } = await pipe.send('Target.getTargets')
    const first = targetInfos.find(({ type }) => type === 'page')
    if (!first) throw new Error('The browser opened no window')
    // Nothing is granted that the shell hasn't been asked for.
    await pipe.send('Browser.grantPermissions', { permissions: [] })
    await pipe.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }, { exclude: true }],
    })
    return this.whenAttached(first.targetId)
  }

  private whenAttached(targetId: string): Promise<Target> {
    const known = this.attached.get(targetId)
    return known ? Promise.resolve(known) : new Promise((resolve) => this.targets.set(targetId, resolve))
  }

  /** As a pop-up of the first window: the protocol's own windows have tabs, and can't be small. */
  async openWindow(): Promise<Target> {
    const [opener] = this.attached.values()
    const opened = new Promise<Target>((resolve) => this.wantedWindows.push(resolve))
    const expression = `void open('${SHELL_WINDOW}', '_blank', 'popup,noopener,width=400,height=200')`
    await this.pipe.send('Runtime.evaluate', { expression, userGesture: true }, opener?.sessionId)
    return opened
  }

  resume({ sessionId }: Target): Promise<unknown> {
    return this.pipe.send('Runtime.runIfWaitingForDebugger', undefined, sessionId)
  }

  /** Ends the browser in order, so that the pages' storage is on disk. */
  async close(): Promise<void> {
    this.pipe.send('Browser.close').catch(() => undefined) // it may end before it answers
    const timer = setTimeout(() => this.process.kill('SIGKILL'), END_WAIT_MS)
    await this.exited
    clearTimeout(timer)
  }
}
