/** Joining the keywords that an account has with those that the onboarding brings. What was there first stays first. */
import { dedupeOnboardingKeywords } from '../knowledge/dedupe'
import { ENTRY_BREAK, joinKeywords } from '../knowledge/keywords'

export const mergeOnboardingKeywords = (text: string, entries: readonly string[]): string[] =>
  dedupeOnboardingKeywords([...text.split(ENTRY_BREAK), ...entries])

export const mergeOnboardingKeywordText = (text: string, entries: readonly string[]): string =>
  joinKeywords(mergeOnboardingKeywords(text, entries))
