/** The rule by which columns share their width, and where the chosen widths are kept. */
const DEFAULT_MINIMUM_PX = 64

export const sum = (widths: readonly number[]): number => widths.reduce((total, one) => total + one, 0)

export interface ResizeStart {
  widths: readonly number[]
  column: number
  /** The width that the table may fill. */
  available: number
}

/** The neighbour gives what it can, and takes freed width only where the table would fall short. */
export function resizeColumn(
  { widths, column, available }: ResizeStart,
  change: number,
  minimums: readonly number[],
): number[] {
  const spare = (at: number): number => Math.max(0, widths[at]! - (minimums[at] ?? DEFAULT_MINIMUM_PX))
  const step = Math.max(change, -spare(column))
  const resized = widths.with(column, widths[column]! + step)
  const isLast = column === widths.length - 1
  const neighbour = isLast ? column - 1 : column + 1
  if (step > 0 && !isLast) resized[neighbour]! -= Math.min(step, spare(neighbour))
  if (step < 0 && neighbour >= 0)
    resized[neighbour]! += Math.min(-step, Math.max(0, available - sum(resized)))
  return resized
}

export const columnWidthsKey = (table: string, count: number): string =>
  `enterprise.table-widths.v1.${table}.${count}`

const isWidth = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value > 0

export function loadStoredColumnWidths(key: string, count: number): number[] | undefined {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(key) ?? 'null')
    return Array.isArray(stored) && stored.length === count && stored.every(isWidth) ? stored : undefined
  } catch {
    return undefined
  }
}

export function storeColumnWidths(key: string, widths: readonly number[] | undefined): void {
  try {
    if (widths) localStorage.setItem(key, JSON.stringify(widths))
    else localStorage.removeItem(key)
  } catch (error) {
    // They still hold for the life of the page.
    console.debug('Column widths were not stored:', error)
  }
}
