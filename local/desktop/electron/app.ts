/** The application: one process, one browser, one instance for each folder of user data. */
import { EventEmitter } from 'node:events'
import {
  closeSync,
  mkdirSync,
  openSync,
  readFileSync,
  rmSync,
  watch,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import type { App as ElectronApp, ProcessMetric } from 'electron'
import { addSwitch, browserProcessId, currentBrowser } from './host'
import { argument, hostSettings, type Members } from './settings'
import { BrowserWindow, openBrowser, windowLife } from './window'

type PathName = Parameters<ElectronApp['getPath']>[0]

const userData = resolve(argument('user-data-dir') ?? join(tmpdir(), 'rovuze-desktop'))
// Made while the module loads, because the lock and the watching need the folder.
mkdirSync(userData, { recursive: true })

const manifest = JSON.parse(readFileSync(join(import.meta.dirname, 'package.json'), 'utf8')) as {
  productName: string
  version: string
}
// Electron has such a folder also where no application is installed.
Object.assign(process, { resourcesPath: join(import.meta.dirname, 'resources') })

const LOCK = join(userData, 'instance.lock')
/**
 * A later start writes this file in the shared folder, and the first one watches for it. The
 * writing is the message; the content isn't read.
 */
const SECOND_START = 'second-start'
const ORPHAN_LIMIT_MS = 10_000

/**
 * Signal 0 ends nothing and only asks whether the process can be reached.
 */
const isAlive = (pid: number): boolean => {
  try {
    process.kill(pid, 0)
    return true
  } catch {
    return false // ended without clearing its lock
  }
}

/**
 * The flag `wx` fails if the file exists, so of two starts at once only one can create it. A lock
 * whose process still lives is respected; a leftover one is removed and the attempt repeated.
 */
function takeLock(): boolean {
  try {
    const file = openSync(LOCK, 'wx')
    writeSync(file, String(process.pid))
    closeSync(file)
    return true
  } catch {
    if (isAlive(Number(readFileSync(LOCK, 'utf8')))) return false
    rmSync(LOCK, { force: true })
    return takeLock()
  }
}

class App
  extends EventEmitter
  implements
    Members<
      ElectronApp,
      | 'quit'
      | 'exit'
      | 'focus'
      | 'getPath'
      | 'getAppPath'
      | 'getAppMetrics'
      | 'getName'
      | 'getVersion'
      | 'getLocale'
      | 'setName'
      | 'whenReady'
      | 'requestSingleInstanceLock'
      | 'setAppUserModelId'
      | 'isPackaged'
      | 'userAgentFallback'
    >
{
  readonly isPackaged = false
  readonly commandLine = { appendSwitch: addSwitch }
  readonly dock = { show: async (): Promise<void> => undefined }
  userAgentFallback = ''
  private readonly ready: Promise<void>
  /**
   * Only the holder closes the browser and clears the lock when it ends.
   */
  private hasLock = false
  private isQuitting = false

  constructor() {
    super()
    // The shell's own code runs first: it may add switches, or end the process.
    this.ready = new Promise<void>((done) => setImmediate(done)).then(async () => {
      // Empty until the browser has started, and set before `ready` is told.
      this.userAgentFallback = (await openBrowser()).userAgent
      this.emit('ready')
    })
    windowLife.on('all-closed', () => {
      if (this.isQuitting) return
      // `emit` returns false if nobody listens. As in Electron, the application then quits by
      // itself; a listener takes over that decision.
      if (!this.emit('window-all-closed')) this.quit()
    })
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => this.quit())
    process.on('disconnect', () => {
      // Whoever started the application has gone, so nobody else will end one that holds its window.
      this.quit()
      // `quit` can be held by a window or a listener, so this ends the process after ten seconds
      // in any case. Through `unref` the timer doesn't itself keep the process alive.
      setTimeout(() => this.exit(1), ORPHAN_LIMIT_MS).unref()
    })
    const { temporaryFolder } = hostSettings
    // Synchronous, because nothing asynchronous gets done any more in an `exit` listener.
    if (temporaryFolder) process.on('exit', () => rmSync(temporaryFolder, { recursive: true, force: true }))
  }

  whenReady(): Promise<void> {
    return this.ready
  }

  requestSingleInstanceLock(): boolean {
    this.hasLock ||= takeLock()
    if (!this.hasLock) {
      writeFileSync(join(userData, SECOND_START), String(process.pid))
      return false
    }
    // Not persistent, so the watching alone doesn't keep the process running. One writing may be
    // reported more than once, and so may `second-instance`.
    watch(userData, { persistent: false }, (_change, name) => {
      if (name === SECOND_START) this.emit('second-instance', {}, [], '', undefined)
    })
    return true
  }

  /**
   * Asks `before-quit`, then each window, then `will-quit`, and returns before the windows have
   * closed. A refusal on the way leaves the application running, and `isQuitting` is taken back so
   * that the last window's end counts again.
   */
  quit(): void {
    if (!this.isAllowed('before-quit')) return
    this.isQuitting = true
    void this.closeWindows().then((isClosed) => {
      if (isClosed && this.isAllowed('will-quit')) this.exit(0)
      else this.isQuitting = false
    })
  }

  exit(code = 0): void {
    void this.end(code)
  }

  focus(): void {}

  /**
   * Other names become folders in the home folder as they are: `downloads` gives `downloads` below
   * it.
   */
  getPath(name: PathName): string {
    if (name === 'userData') return userData
    if (name === 'appData') return join(userData, 'appData')
    if (name === 'temp') return tmpdir()
    return name === 'home' ? homedir() : join(homedir(), name)
  }

  getAppPath(): string {
    return import.meta.dirname
  }

  /** The browser plays all sound in processes below this one, which only it knows. */
  getAppMetrics(): ProcessMetric[] {
    return [process.pid, browserProcessId()].map((pid) => ({ pid }) as ProcessMetric)
  }

  getName(): string {
    return manifest.productName
  }

  getVersion(): string {
    return manifest.version
  }

  getLocale(): string {
    return new Intl.DateTimeFormat().resolvedOptions().locale
  }

  setName(): void {}
  setAppUserModelId(): void {}

  /**
   * Listeners run inside `emit`, so `preventDefault` counts only if it is called before they
   * return.
   */
  private isAllowed(event: 'before-quit' | 'will-quit'): boolean {
    let isHeld = false
    this.emit(event, { preventDefault: () => (isHeld = true) })
    return !isHeld
  }

  /** A window that holds its close ends the quitting. */
  private async closeWindows(): Promise<boolean> {
    for (const window of BrowserWindow.getAllWindows()) {
      // Listens before asking, as a window may close at once. Windows are asked one after another,
      // and those closed before a refusal stay closed.
      const closed = new Promise((done) => window.once('closed', done))
      if (!window.requestClose()) return false
      await closed
    }
    return true
  }

  /**
   * Asks no window. The browser ends before the lock goes, so the next start doesn't meet it still
   * using the same folder. A browser that failed to start counts as none.
   */
  private async end(code: number): Promise<void> {
    this.emit('quit', {}, code)
    if (this.hasLock) {
      await (await currentBrowser().catch(() => null))?.close()
      rmSync(LOCK, { force: true })
    }
    process.exit(code)
  }
}

export const app = new App()
