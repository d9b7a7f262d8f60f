/** Language codes and pairs: how they are written, normalised and compared. */

/** Chinese in Traditional script. The mixed case is part of the code. */
export const TRADITIONAL_CHINESE_CODE = 'zhHant'

/** "Detect the language": only ever a source. */
export const AUTO_LANGUAGE = 'auto'

/** The spellings that pickers and flags take for Traditional Chinese; Hong Kong's tag is one of them. */
const PICKER_ALIASES: ReadonlySet<string> = new Set(['zhhant', 'zh-hant', 'zh-tw', 'zh-hk'])

/**
 * The spellings folded in codes that go to the service. Hong Kong's tag stays as it is here: the
 * service reads it as Cantonese for speech.
 */
const CODE_ALIASES: ReadonlySet<string> = new Set(['zhhant', 'zhtw', 'zh-hant', 'zh-tw'])

/** Text and numbers as trimmed text; anything else a peer may send counts as nothing. */
export function toText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''
}

export function isTraditionalChineseAlias(code: unknown): boolean {
  return PICKER_ALIASES.has(toText(code).replace('_', '-').toLowerCase())
}

export function normalizeTraditionalChineseCode(code: string): string {
  return isTraditionalChineseAlias(code) ? TRADITIONAL_CHINESE_CODE : code
}

export function normalizeLangCode(value: unknown): string {
  const code = toText(value).toLowerCase().replaceAll('_', '-')
  return CODE_ALIASES.has(code) ? TRADITIONAL_CHINESE_CODE : code
}

/** Source and target of a pair, or null when either is missing. A second hyphen belongs to the target. */
export function parseLangPair(pair: unknown): [source: string, target: string] | null {
  const text = toText(pair)
  const hyphen = text.indexOf('-')
  if (hyphen <= 0 || hyphen === text.length - 1) return null
  const source = normalizeLangCode(text.slice(0, hyphen))
  const target = normalizeLangCode(text.slice(hyphen + 1))
  return source && target ? [source, target] : null
}

export function reverseLangPair(pair: string): string {
  const [source = '', target = ''] = pair.split('-')
  return `${target}-${source}`
}

export function isReversePair(pair: string, other: string): boolean {
  return reverseLangPair(pair) === other
}

/** Equal, or of one language: `en` and `en-US` match. Nothing matches an empty code. */
export function langMatches(a: unknown, b: unknown): boolean {
  const left = toText(a).toLowerCase()
  const right = toText(b).toLowerCase()
  if (!left || !right) return false
  return left === right || left.split('-', 1)[0] === right.split('-', 1)[0]
}

/** The language that a new selection puts opposite to a chosen one. */
export function getDefaultCounterpartLanguage(code: unknown): string {
  return normalizeLangCode(code) === 'en' ? 'zh' : 'en'
}
