/** Keywords as text: one by one as people type them, and joined by commas as the service keeps them. */
import type { KeywordEntry } from '../api/aiConfigApi'

const PAIR = ' = '

/** Keywords are joined by it, so none may contain one. */
export const keywordContainsComma = (text: string): boolean => text.includes(',')

export function formatKeywordEntry({ hotWord, targetWord }: KeywordEntry): string {
  return [hotWord.trim(), targetWord?.trim()].filter(Boolean).join(PAIR)
}

/** Takes whatever was stored: what isn't clearly a pair is a hot word as it stands. */
export function parseKeywordList(keywords: string | null | undefined): KeywordEntry[] {
  return (keywords ?? '')
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)
    .map((item) => {
      const at = item.indexOf(PAIR)
      return at > 0
        ? { hotWord: item.slice(0, at).trim(), targetWord: item.slice(at + PAIR.length).trim() }
        : { hotWord: item }
    })
}

/** Each names a message under `aiAssistant`. */
export type KeywordFormatError =
  | 'invalidFormatMultipleEquals'
  | 'invalidFormatMissingLeft'
  | 'invalidFormatMissingRight'

export interface ParsedKeyword {
  readonly entry?: KeywordEntry
  readonly error?: KeywordFormatError
}

/** Reads what a person typed. Nothing comes of blank text. */
export function parseStructuredKeyword(text: string): ParsedKeyword {
  if (!text.trim()) return {}
  const [hotWord = '', targetWord, ...more] = text.split('=').map((part) => part.trim())
  if (targetWord === undefined) return { entry: { hotWord } }
  if (more.length > 0) return { error: 'invalidFormatMultipleEquals' }
  if (!hotWord) return { error: 'invalidFormatMissingLeft' }
  return targetWord ? { entry: { hotWord, targetWord } } : { error: 'invalidFormatMissingRight' }
}
