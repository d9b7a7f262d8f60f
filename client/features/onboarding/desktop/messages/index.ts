/** The onboarding's own texts. They come with its screens, so a change of language shows at once. */
import { createMessageScope } from '@/locales'
import deDE from './de-DE'
import enUS from './en-US'
import esES from './es-ES'
import frFR from './fr-FR'
import itIT from './it-IT'
import jaJP from './ja-JP'
import koKR from './ko-KR'
import ptPT from './pt-PT'
import ruRU from './ru-RU'
import zhCN from './zh-CN'
import zhTW from './zh-TW'

export const localText = createMessageScope<typeof enUS>({
  'de-DE': deDE,
  'en-US': enUS,
  'es-ES': esES,
  'fr-FR': frFR,
  'it-IT': itIT,
  'ja-JP': jaJP,
  'ko-KR': koKR,
  'pt-PT': ptPT,
  'ru-RU': ruRU,
  'zh-CN': zhCN,
  'zh-TW': zhTW,
})
