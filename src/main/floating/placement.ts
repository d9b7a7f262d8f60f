/** Puts the floating window on the displays that the machine has now. */
import { type BrowserWindow, screen } from 'electron'
import type { PipBounds } from '@shared/desktop/floatingWindow'
import { isMac } from '@shared/systemName'
import { defaultBounds, keepReachable } from './bounds'

/** The system moves a window once more while it leaves full screen. */
const AFTER_FULL_SCREEN_MS = 80

export const onSomeDisplay = (bounds: PipBounds): PipBounds =>
  keepReachable(
    bounds,
    screen.getAllDisplays().map(({ workArea }) => workArea),
    screen.getDisplayMatching(bounds).workArea,
  )

export const firstPlacement = (main: BrowserWindow | null): PipBounds =>
  defaultBounds((main ? screen.getDisplayMatching(main.getBounds()) : screen.getPrimaryDisplay()).workArea)

/** Only macOS has this second kind, which fills the screen without a space of its own. */
const isInSimpleFullScreen = (window: BrowserWindow): boolean => isMac && window.isSimpleFullScreen()

export const isInFullScreen = (window: BrowserWindow): boolean =>
  window.isFullScreen() || isInSimpleFullScreen(window)

export function applyBounds(window: BrowserWindow, bounds: PipBounds): void {
  const wasInFullScreen = isInFullScreen(window)
  window.setFullScreenable(false)
  if (isInSimpleFullScreen(window)) window.setSimpleFullScreen(false)
  if (window.isFullScreen()) window.setFullScreen(false)
  window.setBounds(bounds, false)
  if (!wasInFullScreen) return
  setTimeout(() => {
    if (window.isDestroyed()) return
    window.setBounds(bounds, false)
    window.moveTop()
  }, AFTER_FULL_SCREEN_MS)
}

/** Calls back whenever the displays have changed, for as long as the window lives. */
export function followDisplays(window: BrowserWindow, onChange: () => void): void {
  screen.on('display-removed', onChange)
  screen.on('display-metrics-changed', onChange)
  window.on('closed', () => {
    screen.off('display-removed', onChange)
    screen.off('display-metrics-changed', onChange)
  })
}
