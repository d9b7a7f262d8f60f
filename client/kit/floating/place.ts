/** Where a box stands beside the element that it belongs to. */
export type Side = 'top' | 'bottom' | 'left' | 'right'
/** The side of the element, then where the box lines up with it; without that, in the middle. */
export type Placement = Side | `${Side}-start` | `${Side}-end`

export interface Box {
  readonly left: number
  readonly top: number
  readonly width: number
  readonly height: number
}

export interface Room {
  readonly width: number
  readonly height: number
  /** The title bar, which nothing may cover. */
  readonly top: number
  /** Least distance to the edges. */
  readonly margin: number
  readonly isRtl: boolean
}

const OPPOSITE: Record<Side, Side> = { top: 'bottom', bottom: 'top', left: 'right', right: 'left' }

/** A box too large for its room stands at the start of it. */
const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(value, high))

export function placeBox(
  placement: Placement,
  anchor: Box,
  box: Pick<Box, 'width' | 'height'>,
  gap: number,
  room: Room,
): { left: number; top: number } {
  const [wanted, alignment] = placement.split('-') as [Side, 'start' | 'end' | undefined]
  const free: Record<Side, number> = {
    top: anchor.top - room.top,
    bottom: room.height - anchor.top - anchor.height,
    left: anchor.left,
    right: room.width - anchor.left - anchor.width,
  }
  const isStacked = wanted === 'top' || wanted === 'bottom'
  const needed = (isStacked ? box.height : box.width) + gap + room.margin
  const side = free[wanted] < needed && free[OPPOSITE[wanted]] > free[wanted] ? OPPOSITE[wanted] : wanted

  const align = (start: number, length: number, own: number, isReversed: boolean): number => {
    if (!alignment) return start + (length - own) / 2
    return (alignment === 'start') === isReversed ? start + length - own : start
  }
  const left = isStacked
    ? align(anchor.left, anchor.width, box.width, room.isRtl)
    : side === 'left'
      ? anchor.left - gap - box.width
      : anchor.left + anchor.width + gap
  const top = !isStacked
    ? align(anchor.top, anchor.height, box.height, false)
    : side === 'top'
      ? anchor.top - gap - box.height
      : anchor.top + anchor.height + gap
  return {
    left: clamp(left, room.margin, room.width - room.margin - box.width),
    top: clamp(top, room.top + room.margin, room.height - room.margin - box.height),
  }
}
