/**
 * Placement of Element Plus's own popovers, menus and selects: fixed to the window, on another side
 * where they don't fit, and clear of the edges.
 */
import type { CSSProperties } from 'vue'

const MARGIN_PX = 16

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

export function createFixedPopperOptions({ flip = true } = {}) {
  const padding = titleBarAwarePadding(MARGIN_PX)
  return {
    strategy: 'fixed' as const,
    modifiers: [
      { name: 'flip', enabled: flip, options: { padding } },
      { name: 'preventOverflow', options: { padding, altAxis: true, tether: false } },
    ],
  }
}

export const FIXED_POPPER_OPTIONS = {
  strategy: 'fixed' as const,
  modifiers: [
    {
      name: 'flip',
      options: { fallbackPlacements: ['top-start', 'bottom-end', 'top-end'], padding: MARGIN_PX },
    },
    {
      name: 'preventOverflow',
      options: {
        boundary: 'viewport',
        rootBoundary: 'viewport',
        padding: MARGIN_PX,
        altAxis: true,
        tether: false,
      },
    },
  ],
}

export const FIXED_POPPER_STYLE: CSSProperties = {
  minWidth: '0',
  maxWidth: 'calc(100vw - 32px)',
  maxHeight: 'calc(100dvh - 32px)',
  boxSizing: 'border-box',
  overflowY: 'auto',
  overflowX: 'hidden',
}
