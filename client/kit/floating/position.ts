/** Keeps a box beside its element, with Floating UI. Loaded after the first screen. */
import { autoUpdate, computePosition, flip, offset, platform, type Rect, shift } from '@floating-ui/dom'
import { findKeptClear, findRoom } from '../window/noticeRoom'
import type { Placement } from './place'
import { getOpenAppBannerRoom, getTitleBarHeight } from './poppers'

export interface PositionOptions {
  placement: Placement
  /** Distance from the element, and the least one from the edges, in px. */
  gap: number
  margin: number
  /** Looks at the element in every frame. */
  everyFrame?: boolean
  /** Comes by itself, and covers neither controls nor banners. */
  isNotice?: boolean
}
export interface Position {
  left: number
  top: number
}

/** The window without the title bar, the offer to open the app, and a strip beside the page. */
function pageArea(): Rect {
  const { x, width } = document.body.getBoundingClientRect()
  const y = getTitleBarHeight()
  return { x, y, width, height: document.documentElement.clientHeight - y - getOpenAppBannerRoom() }
}

export async function findPosition(
  anchor: Element,
  box: HTMLElement,
  { placement, gap, margin, isNotice }: PositionOptions,
  area = pageArea(),
): Promise<Position> {
  const limits = { boundary: [], rootBoundary: area, padding: margin }
  const { x, y } = await computePosition(anchor, box, {
    strategy: 'fixed',
    placement,
    middleware: [
      offset(gap),
      flip({ ...limits, crossAxis: false, flipAlignment: false }),
      shift({ ...limits, crossAxis: true }),
    ],
    // The box is drawn elsewhere in the page, so only its element knows the direction of the text.
    platform: { ...platform, isRTL: () => getComputedStyle(anchor).direction === 'rtl' },
  })
  const keptClear = isNotice ? findKeptClear(x, x + box.offsetWidth, [anchor, box]) : []
  return { left: Math.round(x), top: Math.round(findRoom(keptClear, y, box.offsetHeight, margin) ?? y) }
}

/** Reports the position now and whenever something moves or changes size. Returns the way to stop. */
export function followAnchor(
  anchor: Element,
  box: HTMLElement,
  options: PositionOptions,
  report: (position: Position) => void,
): () => void {
  const following = new AbortController()
  const { signal } = following
  async function update(): Promise<void> {
    if (!anchor.isConnected) return
    const position = await findPosition(anchor, box, options)
    if (!signal.aborted) report(position)
  }
  // While a dialog slides in, "fixed" counts from the dialog; afterwards from the window again.
  function onMotionEnd({ target }: Event): void {
    if (target instanceof Node && target.contains(anchor)) void update()
  }
  for (const event of ['transitionend', 'animationend']) {
    document.addEventListener(event, onMotionEnd, { capture: true, signal })
  }
  const stop = autoUpdate(anchor, box, update, { animationFrame: options.everyFrame })
  // What opens is in the page before it stands in its place.
  const attributeFilter = ['data-unplaced']
  const banners = new MutationObserver(update)
  if (options.isNotice) banners.observe(document.body, { childList: true, subtree: true, attributeFilter })
  return () => {
    banners.disconnect()
    following.abort()
    stop()
  }
}
