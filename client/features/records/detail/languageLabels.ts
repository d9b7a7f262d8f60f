import { ownMessage, t } from '@/locales'
import { normalizeTraditionalChineseCode } from '@/realtime/catalogue'

/** A language without a name goes by its code. */
export const languageName = (code: string): string =>
  code === 'zh-TW'
    ? t('aiSummary.languages.traditionalChinese')
    : (ownMessage(`language.languages.${normalizeTraditionalChineseCode(code)}`) ?? code)
