/** The eleven interface languages and how a window chooses one of them when it opens. */

export const SUPPORTED_LOCALES = [
  'zh-CN',
  'zh-TW',
  'en-US',
  'ja-JP',
  'ko-KR',
  'ru-RU',
  'fr-FR',
  'de-DE',
  'es-ES',
  'it-IT',
  'pt-PT',
] as const

export type Locale = (typeof SUPPORTED_LOCALES)[number]

export const FALLBACK_LOCALE = 'en-US' satisfies Locale

const STORAGE_KEY = 'app_locale'

/** Tested in this order, so the traditional tags stand before plain Chinese. */
const LOCALE_BY_PREFIX: readonly (readonly [prefix: string, locale: Locale])[] = [
  ['zh-tw', 'zh-TW'],
  ['zh-hk', 'zh-TW'],
  ['zh-mo', 'zh-TW'],
  ['zh-hant', 'zh-TW'],
  ['zh', 'zh-CN'],
  ['ja', 'ja-JP'],
  ['ko', 'ko-KR'],
  ['ru', 'ru-RU'],
  ['fr', 'fr-FR'],
  ['de', 'de-DE'],
  ['es', 'es-ES'],
  ['it', 'it-IT'],
  ['pt', 'pt-PT'],
  ['en', 'en-US'],
]

/** The interface language for a language tag as browsers report it, or null for a language we lack. */
export function normalizeUiLocale(tag: string | null | undefined): Locale | null {
  const lower = tag?.toLowerCase() ?? ''
  return LOCALE_BY_PREFIX.find(([prefix]) => lower.startsWith(prefix))?.[1] ?? null
}

export function chooseInitialLocale(stored: string | null, preferred: readonly string[]): Locale {
  const choice = SUPPORTED_LOCALES.find((locale) => locale === stored)
  if (choice) return choice
  for (const tag of preferred) {
    const locale = normalizeUiLocale(tag)
    if (locale) return locale
  }
  return FALLBACK_LOCALE
}

export function readInitialLocale(): Locale {
  return chooseInitialLocale(readStoredChoice(), [...(navigator.languages ?? []), navigator.language])
}

function readStoredChoice(): string | null {
  try {
    return localStorage.getItem(STORAGE_KEY)
  } catch {
    // Storage can be blocked by the browser's settings; then the browser's languages decide.
    return null
  }
}

/** Keeps a choice for the next start of the client; the running window stays as it is. */
export function storeLocaleChoice(locale: Locale): void {
  try {
    localStorage.setItem(STORAGE_KEY, locale)
  } catch (error) {
    console.warn('[Locales] the language choice could not be stored', error)
  }
}
