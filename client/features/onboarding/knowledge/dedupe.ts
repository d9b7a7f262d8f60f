/** Joins lists and texts without repeats. Apart from the other rules, since the first screen loads it. */

/** The texts of a list, trimmed and without blanks. Of those that differ only in case the first stays. */
export function dedupeOnboardingKeywords(entries: readonly unknown[]): string[] {
  const kept = new Map<string, string>()
  for (const entry of entries) {
    const text = typeof entry === 'string' ? entry.trim() : ''
    const key = text.toLocaleLowerCase()
    if (text && !kept.has(key)) kept.set(key, text)
  }
  return [...kept.values()]
}

/** One text under the other, unless the first says it already. */
export function mergeOnboardingContextText(first: string, second: string): string {
  const [own, added] = [first.trim(), second.trim()]
  if (own.includes(added)) return own
  return own ? `${own}\n\n${added}` : added
}
