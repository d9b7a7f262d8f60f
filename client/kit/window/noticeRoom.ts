/**
 * Marks what no passing notice may cover: heads with controls, banners, open menus, a notice's buttons. Of a head whose
 * middle is free or has only a clock, "controls" keeps the logo and the buttons clear.
 */
const KEPT_CLEAR = '[data-above-toasts=""], [data-above-toasts="controls"] :is(.product-logo, button)'

/** Marks a view in which people read what is being said, from its first child to its last one. */
const LIVE_TEXT = '[data-live-text]'

export interface Strip {
  top: number
  bottom: number
}

/** What is kept clear between these two edges of the window, without what holds one of `ignored` or is in it. */
export function findKeptClear(
  left: number,
  right: number,
  ignored: readonly Element[] = [],
  within: ParentNode = document,
): Strip[] {
  return [...within.querySelectorAll(KEPT_CLEAR)]
    .filter((one) => !ignored.some((other) => one.contains(other) || other.contains(one)))
    .map((one) => one.getBoundingClientRect())
    .filter((box) => box.left < right && box.right > left && box.height > 0)
}

/**
 * Where live text between these two edges is read: all of a text that is still short, and the newest part of one that
 * has begun to scroll. Counted in thirds of its view, so that a notice doesn't move with every line.
 */
export function findNewestText(left: number, right: number): Strip[] {
  return [...document.querySelectorAll(LIVE_TEXT)].flatMap((view) => {
    const box = view.getBoundingClientRect()
    const third = box.height / 3
    const thirdOf = (edge: Element): number =>
      Math.floor((edge.getBoundingClientRect().top - box.top) / third)
    const newest = thirdOf(view.lastElementChild!)
    const isInSight = newest >= 0 && newest < 3 && box.left < right && box.right > left
    if (!isInSight) return []
    const first = thirdOf(view.firstElementChild!) === 0 ? 0 : newest
    return { top: box.top + first * third, bottom: Math.round(box.top + (newest + 1) * third) }
  })
}

/** The first place from `top` on where a box of this height keeps its distance from all strips, if there is one. */
export function findRoom(
  strips: readonly Strip[],
  top: number,
  height: number,
  gap: number,
): number | undefined {
  let place = top
  const isInTheWay = (strip: Strip): boolean => strip.top < place + height + gap && strip.bottom + gap > place
  for (let strip = strips.find(isInTheWay); strip; strip = strips.find(isInTheWay)) place = strip.bottom + gap
  return place + height <= window.innerHeight ? place : undefined
}
