/** Simplified and Traditional Chinese. */
import { isTraditionalChineseAlias } from '@/realtime/catalogue'
import { isChineseLang } from './chineseLanguages'
import { onDemand } from './onDemand'

export type ChineseScript = 'simplified' | 'traditional'
/** Characters as written in Hong Kong or Taiwan. */
export type ChineseVariant = 'hk' | 'tw'

type Convert = (text: string) => string

const simplifier = onDemand('The dictionary for Simplified Chinese', async () => {
  const { Converter } = await import('opencc-js/t2cn')
  return { convert: remember(Converter({ from: 't', to: 'cn' })) }
})

const traditionalizer = onDemand('The dictionary for Traditional Chinese', async () => {
  const { Converter } = await import('opencc-js/cn2t')
  return {
    tw: remember(Converter({ from: 'cn', to: 'tw' })),
    hk: remember(Converter({ from: 'cn', to: 'hk' })),
  }
})

const REMEMBERED_TEXTS = 500

/** The same few sentences are drawn again and again while the newest one grows. */
function remember(convert: Convert): Convert {
  const known = new Map<string, string>()
  return (text) => {
    const before = known.get(text)
    if (before !== undefined) return before
    if (known.size >= REMEMBERED_TEXTS) known.delete(known.keys().next().value!)
    const converted = convert(text)
    known.set(text, converted)
    return converted
  }
}

const HAN = /\p{Script=Han}/u

export function convertChineseVariant(text: string, variant: ChineseVariant): string {
  return HAN.test(text) ? (traditionalizer.use()?.[variant](text) ?? text) : text
}

export const toTraditionalChinese = (text: string): string => convertChineseVariant(text, 'tw')

export function toSimplifiedChinese(text: string): string {
  return HAN.test(text) ? (simplifier.use()?.convert(text) ?? text) : text
}

/** The choice made for a task or a view, else the script of the interface language. */
export function resolveChineseScript(
  override: ChineseScript | null | undefined,
  locale: string,
): ChineseScript {
  return override ?? (locale === 'zh-TW' ? 'traditional' : 'simplified')
}

/** Text in other languages stays as it is; a missing text is an empty one. */
export function convertChineseScript(
  text: string | null | undefined,
  language: string | null | undefined,
  script: ChineseScript,
): string {
  if (!text || !isChineseLang(language)) return text ?? ''
  if (script === 'simplified') return toSimplifiedChinese(text)
  return isTraditionalChineseAlias(language) ? text : toTraditionalChinese(text)
}

/** Stored transcripts follow the same rules as live ones. */
export const resolveTranscriptChineseScript = (
  stored: string | null | undefined,
  locale: string,
): ChineseScript =>
  resolveChineseScript(stored === 'traditional' || stored === 'simplified' ? stored : null, locale)
export const convertTranscriptChineseScript = convertChineseScript

/** A summary is shown in the script that its own language names. */
export function convertSummaryChineseScript(
  text: string | null | undefined,
  language: string | null | undefined,
): string {
  return convertChineseScript(
    text,
    language,
    isTraditionalChineseAlias(language) ? 'traditional' : 'simplified',
  )
}

/** Brings the dictionaries in ahead of the first text, for callers that show a text only once. */
export async function loadChineseScripts(script?: ChineseScript): Promise<void> {
  await Promise.all([
    script === 'traditional' ? undefined : simplifier.load(),
    script === 'simplified' ? undefined : traditionalizer.load(),
  ])
}
