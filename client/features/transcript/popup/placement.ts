/**
 * Works out where a popup's top left corner goes: under its trigger or beside it, then pushed back
 * until it keeps its margin from the window's edges and the title bar.
 */
export type PopupSide = 'below-start' | 'below-end' | 'left' | 'right'

const GAP_PX = 8
const MARGIN_PX = 16

interface Box {
  readonly left: number
  readonly right: number
  readonly top: number
  readonly bottom: number
}

interface Size {
  readonly width: number
  readonly height: number
}

const clamp = (value: number, low: number, high: number): number => Math.max(low, Math.min(value, high))

/** The popup's corner beside its trigger, kept inside the window and below the title bar. */
export function placePopup(
  side: PopupSide,
  trigger: Box,
  popup: Size,
  area: Size & { readonly titleBar: number; readonly isRtl: boolean },
): { left: number; top: number } {
  const isBelow = side === 'below-start' || side === 'below-end'
  const isAtLeft = side === 'left' || (side === 'below-start') !== area.isRtl
  // Below the trigger, start means the left edges line up, or the right ones in right-to-left
  // text.
  const left = isBelow
    ? isAtLeft
      ? trigger.left
      : trigger.right - popup.width
    : side === 'left'
      ? trigger.left - GAP_PX - popup.width
      : trigger.right + GAP_PX
  // In an 800 px wide window a 300 px popup can start between 16 and 484. The inner maximum keeps
  // the range valid for a popup larger than the window, which then starts at the margin.
  return {
    left: clamp(left, MARGIN_PX, Math.max(MARGIN_PX, area.width - MARGIN_PX - popup.width)),
    top: clamp(
      isBelow ? trigger.bottom + GAP_PX : trigger.top,
      area.titleBar + MARGIN_PX,
      Math.max(area.titleBar + MARGIN_PX, area.height - MARGIN_PX - popup.height),
    ),
  }
}
