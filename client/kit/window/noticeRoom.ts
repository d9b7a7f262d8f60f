/**
 * Marks what no passing notice may cover: heads with controls, banners, open menus, a notice's buttons. Of a head
 * with a clock in its middle, "controls" keeps only the logo and the buttons clear.
 */
const KEPT_CLEAR = '[data-above-toasts=""], [data-above-toasts="controls"] :is(.product-logo, button)'

export interface Strip {
  top: number
  bottom: number
}

/** What is kept clear between these two edges of the window, without what holds one of `ignored` or is in it. */
export function findKeptClear(left: number, right: number, ignored: readonly Element[] = []): Strip[] {
  return [...document.querySelectorAll(KEPT_CLEAR)]
    .filter((one) => !ignored.some((other) => one.contains(other) || other.contains(one)))
    .map((one) => one.getBoundingClientRect())
    .filter((box) => box.left < right && box.right > left && box.height > 0)
}

/**
 * The first place from `top` on where a box of this height keeps its distance from all strips. A window without one
 * gives `top` itself: a notice that covers something is better than one that nobody sees.
 */
export function findRoom(strips: readonly Strip[], top: number, height: number, gap: number): number {
  let place = top
  const isInTheWay = (strip: Strip): boolean => strip.top < place + height + gap && strip.bottom + gap > place
  for (let strip = strips.find(isInTheWay); strip; strip = strips.find(isInTheWay)) place = strip.bottom + gap
  return place + height <= window.innerHeight ? place : top
}
