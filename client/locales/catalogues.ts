import { FALLBACK_LOCALE, type Locale } from './choice'
import enUS from './en-US'
import type { MessageTree } from './keys'

/** One language's texts by their whole dotted key. */
export type Catalogue = ReadonlyMap<string, string>

type TranslatedLocale = Exclude<Locale, typeof FALLBACK_LOCALE>

const LOADERS: Record<TranslatedLocale, () => Promise<{ default: MessageTree }>> = {
  'zh-CN': () => import('./zh-CN'),
  'zh-TW': () => import('./zh-TW'),
  'ja-JP': () => import('./ja-JP'),
  'ko-KR': () => import('./ko-KR'),
  'ru-RU': () => import('./ru-RU'),
  'fr-FR': () => import('./fr-FR'),
  'de-DE': () => import('./de-DE'),
  'es-ES': () => import('./es-ES'),
  'it-IT': () => import('./it-IT'),
  'pt-PT': () => import('./pt-PT'),
}

export function flattenMessages(tree: MessageTree): Catalogue {
  const texts = new Map<string, string>()
  const collect = (branch: MessageTree, path: string): void => {
    for (const [name, entry] of Object.entries(branch)) {
      if (typeof entry === 'string') texts.set(path + name, entry)
      else collect(entry, `${path}${name}.`)
    }
  }
  collect(tree, '')
  return texts
}

export const fallbackCatalogue = flattenMessages(enUS)

export async function fetchCatalogue(locale: Locale): Promise<Catalogue> {
  if (locale === FALLBACK_LOCALE) return fallbackCatalogue
  return flattenMessages((await LOADERS[locale]()).default)
}
