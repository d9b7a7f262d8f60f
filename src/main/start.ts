/** The life of the shell: one instance, its services, the main window, and an orderly end. */
import { join } from 'node:path'
import { app, nativeTheme, protocol, session } from 'electron'
import { productNameIn } from '@shared/productName'
import { RECORDING_SCHEME } from '@shared/recordingStorage'
import { isMac } from '@shared/systemName'
import { createChannels } from './channels'
import { createRecordingStorageService } from './recordings/service/service'
import type { Shell, ShellService } from './shell'
import { APP_ID, buildEnvironment } from './stage/build'
import { createRuntimeStage, OVERRIDE_FILE } from './stage/runtimeStage'
import { closeFloatingWindow, createMainWindow, focusOrCreateMainWindow } from './window/mainWindow'
import { installReleaseMenu } from './window/menu'
import { createShellWindows } from './window/shellWindows'
import { applyMainWindowTheme } from './window/theme'

interface ShellOptions {
  services: ShellService[]
}

/** Headers carry printable ASCII only. */
export const cleanUserAgent = (userAgent: string): string =>
  userAgent.replaceAll('Dozoviro', 'VavuzeZI').replaceAll(/[^\x20-\x7e]/g, '')

/** Starts every stop before it returns, because the process doesn't wait: later ones would never run. */
function stopNativeHelpersOnQuit(shell: Shell): void {
  // Each stop has its own guard, so one that fails doesn't keep the next from starting.
  for (const { warning, stop } of shell.quitStops) {
    const warn = (error: unknown): void => console.warn(warning, error)
    try {
      // A stop may be synchronous or return a promise. A rejection ends in this `catch`, a direct
      // throw in the block below, and both give the same warning.
      Promise.resolve(stop()).catch(warn)
    } catch (error) {
      warn(error)
    }
  }
  closeFloatingWindow(shell, '[desktopPip] 应用退出时关闭 PiP 窗口失败:')
}

/**
 * Runs before Electron is ready, so it only assembles the parts; `recordings` stays null until
 * `startWhenReady` fills it.
 */
function createShell(): Shell {
  const windows = createShellWindows()
  const stage = createRuntimeStage({
    environment: buildEnvironment,
    overrideFile: join(app.getPath('userData'), OVERRIDE_FILE),
    // Read at each call, because the main window doesn't exist yet when the stage is created.
    mainWindow: () => windows.main,
  })
  return {
    stage,
    windows,
    channels: createChannels(windows, stage),
    recordings: null,
    quitStops: [],
    captures: [],
  }
}

/**
 * Holds what needs a ready application: the default session, the menu and the windows. The
 * recording service is set first, so that it is there when the main window is created.
 */
function startWhenReady(shell: Shell): void {
  shell.recordings = createRecordingStorageService(shell)
  app.setName(productNameIn(app.getLocale()))
  // For example, `Dozoviro/3.0 é` becomes `VavuzeZI/3.0 `: the name is replaced, the accented
  // letter dropped, the space kept.
  const userAgent = cleanUserAgent(app.userAgentFallback)
  app.userAgentFallback = userAgent
  // The fallback alone isn't relied on for the default session, which gets the same text
  // explicitly.
  session.defaultSession.setUserAgent(userAgent)
  // Electron has it on Windows only, whatever system the shell is told to be on.
  app.setAppUserModelId?.(APP_ID)
  installReleaseMenu(shell.stage.switchEnabled)
  createMainWindow(shell)
  app.on('second-instance', () => focusOrCreateMainWindow(shell))
  app.on('activate', () => focusOrCreateMainWindow(shell))
}

/**
 * The order matters: Electron accepts privileged schemes only before it is ready, and only in one
 * call, so a further scheme belongs in this same list.
 */
export function startShell(options: ShellOptions): void {
  const shell = createShell()
  protocol.registerSchemesAsPrivileged([
    {
      scheme: RECORDING_SCHEME,
      privileges: { standard: true, secure: true, stream: true, supportFetchAPI: true, corsEnabled: true },
    },
  ])
  nativeTheme.on('updated', () => applyMainWindowTheme(shell.windows.main))
  // Services are called before the lock is requested and before readiness, so they find
  // `recordings` null and no main window, and must look these up later.
  for (const serve of options.services) serve(shell)

  if (!app.requestSingleInstanceLock()) {
    // `app.exit` skips the quit events, and the return keeps this second instance from opening a
    // window.
    app.exit(0)
    return
  }
  // With this listener Electron no longer quits by itself, so on a Mac the application lives on
  // without windows until `activate`.
  app.on('window-all-closed', () => {
    if (!isMac) app.quit()
  })
  app.on('will-quit', () => stopNativeHelpersOnQuit(shell))
  app.whenReady().then(
    () => startWhenReady(shell),
    (error: unknown) => {
      console.error('[shell] The shell did not start:', error)
      app.exit(1)
    },
  )
}
