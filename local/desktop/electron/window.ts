/** The shell's windows. Each is an application window of the browser, without tabs or an address bar. */
import { EventEmitter } from 'node:events'
import type { BrowserWindow as ElectronWindow, BrowserWindowConstructorOptions, Rectangle } from 'electron'
import type { Browser, Target } from './browser'
import { isBrowserRunning, startBrowser, takeWindow } from './host'
import { screen } from './screen'
import type { Members } from './settings'
import { type Place, WebContents } from './webContents'
import { WindowFrame } from './windowFrame'

/**
 * Holds each window from its construction until end() takes it out. Popups find their opener here,
 * a lost session finds its window, and the set running empty is what announces the end of the last
 * window.
 */
const windows = new Set<BrowserWindow>()

/** Tells of the end of the last window. */
export const windowLife = new EventEmitter()

/** Electron writes the opacity first, where there is one. */
function colourOf(hex: string): { r: number; g: number; b: number; a: number } {
  // '#80ff0000' gives the parts 128, 255, 0 and 0: the last three are the colour, and the leading
  // 128 becomes an alpha of about 0.5. With three parts alpha is 1, and a string without hex pairs
  // gives opaque white.
  const parts = (hex.match(/[0-9a-f]{2}/gi) ?? []).map((part) => parseInt(part, 16))
  const [r = 255, g = 255, b = 255] = parts.slice(-3)
  return { r, g, b, a: parts.length > 3 ? parts[0]! / 255 : 1 }
}

/**
 * The opener's webContents decides on the popup. One whose opener isn't among the windows is
 * allowed.
 */
function judgePopup(browser: Browser, target: Target): void {
  const opener = [...windows].find(({ targetId }) => targetId === target.openerId)
  const { action, overrideBrowserWindowOptions } = opener?.webContents.judge() ?? { action: 'allow' as const }
  if (action === 'allow') {
    // The target exists already, so it is handed over as a settled place; without it the
    // constructor would take a further window.
    const child = BrowserWindow.adopt(Promise.resolve({ browser, target }), overrideBrowserWindowOptions)
    opener?.webContents.emit('did-create-window', child)
    void child.webContents.whenPlaced().then(() => browser.resume(target))
    return
  }
  // The opener waits until its window has begun to live. Nothing is requested for it, and it goes at once.
  const { pipe } = browser
  // The order matters: Fetch.enable without patterns pauses every request, so it has to be sent
  // before the target resumes.
  const steps = [
    pipe.send('Fetch.enable', {}, target.sessionId),
    browser.resume(target),
    pipe.send('Target.closeTarget', { targetId: target.targetId }),
  ]
  Promise.all(steps).catch(() => undefined) // it may be gone before it has answered
}

export const openBrowser = (): Promise<Browser> =>
  startBrowser(judgePopup).then((browser) => {
    // This is how a single window ends: destroy() only asks for the closing, and the lost session
    // then leads to end().
    browser.pipe.on('Target.detachedFromTarget', ({ sessionId }) => {
      for (const window of windows) if (window.sessionId === sessionId) window.end()
    })
    // Goes through a copy, because end() removes windows from the set. It also reaches windows
    // that have no session yet.
    void browser.exited.then(() => [...windows].forEach((window) => window.end()))
    return browser
  })

async function place(): Promise<Place> {
  if (!isBrowserRunning()) await openBrowser()
  return takeWindow()
}

export class BrowserWindow
  extends EventEmitter
  implements
    Members<
      ElectronWindow,
      | 'loadURL'
      | 'reload'
      | 'show'
      | 'focus'
      | 'restore'
      | 'isMinimized'
      | 'isVisible'
      | 'isFocused'
      | 'getBounds'
      | 'setBounds'
      | 'isFullScreen'
      | 'setFullScreen'
      | 'isSimpleFullScreen'
      | 'setSimpleFullScreen'
      | 'setFullScreenable'
      | 'getNativeWindowHandle'
      | 'isDestroyed'
      | 'close'
      | 'destroy'
      | 'moveTop'
      | 'setBackgroundColor'
      | 'setTitleBarOverlay'
      | 'setAlwaysOnTop'
      | 'isAlwaysOnTop'
      | 'setVisibleOnAllWorkspaces'
    >
{
  readonly webContents: WebContents
  targetId: string | undefined
  sessionId: string | undefined
  private readonly frame: WindowFrame
  private hasEnded = false
  private hasFocus = false
  private isOnTop = false

  static getAllWindows(): BrowserWindow[] {
    return [...windows]
  }

  static adopt(found: Promise<Place>, options: BrowserWindowConstructorOptions = {}): BrowserWindow {
    return new BrowserWindow(options, found)
  }

  /**
   * Returns before the browser has a window. Whatever needs one waits for the promise, while state
   * and bounds can be read at once.
   */
  constructor(options: BrowserWindowConstructorOptions = {}, found: Promise<Place> = place()) {
    super()
    options.parent?.once('closed', () => this.destroy())
    windows.add(this)
    // The ids are set before `known` resolves, so whoever waits for it finds them in place.
    const known = found.then((it) => {
      this.targetId = it.target.targetId
      this.sessionId = it.target.sessionId
      return it
    })
    this.webContents = new WebContents(known, options.webPreferences?.preload)
    this.webContents.mayClose = () => this.askToClose()
    this.webContents.once('did-finish-load', () => this.emit('ready-to-show'))
    if (options.backgroundColor) this.setBackgroundColor(options.backgroundColor)
    this.webContents.on('focus', () => this.hearFocus(true)).on('blur', () => this.hearFocus(false))
    this.webContents.on('pointer', (isInside: boolean) => screen.hearPointer(this, isInside))

    const { x, y, width = 800, height = 600, titleBarStyle, frame = true } = options
    // Any titleBarStyle counts, even beside a frame; width and height then measure the page
    // instead of the outer window.
    const isWholePage = titleBarStyle !== undefined || !frame
    this.frame = new WindowFrame(known, { x: 0, y: 0, width, height }, isWholePage, (name) => this.emit(name))
    // { width: 1000 } asks for 1000 by 600 and leaves the position to the browser, as the frame
    // sends one only when x is given.
    if (options.width) this.setBounds({ width, height, ...(x !== undefined && { x, y }) })
  }

  loadURL(url: string): Promise<void> {
    return this.webContents.loadURL(url)
  }

  reload(): void {
    this.run(() => this.webContents.command('Page.reload'))
  }

  show(): void {
    this.run(async () => {
      // Only a minimized window changes to normal, so a full-screen one stays as it is. The page
      // comes to the front after the queued frame steps are done.
      this.frame.setState('normal', 'minimized')
      await this.frame.settled()
      await this.webContents.command('Page.bringToFront')
    })
  }

  focus(): void {
    this.show()
  }

  restore(): void {
    this.show()
  }

  isMinimized(): boolean {
    return this.frame.state === 'minimized'
  }

  /** A browser has no hidden windows. */
  isVisible(): boolean {
    return !this.isMinimized()
  }

  isFocused(): boolean {
    return this.hasFocus
  }

  getBounds(): Rectangle {
    // A copy, so that a caller can't change the frame's own bounds.
    return { ...this.frame.bounds }
  }

  setBounds(bounds: Partial<Rectangle>): void {
    this.frame.setBounds(bounds)
  }

  isFullScreen(): boolean {
    return this.frame.state === 'fullscreen'
  }

  setFullScreen(isOn: boolean): void {
    // isFullScreen() follows only once the frame has read the new state back from the browser.
    this.frame.setState(isOn ? 'fullscreen' : 'normal')
  }

  /** The browser knows one kind of full screen, and lets every window have it. */
  isSimpleFullScreen(): boolean {
    return false
  }

  setSimpleFullScreen(): void {}
  setFullScreenable(): void {}

  /** No handle of the system, but one of the same shape. */
  getNativeWindowHandle(): Buffer {
    const handle = Buffer.alloc(8)
    // The id fills the first four bytes, lowest first, and the rest stay zero: id 3 gives 03 00 00
    // 00 00 00 00 00.
    handle.writeUInt32LE(this.webContents.id)
    return handle
  }

  isDestroyed(): boolean {
    return this.hasEnded
  }

  close(): void {
    this.requestClose()
  }

  /** False when the shell holds the window. */
  requestClose(): boolean {
    // A window that has ended counts as closed and emits no further 'close'.
    if (!this.hasEnded && !this.askToClose()) return false
    this.destroy()
    return true
  }

  /**
   * Asks no listener, unlike requestClose(). The window counts as alive until end() runs, and a
   * call before it is placed waits for that.
   */
  destroy(): void {
    if (this.hasEnded) return
    this.run(async () => {
      const { browser, target } = await this.webContents.whenPlaced()
      await browser.pipe.send('Target.closeTarget', { targetId: target.targetId })
    })
  }

  moveTop(): void {
    this.show()
  }

  setBackgroundColor(colour: string): void {
    const color = colourOf(colour)
    this.run(() => this.webContents.command('Emulation.setDefaultBackgroundColorOverride', { color }))
  }

  /** The browser draws its own frame. */
  setTitleBarOverlay(): void {}

  /** Remembered only: no browser offers it. */
  setAlwaysOnTop(isOnTop: boolean): void {
    this.isOnTop = isOnTop
  }

  isAlwaysOnTop(): boolean {
    return this.isOnTop
  }

  setVisibleOnAllWorkspaces(): void {}

  /** The window is gone. */
  end(): void {
    // A lost session and the browser's exit may both report the same window; 'closed' is still
    // emitted once.
    if (this.hasEnded) return
    this.hasEnded = true
    windows.delete(this)
    this.frame.end()
    screen.hearPointer(this, false)
    this.webContents.end()
    this.emit('closed')
    // Checked after 'closed', so a listener that opens a new window there keeps 'all-closed' from
    // being emitted.
    if (windows.size === 0) windowLife.emit('all-closed')
  }

  private askToClose(): boolean {
    let isHeld = false
    // Listeners run within emit(), so preventDefault() counts only when called before they return,
    // not after an await.
    this.emit('close', { preventDefault: () => (isHeld = true) })
    return !isHeld
  }

  private hearFocus(hasFocus: boolean): void {
    // Repeated reports of the same state emit nothing.
    if (hasFocus === this.hasFocus) return
    this.hasFocus = hasFocus
    this.emit(hasFocus ? 'focus' : 'blur')
  }

  private run(work: () => Promise<unknown>): void {
    work().catch((error: unknown) => {
      // Commands still under way when the window ends may fail; those failures are dropped
      // silently.
      if (!this.hasEnded) console.warn('[desktop]', error)
    })
  }
}
