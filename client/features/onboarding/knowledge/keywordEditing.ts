/** What becomes of a keyword list when the user changes it, and what they are told. */
import {
  explainKeywordFaults,
  formatKeywordEntry,
  nameFaulty,
  parseStructuredKeyword,
} from '@/features/assistant'
import { t } from '@/locales'
import { joinKeywords, KEYWORDS_MAX_LENGTH, normalizeEntry, normalizeOnboardingKeywords } from './keywords'

export interface KeywordChange {
  keywords: string[]
  warnings: string[]
}

const tooLong = (): string => t('aiAssistant.keywordsMaxLength', { max: KEYWORDS_MAX_LENGTH })

const filled = (entries: readonly string[]): string[] => entries.map((entry) => entry.trim()).filter(Boolean)

/** All or nothing. A list that is too long may still be shortened. */
export function changePlainList(previous: readonly string[], entries: readonly string[]): KeywordChange {
  const refuse = (warning: string): KeywordChange => ({ keywords: [...previous], warnings: [warning] })
  const wanted = filled(entries)
  const faulty = wanted.filter((entry) => normalizeEntry(entry) === null)
  if (faulty.length > 0) return refuse(nameFaulty(faulty, t('onboarding.runtime.keywordFormat')))
  const keywords = normalizeOnboardingKeywords(wanted)
  const { length } = joinKeywords(keywords)
  const isRefused = length > KEYWORDS_MAX_LENGTH && length >= joinKeywords(previous).length
  return isRefused ? refuse(tooLong()) : { keywords, warnings: [] }
}

/** Entry by entry, as the assistant's own editor does: a bad one is left out, and the list ends at the limit. */
export function changeAssistantList(entries: readonly string[]): KeywordChange {
  const wanted = filled(entries)
  const warnings = explainKeywordFaults(wanted)
  const keywords: string[] = []
  for (const { entry } of wanted.map(parseStructuredKeyword)) {
    if (!entry) continue
    const text = formatKeywordEntry(entry)
    if (joinKeywords([...keywords, text]).length > KEYWORDS_MAX_LENGTH) {
      return { keywords, warnings: [...warnings, tooLong()] }
    }
    keywords.push(text)
  }
  return { keywords, warnings }
}

/** Characters that the list has with the text that is being typed. */
export const countKeywords = (keywords: readonly string[], typed: string): number =>
  joinKeywords(typed ? [...keywords, typed] : keywords).length

export const roomForKeyword = (keywords: readonly string[]): number =>
  Math.max(0, KEYWORDS_MAX_LENGTH - joinKeywords([...keywords, '']).length)
