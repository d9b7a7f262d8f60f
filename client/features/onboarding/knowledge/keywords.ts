/** Keyword entries of the onboarding: a term, or "term = translation". */
import { convertChineseScript } from '@/features/transcript'
import type { OnboardingGenerationInput } from '../service/session'
import { dedupeOnboardingKeywords } from './dedupe'

/** Counted on the joined entries. */
export const KEYWORDS_MAX_LENGTH = 2000
export const CONTEXT_MAX_LENGTH = 800
export const BACKGROUND_MAX_LENGTH = 800
const PAIR_SEPARATOR = ' = '
export const ENTRY_BREAK = /[,，\r\n]/
const GENERATED_KEYWORDS_MAX = 50

export interface OnboardingKnowledge {
  keywords: string[]
  context: string
}

export const joinKeywords = (keywords: readonly string[]): string => keywords.join(', ')

export const isSameList = (a: readonly string[], b: readonly string[]): boolean =>
  a.length === b.length && a.every((entry, index) => entry === b[index])

/** What the user has added to a generated list. */
export const ownKeywords = (keywords: readonly string[], generated: readonly string[]): string[] =>
  keywords.filter((entry) => !generated.includes(entry))

/** A newly generated list behind the user's own entries, as far as there is room. */
function joinOwnKeywords(own: readonly string[], generated: readonly string[]): string[] {
  const entries = dedupeOnboardingKeywords([...own, ...generated])
  while (entries.length > own.length && joinKeywords(entries).length > KEYWORDS_MAX_LENGTH) entries.pop()
  return entries
}

/**
 * The shown list after a generation, which takes the place of the `previous` one. An edited list stays as it is,
 * unless it was kept from other answers: then the new entries join it.
 */
export function adoptGeneratedKeywords(
  shown: readonly string[],
  previous: readonly string[],
  generated: readonly string[],
  isRetry: boolean,
): string[] {
  if (isSameList(shown, previous)) return [...generated]
  const isReviewed = isRetry || previous.length > 0
  return isReviewed ? [...shown] : joinOwnKeywords(shown, generated)
}

export const exceedsKnowledgeLimits = (keywords: readonly string[], context: string): boolean =>
  joinKeywords(keywords).length > KEYWORDS_MAX_LENGTH || context.length > CONTEXT_MAX_LENGTH

const sidesOf = (entry: string): string[] => entry.split('=').map((side) => side.trim())

export const termOf = (entry: string): string => sidesOf(entry)[0] ?? ''

/** Null for an entry of a bad form. */
export function normalizeEntry(entry: string): string | null {
  const sides = sidesOf(entry)
  return sides.length > 2 || sides.includes('') || ENTRY_BREAK.test(entry) ? null : sides.join(PAIR_SEPARATOR)
}

/** Fails with "format" on the first bad entry. */
export function normalizeOnboardingKeywords(entries: readonly string[]): string[] {
  return dedupeOnboardingKeywords(
    entries.map((entry) => {
      const normal = normalizeEntry(entry)
      if (normal === null) throw new Error('format')
      return normal
    }),
  )
}

/** The valid entries of anything, as many as a generated list may have. */
export function sanitizeOnboardingKeywordList(value: unknown): string[] {
  if (!Array.isArray(value)) return []
  const entries = value.map((entry: unknown) => (typeof entry === 'string' ? normalizeEntry(entry) : null))
  const kept: string[] = []
  for (const entry of dedupeOnboardingKeywords(entries)) {
    if (joinKeywords([...kept, entry]).length <= KEYWORDS_MAX_LENGTH) kept.push(entry)
    if (kept.length === GENERATED_KEYWORDS_MAX) break
  }
  return kept
}

/** Needs the converters in memory (`loadChineseScripts`); until then the entries stay as they are. */
export function convertOnboardingKeywordScript(
  keywords: readonly string[],
  { sourceLanguage, targetLanguage, chineseScript }: OnboardingGenerationInput,
): string[] {
  if (!chineseScript) return sanitizeOnboardingKeywordList(keywords)
  const convert = (side: string, index: number): string =>
    (index === 0 ? sourceLanguage : targetLanguage) === 'zh'
      ? convertChineseScript(side, 'zh', chineseScript)
      : side
  return sanitizeOnboardingKeywordList(
    keywords.map((entry) => sidesOf(entry).map(convert).join(PAIR_SEPARATOR)),
  )
}
