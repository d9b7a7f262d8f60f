/** One measured figure: ours, and where there is one, that of the plainest thing that does the same. */
export interface Figure {
  what: string
  unit: string
  ours: number
  rival?: number
  /** At most so much of the rival's figure, or so much at all. */
  aim: { ratio: number } | { amount: number }
}

/** By so much one run differs from the next. */
const SCATTER = 0.1

const digits = (value: number): number => (value >= 100 ? 0 : value >= 10 ? 1 : value >= 1 ? 2 : 3)
const round = (value: number): string =>
  Number.isInteger(value) ? String(value) : value.toFixed(digits(value))
const amount = (value: number, unit: string): string => `${round(value)} ${unit}`.trim()

function isMissed({ ours, rival = 0, aim }: Figure): boolean {
  return 'ratio' in aim ? ours > rival * aim.ratio * (1 + SCATTER) : ours > aim.amount
}

function cells(figure: Figure): string[] {
  const { what, unit, ours, rival, aim } = figure
  return [
    what,
    amount(ours, unit),
    rival === undefined ? '' : amount(rival, unit),
    rival === undefined ? '' : (ours / rival).toFixed(2),
    'ratio' in aim ? String(aim.ratio) : amount(aim.amount, unit),
    isMissed(figure) ? 'missed' : '',
  ]
}

const HEADINGS = ['', 'ours', 'plain rival', 'ratio', 'aim, at most', '']

export function formatTable(figures: readonly Figure[]): string {
  const rows = [HEADINGS, ...figures.map(cells)]
  const widths = HEADINGS.map((_, column) => Math.max(...rows.map((row) => row[column]!.length)))
  return rows
    .map((row) =>
      row
        .map((cell, column) => (column === 0 ? cell.padEnd(widths[0]!) : cell.padStart(widths[column]!)))
        .join('   '),
    )
    .map((line) => line.trimEnd())
    .join('\n')
}
