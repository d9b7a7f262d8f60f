import { computed, shallowRef, watch } from 'vue'
import en from 'element-plus/es/locale/lang/en'
import type { Language } from 'element-plus/es/locale'
import { getCurrentLocale, i18n, t, type Locale } from '@/locales'

type Pack = { default: Language }

const PACKS: Record<Exclude<Locale, 'en-US'>, () => Promise<Pack>> = {
  'zh-CN': () => import('element-plus/es/locale/lang/zh-cn'),
  'zh-TW': () => import('element-plus/es/locale/lang/zh-tw'),
  'ja-JP': () => import('element-plus/es/locale/lang/ja'),
  'ko-KR': () => import('element-plus/es/locale/lang/ko'),
  'ru-RU': () => import('element-plus/es/locale/lang/ru'),
  'fr-FR': () => import('element-plus/es/locale/lang/fr'),
  'de-DE': () => import('element-plus/es/locale/lang/de'),
  'es-ES': () => import('element-plus/es/locale/lang/es'),
  'it-IT': () => import('element-plus/es/locale/lang/it'),
  'pt-PT': () => import('element-plus/es/locale/lang/pt'),
}

const pack = shallowRef<Language>(en)

async function loadPack(locale: Locale): Promise<void> {
  const loaded = locale === 'en-US' ? en : (await PACKS[locale]()).default
  if (getCurrentLocale() === locale) pack.value = loaded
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
