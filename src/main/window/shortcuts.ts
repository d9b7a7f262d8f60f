import type { BrowserWindow, Input } from 'electron'
import { isMac } from '@shared/systemName'

/** Reloading ends a running translation, and the developer tools are no place for users. */
export function isBlockedShortcut({ type, key, code, control, meta, shift, alt }: Input): boolean {
  if (type !== 'keyDown') return false
  // Layouts of other scripts, and Option on macOS, give other letters; then shortcuts go by the key's place.
  const name = (/^[a-z]$/i.test(key) ? key : code.replace(/^Key/, '')).toLowerCase()
  if (name === 'f5' || name === 'f12') return true
  if (!(isMac ? meta : control)) return false
  return name === 'r' || (name === 'i' && (isMac ? alt : shift))
}

export function filterShortcuts(window: BrowserWindow, isDevelopment: boolean): void {
  window.webContents.on('before-input-event', (event, input) => {
    if (!isDevelopment && isBlockedShortcut(input)) event.preventDefault()
  })
}
