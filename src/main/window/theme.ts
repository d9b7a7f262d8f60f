/*
 * Picks one of two palettes by Electron's current light or dark state and paints an existing
 * window with it.
 */
import { type BrowserWindow, nativeTheme, type TitleBarOverlayOptions } from 'electron'
import { isWindows } from '@shared/systemName'

const LIGHT = { background: '#ffffff', caption: '#fbfbfb', symbols: '#424242' }
const DARK = { background: '#212121', caption: '#212121', symbols: '#f5f5f5' }

/**
 * A function, so that each call reads the state afresh. Colours already set on a window stay until
 * `applyMainWindowTheme` runs again.
 */
const colours = () => (nativeTheme.shouldUseDarkColors ? DARK : LIGHT)

export const windowBackground = (): string => colours().background

/** Colours of the strip in which Windows draws its window buttons. */
export const captionOverlay = (): TitleBarOverlayOptions => ({
  color: colours().caption,
  symbolColor: colours().symbols,
})

export function applyMainWindowTheme(window: BrowserWindow | null): void {
  if (!window) return
  window.setBackgroundColor(windowBackground())
  // macOS windows lack this method, so the call needs the test.
  if (isWindows) window.setTitleBarOverlay(captionOverlay())
}
