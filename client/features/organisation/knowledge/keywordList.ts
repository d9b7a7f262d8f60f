/** The organisation's keywords as tags, and as the one text in which the service keeps them. */
import {
  ENTERPRISE_KEYWORDS_MAX_LENGTH,
  explainKeywordFaults,
  formatKeywordEntry,
  parseStructuredKeyword,
} from '@/features/assistant'
import { t } from '@/locales'

/** What was stored is shown even if it couldn't be entered. */
export function keywordTags(keywords: string): string[] {
  return keywords
    .split(',')
    .map((piece) => {
      const { entry } = parseStructuredKeyword(piece)
      return entry ? formatKeywordEntry(entry) : piece.trim()
    })
    .filter(Boolean)
}

/** Characters that one more keyword may have, after its comma. */
export const roomAfter = (keywords: string): number =>
  Math.max(0, ENTERPRISE_KEYWORDS_MAX_LENGTH - keywords.length - (keywords ? 1 : 0))

export const joinKeyword = (keywords: string, next: string): string =>
  [keywords, next].filter(Boolean).join(',')

/** The tags that are sound, as far as they fit, and a warning for whatever was dropped. */
export function storeTags(tags: readonly string[]): { keywords: string; warnings: string[] } {
  const parsed = tags.map(parseStructuredKeyword)
  const warnings = explainKeywordFaults(tags)
  let keywords = ''
  for (const text of parsed.flatMap(({ entry }) => (entry ? [formatKeywordEntry(entry)] : []))) {
    const room = roomAfter(keywords)
    if (text.length <= room) {
      keywords = joinKeyword(keywords, text)
      continue
    }
    // Half a character could not be sent.
    const start = text.slice(0, room).replace(/[\uD800-\uDBFF]$/, '')
    keywords = joinKeyword(keywords, start.trim())
    warnings.push(t('aiAssistant.keywordsMaxLength', { max: ENTERPRISE_KEYWORDS_MAX_LENGTH }))
    break
  }
  return { keywords, warnings }
}
