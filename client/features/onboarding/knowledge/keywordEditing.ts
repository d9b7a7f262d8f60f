/** What becomes of a keyword list when the user changes it, and what they are told. */
import type { MessageKey } from '@/locales'
import {
  joinKeywords,
  KEYWORDS_MAX_LENGTH,
  normalizeEntry,
  normalizeOnboardingKeywords,
  PAIR_SEPARATOR,
  sidesOf,
} from './keywords'

export interface KeywordChange {
  keywords: string[]
  warning?: MessageKey
}

const filled = (entries: readonly string[]): string[] => entries.map((entry) => entry.trim()).filter(Boolean)

/** All or nothing. A list that is too long may still be shortened. */
export function changePlainList(previous: readonly string[], entries: readonly string[]): KeywordChange {
  const refuse = (warning: MessageKey): KeywordChange => ({ keywords: [...previous], warning })
  const wanted = filled(entries)
  if (wanted.some((entry) => normalizeEntry(entry) === null))
    return refuse('onboarding.runtime.keywordFormat')
  const keywords = normalizeOnboardingKeywords(wanted)
  const { length } = joinKeywords(keywords)
  const isRefused = length > KEYWORDS_MAX_LENGTH && length >= joinKeywords(previous).length
  return isRefused ? refuse('aiAssistant.keywordsMaxLength') : { keywords }
}

function faultOf(sides: readonly string[]): MessageKey | undefined {
  if (sides.length > 2) return 'aiAssistant.invalidFormatMultipleEquals'
  if (sides[0] === '') return 'aiAssistant.invalidFormatMissingLeft'
  return sides[1] === '' ? 'aiAssistant.invalidFormatMissingRight' : undefined
}

/** Entry by entry, as the assistant's own editor does: a bad one is left out, and the list ends at the limit. */
export function changeAssistantList(entries: readonly string[]): KeywordChange {
  const keywords: string[] = []
  let warning: MessageKey | undefined
  for (const sides of filled(entries).map(sidesOf)) {
    const fault = faultOf(sides)
    warning = fault ?? warning
    if (fault) continue
    const entry = sides.join(PAIR_SEPARATOR)
    if (joinKeywords([...keywords, entry]).length > KEYWORDS_MAX_LENGTH) {
      return { keywords, warning: 'aiAssistant.keywordsMaxLength' }
    }
    keywords.push(entry)
  }
  return { keywords, warning }
}

/** Characters that the list has with the text that is being typed. */
export const countKeywords = (keywords: readonly string[], typed: string): number =>
  joinKeywords(typed ? [...keywords, typed] : keywords).length

export const roomForKeyword = (keywords: readonly string[]): number =>
  Math.max(0, KEYWORDS_MAX_LENGTH - joinKeywords([...keywords, '']).length)
