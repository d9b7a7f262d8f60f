/** The shell replaces itself with a newer one. The client decides when, and from which feed. */
import { app } from 'electron'
import {
  SHELL_UPDATE_EVENT_CHANNEL,
  SHELL_UPDATE_GET_STATUS,
  SHELL_UPDATE_QUIT_AND_INSTALL,
  SHELL_UPDATE_START,
} from '@shared/shellAutoUpdate'
import { isMac, systemName } from '@shared/systemName'
import type { Shell } from '../shell'
import { findDistribution } from '../update/distribution'
import { createShellUpdate, type Updater } from '../update/shellUpdate'
import { giveUpSilentServers } from '../update/silence'
import { focusOrCreateMainWindow } from '../window/mainWindow'
import { tellPage } from '../window/shellWindows'

/** Most runs never need it, so it is no part of the start. */
async function loadUpdater(onInstallFailed: () => void): Promise<Updater> {
  // The updater settings below are applied before the object is handed out, so no update can begin
  // with the defaults.
  const { SystemUpdater, WindowsUpdater } = await import('../update/updaters')
  // Only the macOS updater takes the callback for a failed installation.
  const updater = isMac ? new SystemUpdater(onInstallFailed) : new WindowsUpdater()
  giveUpSilentServers(updater)
  // Finding an update does not start its download; one that has been downloaded is still installed
  // when the app quits.
  updater.autoDownload = false
  updater.autoInstallOnAppQuit = true
  // An unpackaged app normally skips update checks; this makes them run in development too.
  updater.forceDevUpdateConfig = !app.isPackaged
  return updater
}

export function serveUpdateCalls(shell: Shell): void {
  const { channels, stage, windows } = shell
  // Does nothing while a main window exists, so a failed installation cannot disturb one that is
  // still open.
  const reopen = (): void => {
    if (!windows.main) focusOrCreateMainWindow(shell)
  }
  // Finding the distribution is asynchronous, so the update object comes as a promise, while the
  // updater itself is passed as a function to load later.
  const create = async () =>
    createShellUpdate({
      distribution: await findDistribution({
        system: systemName,
        environment: stage.environment,
        isStorePackage: Boolean(process.mas || process.windowsStore),
      }),
      currentVersion: app.getVersion(),
      loadUpdater: () => loadUpdater(reopen),
      broadcast(event) {
        // Both windows are told, so the floating one hears of progress as well; either may be
        // null.
        for (const window of [windows.main, windows.floating]) {
          tellPage(window, SHELL_UPDATE_EVENT_CHANNEL, event)
        }
      },
    })
  let created: ReturnType<typeof create> | undefined
  // Keeps the promise and not its result: calls that arrive while the first is still creating the
  // object wait for that one, and no second object is made. All three channels must go through
  // here to share its state.
  const update = () => (created ??= create())

  channels.answer(SHELL_UPDATE_GET_STATUS, async () => (await update()).getShellUpdateStatus())
  channels.answer(SHELL_UPDATE_START, async (_event, feedUrl) => (await update()).runShellUpdate(feedUrl))
  channels.answer(SHELL_UPDATE_QUIT_AND_INSTALL, async () => (await update()).quitAndInstallShellUpdate())
}
