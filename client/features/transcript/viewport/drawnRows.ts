/** Which paragraphs stand in the page: those near the view, and what is marked elsewhere. */
import type { TranscriptParagraph } from '@/realtime/results'
import { rowsOf } from './readingAnchor'
import type { RowHeightTree } from './rowHeights'

/** The end is exclusive. */
export interface RowSpan {
  readonly first: number
  readonly end: number
}

export interface DrawnRow {
  readonly row: number
  readonly paragraph: TranscriptParagraph
  /** The height of the rows that are left out before it, in px. */
  readonly gap: number
}

/** A copy holds only what stands in the page. */
export function markedRows(view: HTMLElement | null, items: readonly TranscriptParagraph[]): RowSpan {
  const selection = document.getSelection()
  if (!selection || selection.isCollapsed || !view?.contains(selection.anchorNode))
    return { first: 0, end: 0 }
  const range = selection.getRangeAt(0)
  const marked = rowsOf(view)
    .filter((element) => range.intersectsNode(element))
    .map(({ dataset }) => {
      const row = Number(dataset.transcriptRow)
      const isSame = ({ id }: TranscriptParagraph): boolean => id === dataset.paragraphId
      return items[row] && isSame(items[row]) ? row : items.findLastIndex(isSame)
    })
    .filter((row) => row >= 0)
  return { first: marked[0] ?? 0, end: (marked.at(-1) ?? -1) + 1 }
}

export function rowsIn(
  spans: readonly RowSpan[],
  items: readonly TranscriptParagraph[],
  heights: RowHeightTree,
): readonly DrawnRow[] {
  const drawn: DrawnRow[] = []
  for (const { first, end } of spans.toSorted((one, other) => one.first - other.first)) {
    const next = drawn.length > 0 ? drawn.at(-1)!.row + 1 : first
    for (let row = Math.max(first, next); row < end; row += 1) {
      const gap = row > next && row === first ? heights.prefix(row) - heights.prefix(next) : 0
      drawn.push({ row, paragraph: items[row]!, gap })
    }
  }
  return drawn
}

export const areSameRows = (some: readonly DrawnRow[], others: readonly DrawnRow[]): boolean =>
  some.length === others.length &&
  some.every(({ row, paragraph, gap }, at) => {
    const other = others[at]!
    return row === other.row && paragraph === other.paragraph && gap === other.gap
  })
