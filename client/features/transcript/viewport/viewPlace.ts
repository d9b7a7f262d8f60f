/** Where the view itself stands in the page. A notice that appears above it pushes it down, and it gets shorter. */
import { isUpsideDown } from './readingAnchor'

/** Animations don't count: what they move comes to rest where the page has its place. */
function startOf(view: HTMLElement): number {
  let top = 0
  for (let at: Element | null = view; at instanceof HTMLElement; at = at.offsetParent) top += at.offsetTop
  return isUpsideDown(view) ? -top - view.offsetHeight : top
}

/** Answers how far the view's start has moved since the last call. Another width is another layout. */
export function watchViewPlace(view: HTMLElement): () => number {
  let [start, width] = [startOf(view), view.offsetWidth]
  return () => {
    const [startBefore, widthBefore] = [start, width]
    start = startOf(view)
    width = view.offsetWidth
    return width === widthBefore ? start - startBefore : 0
  }
}
