/** On which side of its trigger a tall menu stands, and how much of it shows there. */

/** The gap to the trigger and the one to the window's edge. */
const CLEARANCE_PX = 24

interface Stretch {
  readonly top: number
  readonly bottom: number
}

export function fitMenu(
  trigger: Stretch,
  view: Stretch,
  neededHeight: number,
): { side: 'top' | 'bottom'; space: number } {
  const above = trigger.top - view.top - CLEARANCE_PX
  const below = view.bottom - trigger.bottom - CLEARANCE_PX
  const side = below < neededHeight && above > below ? 'top' : 'bottom'
  return { side, space: Math.max(0, Math.floor(side === 'top' ? above : below)) }
}
