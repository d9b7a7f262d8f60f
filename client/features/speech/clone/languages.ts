/** The languages in which a sample can be read and previewed. */
import { getCurrentLocale } from '@/locales'
import { getCatalogLanguages, sortLanguageOptions } from '@/realtime/catalogue'

export const VOICE_CLONE_READING_LANGUAGES: readonly string[] = getCatalogLanguages('pair')

export function defaultReadingLanguage(): string {
  const locale = getCurrentLocale()
  const code = ['zh', 'ja', 'ko'].find((one) => locale.startsWith(one))
  return code && VOICE_CLONE_READING_LANGUAGES.includes(code) ? code : 'en'
}

/** Another language than the one that was read: that is what a clone is for. */
export const defaultPreviewLanguage = (readingLanguage: string): string =>
  readingLanguage === 'en' ? 'es' : 'en'

/** The interface's own language comes first. */
export function listReadingLanguages(): string[] {
  const own = defaultReadingLanguage()
  const codes = sortLanguageOptions(VOICE_CLONE_READING_LANGUAGES).map(({ value }) => value)
  return [...codes.filter((code) => code === own), ...codes.filter((code) => code !== own)]
}
