/** Language pairs are written as source code, "-", target code, and read at the first hyphen. */
import { getCurrentLocale } from '@/locales'
import type { LanguagePairs } from './types'

const PAIRS_BY_LOCALE: Record<string, LanguagePairs> = {
  'ja-JP': { channel0: 'en-ja', channel1: 'ja-en' },
  'ko-KR': { channel0: 'en-ko', channel1: 'ko-en' },
}

let decided: LanguagePairs | null = null

/** The pairs that a new configuration starts with. A later change of the locale doesn't move them. */
export function getDefaultLanguagePairsConfig(): LanguagePairs {
  decided ??= PAIRS_BY_LOCALE[getCurrentLocale()] ?? { channel0: 'en-zh', channel1: 'zh-en' }
  return { ...decided }
}

/** Source and target, or null when the pair lacks either. */
export function splitPair(pair: string): [source: string, target: string] | null {
  const hyphen = pair.indexOf('-')
  const source = pair.slice(0, Math.max(hyphen, 0))
  const target = pair.slice(hyphen + 1)
  return source && target ? [source, target] : null
}

/** Chinese in Traditional script is a way of writing now, no longer a language of its own. */
export const migrateLanguage = (language: string): string => (language === 'zhHant' ? 'zh' : language)
export const migrateLanguages = (languages: readonly string[]): string[] => [
  ...new Set(languages.map(migrateLanguage)),
]
export const migratePair = (pair: string): string => pair.split('-').map(migrateLanguage).join('-')
