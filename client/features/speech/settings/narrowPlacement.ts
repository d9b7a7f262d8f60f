/** Where the voice settings open in a window that has no room beside their entry. */

const MARGIN_PX = 16
const WANTED_HEIGHT_PX = 420
const LEAST_HEIGHT_PX = 160

export function placeInNarrowWindow(
  viewportHeight: number,
  trigger: { top: number; bottom: number },
): { placement: 'top-start' | 'bottom-start'; maxHeight: number } {
  const usable = Math.max(0, viewportHeight - 2 * MARGIN_PX)
  const below = Math.max(0, viewportHeight - trigger.bottom - MARGIN_PX)
  const above = Math.max(0, trigger.top - MARGIN_PX)
  const opensUpwards = below < WANTED_HEIGHT_PX && above > below
  const room = Math.max(LEAST_HEIGHT_PX, opensUpwards ? above : below)
  return {
    placement: opensUpwards ? 'top-start' : 'bottom-start',
    maxHeight: Math.min(WANTED_HEIGHT_PX, room, usable),
  }
}
