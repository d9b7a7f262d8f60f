/** A page marks with this attribute what no passing notice may cover: heads with controls, banners, a notice's buttons. */
const KEPT_CLEAR = '[data-above-toasts]'

export interface Strip {
  top: number
  bottom: number
}

/** What is kept clear between these two edges of the window, without what holds one of `ignored`. */
export function findKeptClear(left: number, right: number, ignored: readonly Element[] = []): Strip[] {
  return Array.from(document.querySelectorAll(KEPT_CLEAR), (one) => {
    const box = one.getBoundingClientRect()
    const isInTheWay = box.left < right && box.right > left && !ignored.some((inside) => one.contains(inside))
    return isInTheWay && box.height > 0 ? [box] : []
  }).flat()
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
