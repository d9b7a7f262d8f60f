import type { SentenceRecord } from '@/realtime/results'

/** One sentence of a live text, or what is left of the text behind the last known one. */
export interface SentencePiece {
  readonly key: string
  readonly text: string
  readonly lang: string
  readonly finalized: boolean
}

/** Finds the sentences inside the final part of a live text, in their order. */
export function splitFinalizedTextBySentence(
  text: string,
  sentences: readonly SentenceRecord[],
): SentencePiece[] {
  const pieces: SentencePiece[] = []
  let offset = 0
  for (const { key, source, transType } of sentences) {
    if (!source?.text || !source.sentenceEnd) continue
    const rest = text.slice(offset)
    if (!rest) break
    const piece = source.text.startsWith(rest) ? rest : source.text
    if (!rest.startsWith(piece)) break
    pieces.push({ key, text: piece, lang: source.lang || transType.split('-', 1)[0]!, finalized: true })
    offset += piece.length
  }
  if (offset < text.length) {
    pieces.push({ key: 'unmatched', text: text.slice(offset), lang: '', finalized: false })
  }
  return pieces
}
