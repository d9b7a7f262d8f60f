/*
 * Names a language for display by its normalised code: from the locale's own messages if they have
 * it, else from the catalogue; the compact form falls back to the full name.
 */
import { ownMessage } from '@/locales'
import { getLanguageDisplayName, normalizeTraditionalChineseCode } from '@/realtime/catalogue'

export function languageName(language: string): string {
  const code = normalizeTraditionalChineseCode(language)
  return ownMessage(`language.languages.${code}`) ?? getLanguageDisplayName(code)
}

/** For narrow lists. */
export const compactLanguageName = (language: string): string =>
  ownMessage(`language.languagesCompact.${normalizeTraditionalChineseCode(language)}`) ??
  languageName(language)
