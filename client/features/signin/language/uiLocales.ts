import type { Locale } from '@/locales'

export interface UiLocaleOption {
  code: Locale
  /** Written in the language itself, the same for every reader. */
  name: string
  /** Language whose flag stands for it. */
  flag: string
}

export const UI_LOCALE_OPTIONS: readonly UiLocaleOption[] = [
  { code: 'zh-CN', name: '中文（简体）', flag: 'zh' },
  { code: 'zh-TW', name: '中文（繁體）', flag: 'zh' },
  { code: 'en-US', name: 'English', flag: 'en' },
  { code: 'ja-JP', name: '日本語', flag: 'ja' },
  { code: 'ko-KR', name: '한국어', flag: 'ko' },
  { code: 'ru-RU', name: 'Русский', flag: 'ru' },
  { code: 'fr-FR', name: 'Français', flag: 'fr' },
  { code: 'de-DE', name: 'Deutsch', flag: 'de' },
  { code: 'es-ES', name: 'Español', flag: 'es' },
  { code: 'it-IT', name: 'Italiano', flag: 'it' },
  { code: 'pt-PT', name: 'Português', flag: 'pt' },
]
