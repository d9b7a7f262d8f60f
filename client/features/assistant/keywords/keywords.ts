/** Keywords as text: one by one as people type them, and joined by commas as the service keeps them. */
import type { FieldTag } from '@/kit/fields'
import type { KeywordEntry } from '../api/aiConfigApi'

const PAIR = ' = '

/** Of the list as the service keeps it, in UTF-16 units. */
export const PERSONAL_KEYWORDS_MAX_LENGTH = 2000
export const ENTERPRISE_KEYWORDS_MAX_LENGTH = 3000

/** Two hot words with the same key are the same keyword. */
export const keywordKey = (hotWord: string): string => hotWord.trim().toLowerCase()

/** Keywords are joined by it, so none may contain one. */
export const keywordContainsComma = (text: string): boolean => text.includes(',')

export function formatKeywordEntry({ hotWord, targetWord }: KeywordEntry): string {
  return [hotWord.trim(), targetWord?.trim()].filter(Boolean).join(PAIR)
}

/** A pair is told from a single word at a glance. */
export const keywordTag = (text: string): FieldTag => ({
  text,
  look: text.includes(PAIR) ? 'accent' : undefined,
})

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

export interface MergedKeywords {
  entries: KeywordEntry[]
  /** The entries as the service keeps them. Limits apply to its length. */
  value: string
  duplicateCount: number
  /** Additions that gave a known hot word its target word. */
  updatedCount: number
  /** Additions that repeated a known hot word and said nothing new. */
  skippedCount: number
}

/** A repeated hot word keeps its place and its spelling, and takes the later target word. */
export function mergeKeywordEntries(
  existing: string | readonly KeywordEntry[],
  additions: readonly KeywordEntry[],
): MergedKeywords {
  const byKey = new Map<string, KeywordEntry>()

  function put(entry: KeywordEntry): 'new' | 'blank' | 'updated' | 'skipped' {
    const key = keywordKey(entry.hotWord)
    if (!key) return 'blank'
    const known = byKey.get(key)
    const hotWord = known?.hotWord ?? entry.hotWord.trim()
    const targetWord = entry.targetWord?.trim()
    if (known && !targetWord) return 'skipped'
    byKey.set(key, targetWord ? { hotWord, targetWord } : { hotWord })
    return known ? 'updated' : 'new'
  }

  for (const entry of typeof existing === 'string' ? parseKeywordList(existing) : existing) put(entry)
  const outcomes = additions.map(put)
  const updatedCount = outcomes.filter((outcome) => outcome === 'updated').length
  const skippedCount = outcomes.filter((outcome) => outcome === 'skipped').length
  const entries = [...byKey.values()]
  const value = entries.map(formatKeywordEntry).join(',')
  return { entries, value, duplicateCount: updatedCount + skippedCount, updatedCount, skippedCount }
}
