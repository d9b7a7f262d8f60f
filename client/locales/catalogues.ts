import type { Locale } from './choice'
import bootFailure from './en-US/bootFailure'
import type { MessageCatalogue } from './keys'

/** One language's texts by their whole dotted key. */
export type Texts = ReadonlyMap<string, string>

const LOADERS: Record<Locale, () => Promise<{ default: MessageCatalogue }>> = {
  'zh-CN': () => import('./zh-CN'),
  'zh-TW': () => import('./zh-TW'),
  'en-US': () => import('./en-US'),
  'ja-JP': () => import('./ja-JP'),
  'ko-KR': () => import('./ko-KR'),
  'ru-RU': () => import('./ru-RU'),
  'fr-FR': () => import('./fr-FR'),
  'de-DE': () => import('./de-DE'),
  'es-ES': () => import('./es-ES'),
  'it-IT': () => import('./it-IT'),
  'pt-PT': () => import('./pt-PT'),
}

export function flattenMessages(tree: MessageCatalogue): Texts {
  const texts = new Map<string, string>()
  const collect = (branch: MessageCatalogue, path: string): void => {
    for (const [name, entry] of Object.entries(branch)) {
      if (typeof entry === 'string') texts.set(path + name, entry)
      else collect(entry, `${path}${name}.`)
    }
  }
  collect(tree, '')
  return texts
}

/** What the page says when nothing more can be loaded. */
export const FAILURE_TEXTS = flattenMessages({ bootFailure })

export const fetchTexts = async (locale: Locale): Promise<Texts> =>
  flattenMessages((await LOADERS[locale]()).default)
