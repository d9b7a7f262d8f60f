/** One display: the one that the windows' pages say they are on. */
import { EventEmitter } from 'node:events'
import type { Display, Point, Rectangle, Screen as ElectronScreen } from 'electron'
import type { Members } from './settings'

/** A browser tells of the pointer only while it is over a page. */
const NOWHERE: Point = { x: -100_000, y: -100_000 }

class Screen
  extends EventEmitter
  implements
    Members<
      ElectronScreen,
      'getAllDisplays' | 'getPrimaryDisplay' | 'getDisplayMatching' | 'getCursorScreenPoint'
    >
{
  /**
   * Holds until a page reports another one. The display's whole bounds are given as the same
   * rectangle.
   */
  private workArea: Rectangle = { x: 0, y: 0, width: 1920, height: 1080 }
  private pointedAt: { getBounds(): Rectangle } | null = null

  getPrimaryDisplay(): Display {
    return { id: 0, bounds: this.workArea, workArea: this.workArea } as Display
  }

  getAllDisplays(): Display[] {
    return [this.getPrimaryDisplay()]
  }

  getDisplayMatching(): Display {
    return this.getPrimaryDisplay()
  }

  /**
   * The middle of the window under the pointer stands for the pointer: a window at x 100 that is
   * 800 wide gives x 500.
   */
  getCursorScreenPoint(): Point {
    if (!this.pointedAt) return NOWHERE
    const { x, y, width, height } = this.pointedAt.getBounds()
    return { x: x + width / 2, y: y + height / 2 }
  }

  hearWorkArea(workArea: Rectangle): void {
    // Pages may report the same area again; listeners are told of changes alone.
    if (JSON.stringify(workArea) === JSON.stringify(this.workArea)) return
    this.workArea = workArea
    this.emit('display-metrics-changed', {}, this.getPrimaryDisplay(), ['workArea'])
  }

  hearPointer(window: { getBounds(): Rectangle }, isInside: boolean): void {
    // When the pointer goes from one window to another, the new one may report first. The late
    // leave of the old one must then not clear it.
    if (isInside) this.pointedAt = window
    else if (this.pointedAt === window) this.pointedAt = null
  }
}

export const screen = new Screen()
