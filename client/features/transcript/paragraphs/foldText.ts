/** Fits a piece of transcript into few lines: no blank lines, no runs of blanks. */
export function foldTranscriptText(
  text: string | null | undefined,
  { maxTextLength = -1, keepLines = false }: { maxTextLength?: number; keepLines?: boolean } = {},
): string {
  const folded = (text ?? '')
    .split(/\r\n?|\n/)
    .map((line) => line.replace(/[ \t]+/g, ' ').trim())
    .filter(Boolean)
    .join(keepLines ? '\n' : '')
  return maxTextLength > 0 ? Array.from(folded).slice(0, maxTextLength).join('') : folded
}
