/** Place, size and state of a window. Electron knows them at once; a browser must be asked, again and again. */
import type { Rectangle } from 'electron'
import type { Protocol } from './protocol'
import type { Place } from './webContents'

type State = Protocol.Browser.WindowState

const POLL_INTERVAL_MS = 250

export class WindowFrame {
  state: State = 'normal'
  private steps: Promise<unknown>
  private waitingSteps = 0
  private readonly timer = setInterval(
    () => this.waitingSteps || this.enqueue(() => this.read()),
    POLL_INTERVAL_MS,
  )

  /** Without a title bar of the system (`isWholePage`), the size is that of the page. */
  constructor(
    private readonly place: Promise<Place>,
    public bounds: Rectangle,
    private readonly isWholePage: boolean,
    private readonly tell: (event: 'enter-full-screen' | 'leave-full-screen') => void,
  ) {
    this.steps = place.catch(() => undefined) // its page reports a window that didn't open
    this.timer.unref()
  }

  setBounds(wanted: Partial<Rectangle>): void {
    this.bounds = { ...this.bounds, ...wanted }
    const { x, y, width, height } = this.bounds
    this.enqueue(async () => {
      const { pipe, windowId } = await this.find()
      const position = wanted.x === undefined ? {} : { left: x, top: y }
      const size = this.isWholePage ? {} : { width, height }
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: { ...position, ...size } })
      if (this.isWholePage) await pipe.send('Browser.setContentsSize', { windowId, width, height })
    })
  }

  /** Changes the state, where the window is in the one that is named last. */
  setState(windowState: State, from?: State): void {
    this.enqueue(async () => {
      const { pipe, windowId, bounds } = await this.find()
      if (from && bounds.windowState !== from) return
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
      await this.read()
    })
  }

  /** Settles when all that was asked for has been done. */
  settled(): Promise<unknown> {
    return this.steps
  }

  end(): void {
    clearInterval(this.timer)
  }

  private async read(): Promise<void> {
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = (await this.find()).bounds
    // What has been set meanwhile is newer than what was read.
    if (this.waitingSteps === 1) {
      this.bounds = { ...this.bounds, x: left, y: top, ...(!this.isWholePage && { width, height }) }
    }
    const before = this.state
    this.state = windowState
    if (before === windowState) return
    if (windowState === 'fullscreen') this.tell('enter-full-screen')
    if (before === 'fullscreen') this.tell('leave-full-screen')
  }

  private async find() {
    const { browser, target } = await this.place
    const found = await browser.pipe.send('Browser.getWindowForTarget', { targetId: target.targetId })
    return { pipe: browser.pipe, ...found }
  }

  private enqueue(step: () => Promise<void>): void {
    this.waitingSteps += 1
    this.steps = this.steps
      .then(step)
      .catch(() => undefined) // the window has gone, or is in a state that has no size
      .finally(() => (this.waitingSteps -= 1))
  }
}
