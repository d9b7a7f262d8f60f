/**
 * Placement of Element Plus's own popovers, menus and selects: fixed to the window, on another side
 * where they don't fit, and clear of the edges.
 */
import type { CSSProperties } from 'vue'

const readHeight = (property: string): number =>
  parseFloat(getComputedStyle(document.documentElement).getPropertyValue(property)) || 0

/** Height of the title bar that the page draws in the desktop window; elsewhere 0. */
export const getTitleBarHeight = (): number => readHeight('--desktop-title-bar-height')

/** Height that the offer to open the app takes from the end of the page. */
export const getOpenAppBannerRoom = (): number => readHeight('--open-app-banner-room')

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
  maxHeight: 'calc(var(--rv-window-height) - 32px)',
  boxSizing: 'border-box',
  overflowY: 'auto',
  overflowX: 'hidden',
}
