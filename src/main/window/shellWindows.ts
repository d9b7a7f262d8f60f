import type { BrowserWindow } from 'electron'
import type { Channel } from '@shared/shellCalls'

/** The windows that show the client. They alone hold the bridge and may call the shell. */
export interface ShellWindows {
  main: BrowserWindow | null
  floating: BrowserWindow | null
}

/** Reads as null once a window is gone, whoever forgot to clear it. */
export function createShellWindows(): ShellWindows {
  let main: BrowserWindow | null = null
  let floating: BrowserWindow | null = null
  const live = (window: BrowserWindow | null): BrowserWindow | null =>
    window && !window.isDestroyed() ? window : null
  return {
    get main() {
      return live(main)
    },
    set main(window) {
      main = window
    },
    get floating() {
      return live(floating)
    },
    set floating(window) {
      floating = window
    },
  }
}

/** Tells a page something that the bridge's `on…` member of this channel hears. */
export function tellPage<Payload extends unknown[]>(
  window: BrowserWindow | null,
  channel: Channel<(callback: (...payload: Payload) => void) => unknown>,
  ...payload: NoInfer<Payload>
): void {
  if (!window || window.isDestroyed() || window.webContents.isDestroyed()) return
  window.webContents.send(channel, ...payload)
}
