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
