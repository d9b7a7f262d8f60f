import { join } from 'node:path'
import { app, BrowserWindow, type BrowserWindowConstructorOptions, nativeTheme } from 'electron'
import { PRODUCT_NAME } from '@shared/productName'
import { isMac, isWindows } from '@shared/systemName'
import { readMainAppearanceMode } from '../services/appearance'
import type { Shell } from '../shell'
import { clientAddress, loadClient } from './loadClient'
import { offerTextMenu } from './menu'
import { ruleNewWindows } from './newWindows'
import { installPermissionPolicy } from './permissions'
import { reloadAfterFailures } from './recovery'
import { filterShortcuts } from './shortcuts'
import { applyMainWindowTheme, captionOverlay, windowBackground } from './theme'
import { unreachablePage } from './unreachablePage'

const CAPTION_HEIGHT = 32

/** The bridge, and nothing else of the shell. Sound and sockets go on while the window is covered. */
export const clientPageOptions = (): BrowserWindowConstructorOptions['webPreferences'] => ({
  preload: join(import.meta.dirname, 'preload.cjs'),
  nodeIntegration: false,
  contextIsolation: true,
  sandbox: true,
  webSecurity: true,
  // Electron has nothing behind `navigator.share`, so the client must not find it.
  disableBlinkFeatures: 'WebShare',
  backgroundThrottling: false,
})

const windowOptions = (): BrowserWindowConstructorOptions => ({
  width: 1200,
  height: 800,
  show: false,
  autoHideMenuBar: true,
  title: PRODUCT_NAME,
  backgroundColor: windowBackground(),
  webPreferences: clientPageOptions(),
  ...(isMac && { titleBarStyle: 'hiddenInset', trafficLightPosition: { x: 10, y: 8 } }),
  ...(isWindows && {
    titleBarStyle: 'hidden',
    titleBarOverlay: { height: CAPTION_HEIGHT, ...captionOverlay() },
  }),
})

/** Holds the first close of a window that owns recordings until they are finished. */
function finishRecordingsFirst(window: BrowserWindow, shell: Shell): void {
  const pageId = window.webContents.id
  const finishOwner = (): void => {
    shell.recordings
      ?.finishOwner(pageId)
      .catch((error: unknown) => console.warn('[shell] Recordings did not finish:', error))
  }
  let isFlushed = false

  window.on('close', (event) => {
    const { recordings } = shell
    if (isFlushed || !recordings?.hasOwner(pageId)) return
    event.preventDefault()
    const closeAgain = (): void => {
      isFlushed = true
      if (!window.isDestroyed()) window.close()
    }
    recordings.flushWindow(window).then(closeAgain, closeAgain)
  })
  window.webContents.on('destroyed', finishOwner)
  window.webContents.on('render-process-gone', finishOwner)
  // Not when the navigation starts: until the next page is there, this one goes on recording.
  window.webContents.on('did-navigate', finishOwner)
}

/** A page that has gone can't stop its microphone, which the system would go on showing as in use. */
function endCapturesWithPage(window: BrowserWindow, { captures }: Shell): void {
  const end = (): void => captures.forEach((capture) => void capture.stop())
  window.webContents.on('did-navigate', end)
  window.webContents.on('render-process-gone', end)
  window.on('closed', end)
}

export function closeFloatingWindow({ windows }: Shell, warning: string): void {
  try {
    windows.floating?.close()
  } catch (error) {
    console.warn(warning, error)
  }
}

function keepClientLoaded(window: BrowserWindow, shell: Shell): void {
  function load(): void {
    loadClient(window, shell.stage).catch((error: unknown) =>
      console.error('[shell] The client did not load:', error),
    )
  }
  function showUnreachable(): void {
    // Nobody feeds the subtitles any more, and they would stand there as if the task went on.
    closeFloatingWindow(shell, '[desktopPip] The subtitles of a lost page did not close:')
    window
      .loadURL(unreachablePage(clientAddress(shell.stage), app.getLocale()))
      .catch(() => console.warn('[shell] The notice of the lost page failed, or gave way to the next try'))
  }
  reloadAfterFailures(window, { load, showUnreachable })
  load()
}

export function createMainWindow(shell: Shell): BrowserWindow {
  nativeTheme.themeSource = readMainAppearanceMode()
  const window = new BrowserWindow(windowOptions())
  shell.windows.main = window
  filterShortcuts(window, shell.stage.switchEnabled)
  offerTextMenu(window)
  ruleNewWindows(window, shell.stage)
  installPermissionPolicy(window.webContents.session, shell.stage)
  finishRecordingsFirst(window, shell)
  endCapturesWithPage(window, shell)
  window.webContents.on('did-navigate', () => applyMainWindowTheme(shell.windows.main))
  window.on('ready-to-show', () => {
    // A page that is loaded again behind another application must not take the focus from it.
    if (!window.isVisible() && !window.isMinimized()) window.show()
  })
  window.on('closed', () => {
    shell.windows.main = null
    closeFloatingWindow(shell, '[desktopPip] 主窗口关闭时关闭 PiP 窗口失败:')
  })
  keepClientLoaded(window, shell)
  return window
}

export function bringForward(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore()
  window.show()
  if (isMac) app.focus({ steal: true })
  window.focus()
}

export function focusOrCreateMainWindow(shell: Shell): void {
  const { main } = shell.windows
  if (main) bringForward(main)
  else {
    const window = createMainWindow(shell)
    window.once('ready-to-show', () => bringForward(window))
  }
}
