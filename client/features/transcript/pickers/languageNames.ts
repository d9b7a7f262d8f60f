/** Names of languages as the pickers write them. */
import { getCurrentLocale, ownMessage, t } from '@/locales'
import { AUTO_LANGUAGE, getLanguageDisplayName, getModelDisplayName } from '@/realtime/catalogue'
import { getBuiltInModelName } from './modelTiers'

const LISTED_LANGUAGES = 10

export function getLanguageName(code: string): string {
  if (code === AUTO_LANGUAGE) return t('language.languages.auto')
  return getLanguageDisplayName(code, ownMessage(`language.languages.${code}`) ?? code)
}

/** Some names have a shorter form for narrow lists. */
export function getCompactLanguageName(code: string): string {
  const name = getLanguageName(code)
  const isOurs = name === ownMessage(`language.languages.${code}`)
  return (isOurs && ownMessage(`language.languagesCompact.${code}`)) || name
}

/** Also for a model that the catalogue doesn't offer just now. */
export const resolveModelDisplayName = (code: string): string =>
  getModelDisplayName(code) || getBuiltInModelName(code) || code

/** Which languages a model tells apart by itself. */
export function formatAutoDetectScope(model: string, languages: readonly string[]): string {
  const shown = languages.slice(0, LISTED_LANGUAGES).map((code) => `${getLanguageName(code)} ${code}`)
  const list = shown.join(getCurrentLocale().startsWith('zh') ? '、' : ', ')
  return t('uiText.autoDetectScope', {
    model: resolveModelDisplayName(model),
    languages:
      languages.length > LISTED_LANGUAGES
        ? t('uiText.autoDetectMoreLanguages', { languages: list, count: languages.length })
        : list,
  })
}
