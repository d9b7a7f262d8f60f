/** A knob's scale: an arc on its left side. Angles run clockwise from three o'clock, in degrees. */
export const STEPS = 20
const START = 118
const SWEEP = 124
const GAP_PX = 4

export const clampStep = (step: number): number => Math.min(STEPS, Math.max(0, step))

/** The step in whose direction a point lies, seen from the centre. */
export function stepToward(x: number, y: number): number {
  const angle = ((Math.atan2(y, x) * 180) / Math.PI + 360) % 360
  return clampStep(Math.round(((angle - START) / SWEEP) * STEPS))
}

export function pointAt(step: number, radius: number): { x: number; y: number } {
  const angle = ((START + (step / STEPS) * SWEEP) * Math.PI) / 180
  return { x: radius * Math.cos(angle), y: radius * Math.sin(angle) }
}

/** The dashes from one step to another, as a path around the origin. */
export function dashesBetween(from: number, to: number, radius: number): string {
  const stepLength = (2 * Math.PI * radius * SWEEP) / 360 / STEPS
  const inset = GAP_PX / 2 / stepLength
  return Array.from({ length: to - from }, (_unused, at) => {
    const start = pointAt(from + at + inset, radius)
    const end = pointAt(from + at + 1 - inset, radius)
    return `M${start.x} ${start.y}L${end.x} ${end.y}`
  }).join('')
}
