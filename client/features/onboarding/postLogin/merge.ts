/** Joining what an account has with what the onboarding brings. What was there first stays first. */
import { dedupeOnboardingKeywords } from '../knowledge/dedupe'
import { ENTRY_BREAK, joinKeywords } from '../knowledge/keywords'

export const mergeOnboardingKeywords = (text: string, entries: readonly string[]): string[] =>
  dedupeOnboardingKeywords([...text.split(ENTRY_BREAK), ...entries])

export const mergeOnboardingKeywordText = (text: string, entries: readonly string[]): string =>
  joinKeywords(mergeOnboardingKeywords(text, entries))

export function mergeOnboardingContextText(first: string, second: string): string {
  const [own, added] = [first.trim(), second.trim()]
  if (own.includes(added)) return own
  return own ? `${own}\n\n${added}` : added
}
