/** The window that shows subtitles above all others. It loads the client too, which then draws only those. */
import { BrowserWindow, type BrowserWindowConstructorOptions } from 'electron'
import { DEFAULT_PIP_STATE, PIP_MIN_SIZE, type PipBounds } from '@shared/desktop/floatingWindow'
import {
  MAC_PIP_STATE_CHANGED_CHANNEL,
  MAC_PIP_VISIBILITY_CHANGED_CHANNEL,
  PIP_QUERY_KEY,
  PIP_QUERY_VALUE,
} from '@shared/macPipShared'
import { PRODUCT_NAME } from '@shared/productName'
import { isMac, isWindows } from '@shared/systemName'
import type { Shell } from '../shell'
import { withQuery } from '../stage/appUrl'
import { keepOnTop } from '../window/keepOnTop'
import { clientPageOptions } from '../window/mainWindow'
import { ruleNewWindows } from '../window/newWindows'
import { tellPage } from '../window/shellWindows'
import { filterShortcuts } from '../window/shortcuts'
import { parseBounds } from './bounds'
import { reportInteraction } from './interaction'
import { applyBounds, firstPlacement, followDisplays, isInFullScreen, onSomeDisplay } from './placement'
import { createSavedBounds } from './savedBounds'
import { normalizePipState } from './state'
import { createZOrderHelper } from './zOrderHelper'

const windowOptions = (bounds: PipBounds): BrowserWindowConstructorOptions => ({
  ...bounds,
  minWidth: PIP_MIN_SIZE.width,
  minHeight: PIP_MIN_SIZE.height,
  title: `${PRODUCT_NAME} PiP`,
  show: false,
  frame: false,
  transparent: true,
  backgroundColor: '#00000000',
  hasShadow: false,
  fullscreenable: false,
  maximizable: false,
  // The page has handles of its own: the system's don't work on a see-through window.
  resizable: false,
  movable: true,
  skipTaskbar: true,
  // Its buttons are pressed while another application has the focus.
  acceptFirstMouse: true,
  webPreferences: clientPageOptions(),
})

export function createFloatingWindow(
  { windows, stage }: Pick<Shell, 'windows' | 'stage'>,
  boundsFile: string,
) {
  const saved = createSavedBounds(boundsFile)
  const zOrder = createZOrderHelper()
  // Outlives the window: it is kept when the window closes, and getState() answers with it even
  // when none is open.
  let state = DEFAULT_PIP_STATE

  // The saved place comes first, else the default on the main window's display. Either is checked
  // against the present displays, which may have changed since it was saved.
  const placement = (): PipBounds => onSomeDisplay(saved.read() ?? firstPlacement(windows.main))
  const pushState = (): void => tellPage(windows.floating, MAC_PIP_STATE_CHANGED_CHANNEL, state)

  function tellVisibility(open: boolean): void {
    for (const window of [windows.main, windows.floating]) {
      tellPage(window, MAC_PIP_VISIBILITY_CHANGED_CHANNEL, { open })
    }
  }

  // Serves the first showing and a repeated open() alike, so an open window returns to its saved
  // place.
  function show(window: BrowserWindow): void {
    applyBounds(window, placement())
    window.show()
    zOrder.start(window)
    tellVisibility(true)
  }

  function followLife(window: BrowserWindow): void {
    window.once('ready-to-show', () => {
      show(window)
      reportInteraction(window)
    })
    // Undoes full screen at once. The saved place is used because the window's own bounds are now
    // those of the full screen.
    window.on('enter-full-screen', () => applyBounds(window, placement()))
    // Starts from the present bounds, not the saved ones, since dragging the window does not by
    // itself write to the file.
    followDisplays(window, () => applyBounds(window, onSomeDisplay(window.getBounds())))
    window.on('close', () => {
      if (!isInFullScreen(window)) saved.save(onSomeDisplay(window.getBounds()))
    })
    // Passes the check below after close(), which empties windows.floating before it closes the
    // window.
    window.on('closed', () => {
      // A new window may have been opened while this one was going.
      if (windows.floating) return
      zOrder.stop()
      tellVisibility(false)
    })
    // Runs after a reload as well, so a page that starts afresh gets the current state without
    // asking.
    window.webContents.on('did-finish-load', pushState)
    // Without its page it would be an invisible window that takes clicks and can't be closed.
    window.webContents.on('render-process-gone', () => window.close())
  }

  function pageAddress(): string {
    // The client's present address is kept and only the query differs: desktopWindow=other becomes
    // desktopWindow=mac-pip. A page outside the app's origin is not used, and the app's own
    // address takes its place.
    const shown = windows.main?.webContents.getURL() ?? ''
    return withQuery(stage.isAppOrigin(shown) ? shown : stage.appUrl(), { [PIP_QUERY_KEY]: PIP_QUERY_VALUE })
  }

  async function create(): Promise<boolean> {
    const bounds = placement()
    saved.save(bounds)
    const window = new BrowserWindow(windowOptions(bounds))
    // Set before loading starts, so that close(), sync() and setBounds() reach the window during
    // the load, and so that the comparisons below can tell whether it is still the current one.
    windows.floating = window
    keepOnTop(window, true)
    filterShortcuts(window, stage.switchEnabled)
    ruleNewWindows(window, stage)
    followLife(window)
    try {
      await window.loadURL(pageAddress())
    } catch (error) {
      // Closing a window that still loads fails the load, and is no failure.
      if (windows.floating !== window) return false
      close()
      throw error
    }
    // The load may succeed although the window was closed or replaced meanwhile; the caller then
    // gets false.
    return windows.floating === window
  }

  // The field must be emptied before window.close(). Otherwise the closed listener would take the
  // old window for a new one and return without telling the main page that the subtitles are gone.
  function close(): boolean {
    const window = windows.floating
    if (!window) return false
    windows.floating = null
    zOrder.stop()
    window.close()
    return true
  }

  return {
    close,
    isOpen: (): boolean => windows.floating !== null,
    getState: () => state,
    getBounds: (): PipBounds | null => windows.floating?.getBounds() ?? saved.read(),

    async open(given: unknown): Promise<boolean> {
      if (!isMac && !isWindows) return false
      state = normalizePipState(given)
      if (!windows.floating) return create()
      show(windows.floating)
      pushState()
      return true
    },

    sync(given: unknown): boolean {
      // Input that is no usable state normalizes to one without an active translation, so it
      // closes the window: sync(null) acts like the end of the task.
      state = normalizePipState(given)
      if (!state.translationActive) return close()
      pushState()
      return windows.floating !== null
    },

    // Returns the bounds that were really applied, which may differ from those asked for: too
    // small a size is raised to the minimum, and a place out of reach is moved onto a display.
    // Null means that no window is open.
    setBounds(given: unknown): PipBounds | null {
      const window = windows.floating
      if (!window) return null
      const bounds = onSomeDisplay(parseBounds(given) ?? window.getBounds())
      applyBounds(window, bounds)
      // Between displays of different scale, Windows takes the size only at the second time.
      window.setBounds(bounds, false)
      // Resizing calls this many times a second, so the write is put off until the calls pause.
      saved.saveSoon(bounds)
      return bounds
    },
  }
}
