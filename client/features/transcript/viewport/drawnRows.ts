/** Which paragraphs stand in the page: those near the view, and those that a selection needs elsewhere. */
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
  /** Far from the view a row takes up no room, and lies this far down the text, in px. */
  readonly top: number | null
  /** It stands in the page only while the browser copies. */
  readonly isCopied: boolean
}

/** The rows from one end of the selection to the other, or the one with the caret. */
export function selectedRows(view: HTMLElement | null, items: readonly TranscriptParagraph[]): RowSpan {
  const selection = document.getSelection()
  if (!selection?.rangeCount || !view) return { first: 0, end: 0 }
  const range = selection.getRangeAt(0)
  const selected = rowsOf(view)
    .filter((element) => range.intersectsNode(element))
    .map(({ dataset }) => {
      const row = Number(dataset.transcriptRow)
      const isSame = ({ id }: TranscriptParagraph): boolean => id === dataset.paragraphId
      return items[row] && isSame(items[row]) ? row : items.findLastIndex(isSame)
    })
    .filter((row) => row >= 0)
  if (selected.length === 0) return { first: 0, end: 0 }
  // "Select all" begins before the text and ends after it.
  return {
    first: range.intersectsNode(view.firstElementChild!) ? 0 : selected[0]!,
    end: range.intersectsNode(view.lastElementChild!) ? items.length : selected.at(-1)! + 1,
  }
}

const numbersIn = ({ first, end }: RowSpan): number[] =>
  Array.from({ length: end - first }, (_, at) => first + at)

/** A selection lasts as long as the rows at its ends. Only a copy needs those between them. */
export function rowsToDraw(
  near: RowSpan,
  selected: RowSpan,
  isCopying: boolean,
  items: readonly TranscriptParagraph[],
  heights: RowHeightTree,
): readonly DrawnRow[] {
  const ends = selected.end > 0 ? [selected.first, selected.end - 1] : []
  const rows = new Set([...numbersIn(near), ...ends, ...(isCopying ? numbersIn(selected) : [])])
  return [...rows]
    .toSorted((one, other) => one - other)
    .map((row) => {
      const isNear = row >= near.first && row < near.end
      return {
        row,
        paragraph: items[row]!,
        top: isNear ? null : heights.prefix(row),
        isCopied: !isNear && !ends.includes(row),
      }
    })
}

export const areSameRows = (some: readonly DrawnRow[], others: readonly DrawnRow[]): boolean =>
  some.length === others.length &&
  some.every(({ row, paragraph, top, isCopied }, at) => {
    const other = others[at]!
    return (
      row === other.row && paragraph === other.paragraph && top === other.top && isCopied === other.isCopied
    )
  })
