/** One measured figure: ours, and where there is one, that of the plainest thing that does the same. */
export interface Figure {
  what: string
  unit: string
  ours: number
  rival?: number
  /** At most: our share of the rival's figure, or our own figure where there is no rival. */
  aim: number
}

/** What no round of measurement can tell apart. */
const SCATTER = 0.05

const digits = (value: number): number => (value >= 100 ? 0 : value >= 10 ? 1 : value >= 1 ? 2 : 3)
const round = (value: number): string => value.toFixed(digits(value))
const amount = (value: number, unit: string): string => `${round(value)} ${unit}`

function cells({ what, unit, ours, rival, aim }: Figure): string[] {
  const ratio = rival === undefined ? null : ours / rival
  const isMissed = (ratio ?? ours) > aim * (ratio === null ? 1 : 1 + SCATTER)
  return [
    what,
    amount(ours, unit),
    rival === undefined ? '' : amount(rival, unit),
    ratio === null ? '' : ratio.toFixed(2),
    ratio === null ? `${aim} ${unit}` : String(aim),
    isMissed ? 'missed' : '',
  ]
}

const HEADINGS = ['', 'ours', 'plain rival', 'ratio', 'aim, at most', '']

export function formatTable(figures: readonly Figure[]): string {
  const rows = [HEADINGS, ...figures.map(cells)]
  const widths = HEADINGS.map((_, column) => Math.max(...rows.map((row) => row[column]!.length)))
  return rows
    .map((row) =>
      row.map((cell, column) => (column === 0 ? cell.padEnd(widths[0]!) : cell.padStart(widths[column]!))).join('   '),
    )
    .map((line) => line.trimEnd())
    .join('\n')
}
