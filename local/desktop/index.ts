/**
 * Starts the desktop application on this machine: on Electron where its program is there, else on an
 * installed Chromium, Chrome or Edge. Either way it is a process of its own with a real window.
 *
 * A test asks for a `debuggingPort`, and drives the window through
 * `chromium.connectOverCDP(desktop.devtoolsUrl, { noDefaults: true })`. One that closes the window while the
 * shell may hold it must add a `dialog` listener to its page, or the test's own browser library answers first.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { existsSync, mkdirSync } from 'node:fs'
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir, tmpdir } from 'node:os'
import { join, parse } from 'node:path'
import { fileURLToPath } from 'node:url'
import type { SaveDialogOptions } from 'electron'
import { resolveBuildSettings } from '../../src/shared/desktop/buildSettings'
import { buildShell } from '../../tools/shell/buildShell'
import { buildShellForBrowser } from './build'
import {
  HOST_SETTINGS,
  type HostMessage,
  type HostSettings,
  type SaveDialogAnswer,
} from './electron/settings'

export { UNSIGNED } from './electron/settings'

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
  /** A `dev` build opens the same address, and updates itself. */
  build?: 'development' | 'dev'
  /** Whether the application was signed, and so knows whose updates it may install; the rule. */
  isSigned?: boolean
  /** `browser` takes the stand-in also where Electron's program is there. Only that tells what it hands on. */
  host?: 'browser'
  /** Lets every program on this machine drive the window and read its sign-in: for tests only. */
  debuggingPort?: boolean
  /** For the stand-in: origins of the outside world, and where the shell's own requests find them. */
  servedLocally?: Record<string, string>
  /** Let links open in the system's browser, not only be kept in `openedAddresses`; the rule on a screen. */
  openLinks?: boolean
}

export interface Desktop {
  readonly devtoolsUrl: string
  readonly remoteDebuggingPort: number
  /** Addresses that the application has handed to the system. Electron itself doesn't tell them. */
  readonly openedAddresses: string[]
  /** The same for folders that it has opened, and for files that it has shown in their folder. */
  readonly openedPaths: string[]
  readonly shownItems: string[]
  /**
   * Stands in for the user at a save dialog: a path, or null to cancel. Until a test sets its own, the file goes
   * to the Downloads folder where there is a screen. Electron itself shows its real dialog.
   */
  answerSaveDialog(options: SaveDialogOptions): string | null | Promise<string | null>
  /** The last that the shell's process has written. */
  output(): string
  /** Quits the application, as its user would. */
  close(): Promise<void>
  /** Settles with the exit code when the application has ended. */
  exited: Promise<number | null>
}

/** Who has signed the application, and signs its updates. */
export const PUBLISHER = 'CN=Rovuze, O=Rovuze Ltd'

const START_LIMIT_MS = 30_000
const END_LIMIT_MS = 10_000
const LOADING_LINE = /^\[shell\] \S+ build loads /m
const OUTPUT_LIMIT = 100_000
const electronFolder = fileURLToPath(new URL('../../node_modules/electron', import.meta.url))

async function findElectron(): Promise<string | null> {
  if (!existsSync(join(electronFolder, 'dist'))) return null
  const name = await readFile(join(electronFolder, 'path.txt'), 'utf8')
  return join(electronFolder, 'dist', name.trim())
}

const hasScreen = (): boolean =>
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)

function freePathInDownloads({ defaultPath = 'Download' }: SaveDialogOptions): string {
  const folder = join(homedir(), 'Downloads')
  mkdirSync(folder, { recursive: true })
  const { name, ext } = parse(defaultPath)
  let path = join(folder, name + ext)
  for (let copy = 2; existsSync(path); copy++) path = join(folder, `${name} (${copy})${ext}`)
  return path
}

function endOf(child: ChildProcess): Promise<number | null> {
  return new Promise((resolve) => child.once('close', (code) => resolve(code)))
}

async function buildInto(outdir: string, options: DesktopOptions, isForElectron: boolean): Promise<void> {
  const { appUrl, build = 'development' } = options
  const address = build === 'dev' ? { ROVUZE_APP_URL_DEV: appUrl } : { ROVUZE_APP_URL_LOCAL: appUrl }
  const settings = resolveBuildSettings(build, { ...process.env, ...address })
  await (isForElectron ? buildShell : buildShellForBrowser)({ outdir, settings })
  // What an installer would tell the updater.
  const publisher = options.isSigned === false ? '' : `publisherName: ${PUBLISHER}\n`
  await writeFile(join(outdir, 'dev-app-update.yml'), `updaterCacheDirName: rovuze-updater\n${publisher}`)
}

/** Starts the process and waits for nothing, not even for a window. */
export async function launchShell(options: DesktopOptions) {
  const { platform, headless = !hasScreen(), openLinks = !headless, extraBrowserArgs = [] } = options
  const electron = options.host === 'browser' ? null : await findElectron()
  const folder = await mkdtemp(join(tmpdir(), 'rovuze-desktop-'))
  await buildInto(folder, options, electron !== null)
  const browserArgs = [...(options.debuggingPort ? ['--remote-debugging-port=0'] : []), ...extraBrowserArgs]
  const settings: HostSettings = {
    headless,
    openLinks,
    browserArgs,
    servedLocally: options.servedLocally ?? {},
    temporaryFolder: folder,
  }
  const args = [
    // Given the folder, Electron reads the manifest in it.
    electron ? folder : join(folder, 'main.mjs'),
    `--user-data-dir=${options.userData ?? join(folder, 'user-data')}`,
    ...(electron ? browserArgs : []),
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
      if (options.debuggingPort ? !port : !LOADING_LINE.test(output)) return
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

  const desktop: Desktop = {
    get remoteDebuggingPort() {
      return port
    },
    get devtoolsUrl() {
      return `http://127.0.0.1:${port}`
    },
    openedAddresses: [],
    openedPaths: [],
    shownItems: [],
    answerSaveDialog: (options.headless ?? !hasScreen()) ? () => null : freePathInDownloads,
    output: () => output,
    exited,
    async close() {
      child.kill('SIGTERM')
      const timer = setTimeout(() => child.kill('SIGKILL'), END_LIMIT_MS)
      await exited
      clearTimeout(timer)
    },
  }
  child.on('message', async ({ openedAddress, openedPath, shownItem, saveDialog }: HostMessage) => {
    if (openedAddress) desktop.openedAddresses.push(openedAddress)
    if (openedPath) desktop.openedPaths.push(openedPath)
    if (shownItem) desktop.shownItems.push(shownItem)
    if (!saveDialog) return
    const filePath = await desktop.answerSaveDialog(saveDialog.options)
    if (child.connected) child.send({ dialogId: saveDialog.id, filePath } satisfies SaveDialogAnswer)
  })
  return desktop
}
