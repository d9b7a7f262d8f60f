/** The language that a sentence was spoken in, reduced to what counts as one language. */
import type { SentenceRecord } from './records'

const UNKNOWN: ReadonlySet<string> = new Set(['', 'auto', 'unknown', 'und', 'none'])

/** Empty for an unknown language; all kinds of Chinese written as `zh` are one language. */
export function languageBase(code: string | null | undefined): string {
  const lower = (code ?? '').trim().replaceAll('_', '-').toLowerCase()
  if (UNKNOWN.has(lower)) return ''
  return lower === 'zhhant' ? 'zh' : lower.split('-', 1)[0]!
}

/** The part of a pair before its first hyphen, as written. */
export const sourcePart = (pair: string): string => pair.split('-', 1)[0]!

export function sentenceLanguage(record: Pick<SentenceRecord, 'source' | 'transType'>): string {
  return languageBase(record.source?.lang || sourcePart(record.transType))
}
