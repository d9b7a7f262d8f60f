/**
 * Starts the desktop application on this machine: on Electron where its program is there, else on an
 * installed Chromium, Chrome or Edge. Either way it is a process of its own with a real window.
 *
 * A test can drive the window: `chromium.connectOverCDP(desktop.devtoolsUrl, { noDefaults: true })`. One that
 * closes the window while the shell may hold it must add a `dialog` listener to its page, or the test's own
 * browser library answers the question first.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { BuildEnvironment } from '../../src/main/stage/build'
import { buildShell } from './build'
import { HOST_SETTINGS, type HostSettings } from './electron/settings'

export { buildShell, type ShellBuild } from './build'

export interface DesktopOptions {
  /** Where the client is served. */
  appUrl: string
  /** The system that the shell and the client take this machine for. */
  platform?: 'darwin' | 'win32' | 'linux'
  /** Folder of the user's data. Without one the application starts empty and leaves nothing. */
  userData?: string
  /** Without a window on the screen; the rule where there is no screen. */
  headless?: boolean
  extraBrowserArgs?: string[]
  /** Further variables of the shell's surroundings, such as `HARNESS_MODE`. */
  environment?: Record<string, string>
  build?: BuildEnvironment
  /** Let links open in the system's browser, not only be kept in `openedAddresses`; the rule on a screen. */
  openLinks?: boolean
  /** Another main file than the shell's own, for tests. */
  entry?: string
}

export interface Desktop {
  readonly devtoolsUrl: string
  readonly remoteDebuggingPort: number
  /** Addresses that the application has handed to the system. Electron itself doesn't tell them. */
  readonly openedAddresses: string[]
  /** The last that the shell's process has written. */
  output(): string
  /** Quits the application, as its user would. */
  close(): Promise<void>
  /** Settles with the exit code when the application has ended. */
  exited: Promise<number | null>
}

const START_LIMIT_MS = 30_000
const END_LIMIT_MS = 10_000
const OUTPUT_LIMIT = 100_000
const electronFolder = fileURLToPath(new URL('../../node_modules/electron', import.meta.url))

async function findElectron(): Promise<string | null> {
  if (!existsSync(join(electronFolder, 'dist'))) return null
  const name = await readFile(join(electronFolder, 'path.txt'), 'utf8')
  return join(electronFolder, 'dist', name.trim())
}

const hasScreen = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

function endOf(child: ChildProcess): Promise<number | null> {
  return new Promise((resolve) => child.once('close', (code) => resolve(code)))
}

/** Starts the process and waits for nothing, not even for a window. */
export async function launchShell(options: DesktopOptions) {
  const { appUrl, platform, headless = !hasScreen(), openLinks = !headless, extraBrowserArgs = [] } = options
  const electron = await findElectron()
  const folder = await mkdtemp(join(tmpdir(), 'rovuze-desktop-'))
  await buildShell({
    outdir: folder,
    environment: options.build ?? 'development',
    localAppUrl: appUrl,
    host: electron ? 'electron' : 'browser',
    entry: options.entry,
  })
  const settings: HostSettings = {
    headless,
    openLinks,
    browserArgs: extraBrowserArgs,
    temporaryFolder: folder,
  }
  const args = [
    join(folder, 'main.mjs'),
    `--user-data-dir=${options.userData ?? join(folder, 'user-data')}`,
    ...(electron ? ['--remote-debugging-port=0', ...extraBrowserArgs] : []),
    ...(electron && process.getuid?.() === 0 ? ['--no-sandbox'] : []),
  ]
  const child = spawn(electron ?? process.execPath, electron ? args : ['--enable-source-maps', ...args], {
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    env: {
      ...process.env,
      ...options.environment,
      ...(platform && { ROVUZE_PLATFORM: platform }),
      [HOST_SETTINGS]: JSON.stringify(settings),
    },
  })
  const exited = endOf(child).then(async (code) => {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    return code
  })
  return { child, exited }
}

export async function startDesktop(options: DesktopOptions): Promise<Desktop> {
  const { child, exited } = await launchShell(options)
  const openedAddresses: string[] = []
  child.on('message', (message: { openedAddress?: string }) => {
    if (message.openedAddress) openedAddresses.push(message.openedAddress)
  })

  let output = ''
  let port = 0
  await new Promise<void>((resolve, reject) => {
    const fail = (reason: string): void => reject(new Error(`The desktop ${reason}\n${output}`))
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      fail('did not start in time')
    }, START_LIMIT_MS)
    const hear = (data: Buffer): void => {
      const text = data.toString()
      output = (output + text).slice(-OUTPUT_LIMIT)
      // On macOS the application outlives its window, and the next one comes with another port.
      port = Number(/^DevTools listening on ws:\/\/[^:]+:(\d+)/m.exec(text)?.[1] ?? port)
      if (!port) return
      clearTimeout(timer)
      resolve()
    }
    child.stdout!.on('data', hear)
    child.stderr!.on('data', hear)
    void exited.then((code) => {
      clearTimeout(timer)
      fail(`ended with code ${code}`)
    })
  })

  return {
    get remoteDebuggingPort() {
      return port
    },
    get devtoolsUrl() {
      return `http://127.0.0.1:${port}`
    },
    openedAddresses,
    output: () => output,
    exited,
    async close() {
      child.kill('SIGTERM')
      const timer = setTimeout(() => child.kill('SIGKILL'), END_LIMIT_MS)
      await exited
      clearTimeout(timer)
    },
  }
}
