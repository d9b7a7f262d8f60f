/** What is known of the rows' heights: measured once a row has been shown, estimated before. */
import type { TranscriptParagraph } from '@/realtime/results'
import { RowHeightTree } from './rowHeights'

export const ESTIMATED_ROW_HEIGHT_PX = 96
export const HEIGHT_TOLERANCE_PX = 0.5
/** New text regroups only the last rows. */
const TAIL_ROWS = 4

export class MeasuredRows {
  readonly heights = new RowHeightTree()
  private readonly ids: string[] = []
  /** By paragraph; a paragraph that begins with another sentence object is another one. */
  private readonly measured = new Map<string, { first: unknown; height: number }>()

  get total(): number {
    return this.heights.prefix(this.heights.length)
  }

  /** Brings the rows in line with a new version of the list. */
  update(items: readonly TranscriptParagraph[], rebuilt: boolean): void {
    const from = rebuilt ? 0 : this.firstDifference(items)
    this.heights.truncate(from)
    this.ids.length = from
    for (let row = from; row < items.length; row++) {
      const { id, sentences } = items[row]!
      const known = this.measured.get(id)
      this.ids.push(id)
      this.heights.append(known && known.first === sentences[0] ? known.height : ESTIMATED_ROW_HEIGHT_PX)
    }
    if (rebuilt) this.forgetOthers()
  }

  /** Takes a measurement; answers by how much the row's height changed. */
  measure(row: number, paragraph: TranscriptParagraph, height: number): number {
    const { id, sentences } = paragraph
    if (this.ids[row] !== id) return 0
    const difference = height - this.heights.values[row]!
    const hasChanged = Math.abs(difference) > HEIGHT_TOLERANCE_PX
    if (!hasChanged && this.measured.get(id)?.first === sentences[0]) return 0
    this.measured.set(id, { first: sentences[0], height })
    if (!hasChanged) return 0
    this.heights.set(row, height)
    return difference
  }

  /**
   * Rows change at the end, or all rows behind one that came or went have moved. Either way the rows
   * that stayed can be found without looking at each of them.
   */
  private firstDifference(items: readonly TranscriptParagraph[]): number {
    const isSame = (row: number): boolean => items[row]!.id === this.ids[row]
    let high = Math.max(0, Math.min(items.length, this.ids.length) - TAIL_ROWS)
    if (high === 0 || isSame(high - 1)) return high
    let low = 0
    while (low < high) {
      const middle = (low + high) >> 1
      if (isSame(middle)) low = middle + 1
      else high = middle
    }
    return low
  }

  private forgetOthers(): void {
    const ids = new Set(this.ids)
    for (const id of this.measured.keys()) if (!ids.has(id)) this.measured.delete(id)
  }
}
