import type { CallTranscriptLine } from '../runtime/lines'

const MOST_LINES = 200

/**
 * The oldest lines leave a long call. Whoever is reading them keeps them, up to a limit, until the text is
 * followed again. `before` is what was shown last.
 */
export function withReadBackLines(
  before: readonly CallTranscriptLine[],
  lines: readonly CallTranscriptLine[],
): readonly CallTranscriptLine[] {
  const oldest = lines[0]
  // What the recogniser has given up was never final.
  const left = oldest ? before.filter(({ order, final }) => final && order < oldest.order) : []
  return left.length > 0 ? [...left.slice(-MOST_LINES), ...lines] : lines
}
