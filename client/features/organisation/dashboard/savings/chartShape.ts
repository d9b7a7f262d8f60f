/** The two curves of the savings chart, in the units of its drawing. */
import type { SavingsFigures } from './savings'

export const BOX = { top: -4, width: 353, height: 176 }
export const PLOT = { left: 2.9, width: 343, top: 12, bottom: 169.1, height: 157 }
const HEADROOM = 1.1

/** `whole` sets both axes, so that a projection grows on a scale that stays. */
export function shapeChart(shown: readonly SavingsFigures[], whole: readonly SavingsFigures[] = shown) {
  const values = whole.flatMap(({ humanCost, rovuzeCost }) => [humanCost, rovuzeCost])
  const [bottom, top] = [HEADROOM * Math.min(0, ...values), HEADROOM * Math.max(1, ...values)]
  const yOf = (value: number): number => PLOT.bottom - ((value - bottom) / (top - bottom)) * PLOT.height
  const xOf = (index: number): number => PLOT.left + (index / Math.max(1, whole.length - 1)) * PLOT.width
  const corner = (index: number, value: number): string => `${xOf(index).toFixed(1)} ${yOf(value).toFixed(1)}`

  function cornersOf(field: 'humanCost' | 'rovuzeCost'): string[] {
    const series = (shown.length === 1 ? [...shown, ...shown] : shown).map((figures) => figures[field])
    return series.some(Boolean) ? series.map((value, index) => corner(index, value)) : []
  }
  const line = (corners: string[]): string => (corners.length > 0 ? `M${corners.join('L')}` : '')
  const area = (upper: string[], lower: string[] = []): string => {
    const back = lower.length > 0 ? lower.toReversed() : [corner(upper.length - 1, 0), corner(0, 0)]
    return upper.length > 0 ? `${line([...upper, ...back])}Z` : ''
  }

  const [human, cost] = [cornersOf('humanCost'), cornersOf('rovuzeCost')]
  return {
    xOf,
    yOf,
    humanLinePath: line(human),
    costLinePath: line(cost),
    humanAreaPath: area(human, cost),
    costAreaPath: area(cost),
  }
}

/** The day nearest to a place given as a share of the drawing's width. */
export const dayAt = (share: number, days: number): number =>
  Math.round(Math.max(0, Math.min(1, (share * BOX.width - PLOT.left) / PLOT.width)) * (days - 1))
