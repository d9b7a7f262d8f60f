/*
 * Cuts a text into display lines whose pieces are marked final or still changing.
 */
import type { TextRange } from '@shared/desktop/floatingWindow'

export interface CaptionPiece {
  readonly text: string
  readonly isFinal: boolean
}

/** The lines of a text, cut where words that may still change begin and end. */
export function buildCaptionLines(text: string, interim: readonly TextRange[] = []): CaptionPiece[][] {
  const lines: CaptionPiece[][] = [[]]
  function add(start: number, end: number, isFinal: boolean): void {
    for (const [at, part] of text.slice(start, end).split('\n').entries()) {
      if (at > 0) lines.push([])
      if (part) lines.at(-1)!.push({ text: part, isFinal })
    }
  }
  let place = 0
  // Ranges must ascend without overlap, or text is repeated.
  for (const [start, end] of interim) {
    add(place, start, true)
    // 'ab\ncd' with [1, 4] gives 'a' final and 'b' interim, then 'c' interim and 'd' final.
    add(start, end, false)
    place = end
  }
  add(place, text.length, true)
  return lines.filter((pieces) => pieces.length > 0)
}
