/** A page number, or a jump over the pages that are not shown. */
export type PagerItem = { page: number; isJump: boolean }

/** What the pager shows: the first and the last page, and as many around the current one as fit. */
export function pagerItems(current: number, pageCount: number, slots: number): PagerItem[] {
  const number = (page: number): PagerItem => ({ page, isJump: false })
  const range = (from: number, to: number): PagerItem[] =>
    Array.from({ length: Math.max(0, to - from + 1) }, (_, at) => number(from + at))
  if (pageCount <= slots) return range(1, pageCount)

  const half = (slots - 1) / 2
  const step = slots - 2
  const hidesBefore = current > slots - half
  const hidesAfter = current < pageCount - half
  let [from, to] = [2, slots - 1]
  if (hidesBefore && hidesAfter) {
    from = current - Math.floor(slots / 2) + 1
    to = current + Math.floor(slots / 2) - 1
  } else if (hidesBefore) {
    ;[from, to] = [pageCount - step, pageCount - 1]
  }
  return [
    number(1),
    ...(hidesBefore ? [{ page: Math.max(1, current - step), isJump: true }] : []),
    ...range(from, to),
    ...(hidesAfter ? [{ page: Math.min(pageCount, current + step), isJump: true }] : []),
    number(pageCount),
  ]
}
