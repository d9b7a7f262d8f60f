/** Which language a summary opens in. */
import { readLocalText, writeLocalMark } from '@/core/platform'
import { getCurrentLocale } from '@/locales'
import { isTraditionalChineseAlias, SUMMARY_LANGUAGE_CODES } from '@/realtime/catalogue'

/**
 * The last resort of startingSummaryLanguage, and what a summary task has before its init.
 */
export const DEFAULT_SUMMARY_LANGUAGE = 'zh'
const STORED_CHOICE_KEY = 'rovuze_ai_summary_locale'

/**
 * Asked only for a code that isn't itself a summary language: there 'ja-JP' gives 'ja', and a code
 * that stands in neither gives undefined.
 */
const SUMMARY_LOCALE_MAP = new Map([
  ['zh-CN', 'zh'],
  ['en-US', 'en'],
  ['ja-JP', 'ja'],
  ['ko-KR', 'ko'],
  ['ru-RU', 'ru'],
  ['fr-FR', 'fr'],
  ['de-DE', 'de'],
  ['es-ES', 'es'],
  ['it-IT', 'it'],
  ['pt-PT', 'pt'],
])

/** The summary language that a language code or an interface locale stands for. */
export function normalizeSummaryLanguage(given: string | null | undefined): string | undefined {
  const code = given?.trim() ?? ''
  if (isTraditionalChineseAlias(code)) return 'zh-TW'
  return SUMMARY_LANGUAGE_CODES.includes(code) ? code : SUMMARY_LOCALE_MAP.get(code)
}

/**
 * Both sources are normalized, so a stored code that means nothing falls through to the interface
 * locale instead of being used as it is.
 */
export const startingSummaryLanguage = (): string =>
  normalizeSummaryLanguage(readLocalText(STORED_CHOICE_KEY)) ??
  normalizeSummaryLanguage(getCurrentLocale()) ??
  DEFAULT_SUMMARY_LANGUAGE

export const storeSummaryLanguage = (code: string): void => void writeLocalMark(STORED_CHOICE_KEY, code)
