/**
 * Placement of Element Plus's own popovers, menus and selects: fixed to the window, on another side
 * where they don't fit, and clear of the edges.
 */
import type { CSSProperties } from 'vue'

/** Height of the title bar that the page draws in the desktop window; elsewhere 0. */
export function getTitleBarHeight(): number {
  const value = getComputedStyle(document.documentElement).getPropertyValue('--desktop-title-bar-height')
  return parseFloat(value) || 0
}

/** The top is read anew each time: the title bar may come after the popover was made. */
export const titleBarAwarePadding = (clearance: number) => ({
  get top() {
    return getTitleBarHeight() + clearance
  },
  bottom: clearance,
  left: clearance,
  right: clearance,
})

export const FIXED_POPPER_STYLE: CSSProperties = {
  minWidth: '0',
  maxWidth: 'calc(100vw - 32px)',
  maxHeight: 'calc(100dvh - 32px)',
  boxSizing: 'border-box',
  overflowY: 'auto',
  overflowX: 'hidden',
}
