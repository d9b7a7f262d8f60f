/** A page marks with this attribute what no passing notice may cover: its header, its banners, a notice's buttons. */
const KEPT_CLEAR = '[data-above-toasts]'

export interface Columns {
  left: number
  right: number
}

/** The lower edge of all that is kept clear in these columns, in the window, without what holds one of `ignored`. */
export function findKeptClear({ left, right }: Columns, ignored: readonly Element[] = []): number {
  const bottoms = Array.from(document.querySelectorAll(KEPT_CLEAR), (one) => {
    const box = one.getBoundingClientRect()
    return box.left < right && box.right > left && !ignored.some((inside) => one.contains(inside))
      ? box.bottom
      : 0
  })
  return Math.max(0, ...bottoms)
}
