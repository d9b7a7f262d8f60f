import { app, type BrowserWindow } from 'electron'
import { isMac } from '@shared/systemName'

/** On macOS also above full-screen applications, on every space. */
export function keepOnTop(window: BrowserWindow, isOnTop: boolean): void {
  if (isMac) window.setVisibleOnAllWorkspaces(isOnTop, { visibleOnFullScreen: isOnTop })
  if (isMac && isOnTop) window.setAlwaysOnTop(true, 'screen-saver', 1)
  else window.setAlwaysOnTop(isOnTop)
  if (!isOnTop) return
  window.moveTop()
  // To join full-screen spaces, Electron has taken the application out of the Dock.
  if (isMac) app.dock?.show().catch((error: unknown) => console.warn('[shell] The Dock icon is gone:', error))
}
