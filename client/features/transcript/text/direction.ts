/** Which way a line of transcript runs, and the standard language tag that it carries. */
import { isTraditionalChineseAlias } from '@/realtime/catalogue'
import { isChineseLang } from './chineseLanguages'
import type { ChineseScript } from './chineseScript'

export type TextDirection = 'ltr' | 'rtl'

const RTL_LANGUAGES: ReadonlySet<string> = new Set('ar he fa ur yi iw ji ps sd ug ku'.split(' '))

/** Arabic and Hebrew letters with their supplements and presentation forms. */
const RTL_LETTER = /[\u0590-\u06FF\u0750-\u077F\u08A0-\u08FF\uFB50-\uFDFF\uFE70-\uFEFF]/

export function isRtlLanguage(code: string | null | undefined): boolean {
  return RTL_LANGUAGES.has((code ?? '').toLowerCase().split('-', 1)[0]!)
}

export function getTextDirection(code: string | null | undefined, text?: string | null): TextDirection {
  return isRtlLanguage(code) || (text ? RTL_LETTER.test(text) : false) ? 'rtl' : 'ltr'
}

const TAG = /^[a-z]{2,3}(?:-[a-z0-9]{2,8})*$/i

/**
 * The tag decides about letter shapes, hyphenation and the reading voice, so it names the script that
 * is shown. Codes that aren't languages, such as the automatic one, give no tag.
 */
export function toLanguageTag(
  code: string | null | undefined,
  chineseScript?: ChineseScript,
): string | undefined {
  const plain = (code ?? '').trim().replaceAll('_', '-')
  if (isChineseLang(plain)) {
    const traditional = chineseScript ? chineseScript === 'traditional' : isTraditionalChineseAlias(plain)
    return traditional ? 'zh-Hant' : 'zh-CN'
  }
  return plain.toLowerCase() !== 'auto' && TAG.test(plain) ? plain : undefined
}
