import { type App, watchEffect } from 'vue'
import { type Texts, flattenMessages } from './catalogues'
import { FALLBACK_LOCALE, type Locale } from './choice'
import { currentLocale, getCurrentLocale, ownTexts } from './current'
import type { MessageKey, MessageCatalogue, PathsOf } from './keys'
import { formatMessage, type MessageValues } from './message'

/**
 * The text of a message in the current language, else in English, else the key itself. A count chooses
 * between the two forms of a message that has them; it stands in place of the values or after them.
 */
export function t(key: MessageKey, values?: MessageValues | number, count?: number): string {
  const text = ownTexts().get(key) ?? ownTexts(FALLBACK_LOCALE).get(key)
  return text === undefined ? key : formatMessage(text, values, count)
}

/** The two halves of a message around a placeholder that an element fills, such as a link. */
export function textAround(key: MessageKey, placeholder: string): [before: string, after: string] {
  const [before = '', after = ''] = t(key, { [placeholder]: '\0' }).split('\0')
  return [before, after]
}

/** Whether a language itself has the message; the English stand-in doesn't count. */
export function hasMessage(key: MessageKey, locale?: Locale): boolean {
  return ownTexts(locale).has(key)
}

/** A message exactly as a language has it (see `loadLocale`), or null where it has none. */
export function ownMessage(key: MessageKey, locale?: Locale): string | null {
  return ownTexts(locale).get(key) ?? null
}

/** `t` over a small table that a screen brings along, in the current language, else in English. */
export function createMessageScope<Tree extends MessageCatalogue>(
  tables: Readonly<Record<Locale, Tree>>,
): (key: PathsOf<Tree>, values?: MessageValues | number, count?: number) => string {
  const catalogues = new Map<Locale, Texts>()
  const textsOf = (locale: Locale): Texts => {
    const texts = catalogues.get(locale) ?? flattenMessages(tables[locale])
    catalogues.set(locale, texts)
    return texts
  }
  return (key, values, count) => {
    const text = textsOf(getCurrentLocale()).get(key) ?? textsOf(FALLBACK_LOCALE).get(key)
    return text === undefined ? key : formatMessage(text, values, count)
  }
}

/** What the application installs: `$t` for templates. */
export const i18n = {
  t,
  hasMessage,
  locale: currentLocale,
  install(app: App): void {
    app.config.globalProperties.$t = t
    // Chooses letter shapes, line breaks and a screen reader's voice. The root's changes only by choice.
    watchEffect(() => (document.body.lang = currentLocale.value))
  },
}

declare module 'vue' {
  interface ComponentCustomProperties {
    $t: typeof t
  }
}
