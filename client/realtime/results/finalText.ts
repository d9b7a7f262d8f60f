/**
 * The text of a segment after a new result. Each result carries the whole text so far; some engines
 * end a sentence with a final result that holds only its punctuation, which belongs to the text before.
 */
export function mergePunctuationOnlyFinal(
  previous: string | null | undefined,
  next: string | null | undefined,
  sentenceEnd: boolean,
): string {
  const text = next ?? ''
  if (!sentenceEnd || !previous || !isPunctuationOnly(text) || isPunctuationOnly(previous)) return text
  return previous.trim().endsWith(text.trim()) ? previous : previous + text
}

const isPunctuationOnly = (text: string): boolean => text.trim() !== '' && !/[\p{L}\p{N}]/u.test(text)
