/** Where the floating window may stand. */
import type { Point, Rectangle } from 'electron'
import { PIP_MIN_SIZE, type PipBounds } from '@shared/desktop/floatingWindow'
import { fieldsOf } from '@shared/util/record'
import { isFiniteNumber } from './state'

const DEFAULT_SIZE = { width: 492, height: 264 }
const DEFAULT_MARGIN = { right: 48, top: 72 }
/** The window is dragged by its top. So much of that must be on a display. */
const GRIP = { width: 120, depth: 20 }
/** Electron takes 32-bit numbers only; no desktop comes near this. */
const COORDINATE_LIMIT = 1_000_000

const clamp = (value: number, lowest: number, highest: number): number =>
  Math.max(lowest, Math.min(highest, value))

const whole = (value: number, lowest = -COORDINATE_LIMIT): number =>
  clamp(Math.round(value), lowest, COORDINATE_LIMIT)

/** Whole numbers of at least the smallest size, or null where one of the four is no number. */
export function parseBounds(given: unknown): PipBounds | null {
  const { x, y, width, height } = fieldsOf(given)
  if (!isFiniteNumber(x) || !isFiniteNumber(y) || !isFiniteNumber(width) || !isFiniteNumber(height))
    return null
  return {
    x: whole(x),
    y: whole(y),
    width: whole(width, PIP_MIN_SIZE.width),
    height: whole(height, PIP_MIN_SIZE.height),
  }
}

export const defaultBounds = (workArea: Rectangle): PipBounds => ({
  x: workArea.x + workArea.width - DEFAULT_SIZE.width - DEFAULT_MARGIN.right,
  y: workArea.y + DEFAULT_MARGIN.top,
  ...DEFAULT_SIZE,
})

function canBeGrabbed({ x, y, width }: PipBounds, area: Rectangle): boolean {
  const shownWidth = Math.min(x + width, area.x + area.width) - Math.max(x, area.x)
  const gripY = y + GRIP.depth
  return shownWidth >= GRIP.width && gripY >= area.y && gripY <= area.y + area.height
}

/** A window may hang over an edge. One that can't be grabbed any more moves wholly into the nearest area. */
export function keepReachable(bounds: PipBounds, workAreas: Rectangle[], nearest: Rectangle): PipBounds {
  if (workAreas.some((area) => canBeGrabbed(bounds, area))) return bounds
  const width = clamp(bounds.width, PIP_MIN_SIZE.width, nearest.width)
  const height = clamp(bounds.height, PIP_MIN_SIZE.height, nearest.height)
  return {
    x: clamp(bounds.x, nearest.x, nearest.x + nearest.width - width),
    y: clamp(bounds.y, nearest.y, nearest.y + nearest.height - height),
    width,
    height,
  }
}

export const containsPoint = ({ x, y, width, height }: Rectangle, point: Point): boolean =>
  point.x >= x && point.x <= x + width && point.y >= y && point.y <= y + height
