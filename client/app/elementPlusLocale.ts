/*
 * Keeps Element Plus's control texts in step with the interface language. A watcher on the locale
 * loads the matching pack into `pack`, and the exported value lays our close labels over it. Until
 * a pack has arrived, or when loading fails, the former one stays, which is English at first.
 */
import { computed, shallowRef, watch } from 'vue'
import en from 'element-plus/es/locale/lang/en'
import type { Language } from 'element-plus/es/locale'
import { getCurrentLocale, i18n, t, type Locale } from '@/locales'

type Pack = { default: Language }

/** Element Plus's texts, and the date library's locale, which tells its calendar where weeks begin. */
const PACKS: Record<Exclude<Locale, 'en-US'>, () => [Promise<Pack>, Promise<unknown>]> = {
  'zh-CN': () => [import('element-plus/es/locale/lang/zh-cn'), import('dayjs/locale/zh-cn')],
  'zh-TW': () => [import('element-plus/es/locale/lang/zh-tw'), import('dayjs/locale/zh-tw')],
  'ja-JP': () => [import('element-plus/es/locale/lang/ja'), import('dayjs/locale/ja')],
  'ko-KR': () => [import('element-plus/es/locale/lang/ko'), import('dayjs/locale/ko')],
  'ru-RU': () => [import('element-plus/es/locale/lang/ru'), import('dayjs/locale/ru')],
  'fr-FR': () => [import('element-plus/es/locale/lang/fr'), import('dayjs/locale/fr')],
  'de-DE': () => [import('element-plus/es/locale/lang/de'), import('dayjs/locale/de')],
  'es-ES': () => [import('element-plus/es/locale/lang/es'), import('dayjs/locale/es')],
  'it-IT': () => [import('element-plus/es/locale/lang/it'), import('dayjs/locale/it')],
  'pt-PT': () => [import('element-plus/es/locale/lang/pt'), import('dayjs/locale/pt')],
}

const pack = shallowRef<Language>(en)

/**
 * English comes with the module and needs no loading. For the others both imports must succeed, so
 * the texts never change before the date library has its locale.
 */
async function loadPack(locale: Locale): Promise<void> {
  const [texts] = locale === 'en-US' ? [{ default: en }] : await Promise.all(PACKS[locale]())
  // A slow load must not overwrite a later choice: if the person goes from `ja-JP` to `fr-FR`
  // meanwhile, the Japanese pack finds another locale current and is dropped.
  if (getCurrentLocale() === locale) pack.value = texts.default
}

watch(
  i18n.locale,
  (locale) => {
    loadPack(locale).catch((error: unknown) => console.warn('[main] Control texts not loaded:', error))
  },
  { immediate: true },
)

/** Element Plus's own texts in the interface language, its close labels from our catalogue. */
export const elementPlusLocale = computed<Language>(() => {
  const close = t('common.close')
  const kit = pack.value.el as Record<string, unknown>
  // Copies one section and replaces one key in it. A section that the pack lacks becomes an object
  // with that key alone, as spreading undefined adds nothing.
  const withClose = (name: string, key: string): Record<string, unknown> => ({
    ...(kit[name] as Record<string, unknown> | undefined),
    [key]: close,
  })
  return {
    ...pack.value,
    el: {
      ...pack.value.el,
      tag: withClose('tag', 'close'),
      dialog: withClose('dialog', 'close'),
      drawer: withClose('drawer', 'close'),
      messagebox: withClose('messagebox', 'close'),
    },
  } as Language
})
