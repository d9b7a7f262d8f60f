/** Speech language codes, and the English names that voices are grouped under. */
import { TRADITIONAL_CHINESE_CODE } from '../catalogue/languageCodes'
import type { TtsVoiceGroup } from './catalog'

/**
 * Keys are in the form that `normalizeTtsLanguageCode` looks up, lower case with a hyphen; one
 * written otherwise would never match. `zhhant` brings the mixed-case code back to itself, so a
 * normalised code can be normalised again.
 */
const ALIASES: ReadonlyMap<string, string> = new Map([
  ['zhhant', TRADITIONAL_CHINESE_CODE],
  ['zh-hant', TRADITIONAL_CHINESE_CODE],
  ['zh-tw', TRADITIONAL_CHINESE_CODE],
  ['zh-hk', 'yue'],
  ['zh-cn', 'zh'],
  ['cmn', 'zh'],
])

/** Hong Kong's tag means Cantonese here: what counts is the sound, not the script. */
export function normalizeTtsLanguageCode(value: string | null | undefined): string {
  // Null and undefined become an empty string, which has no alias and is returned as it is.
  const code = (value ?? '').trim().replace('_', '-').toLowerCase()
  return ALIASES.get(code) ?? code
}

/**
 * These names are also compared below to tell Chinese voices and their groups, so the table has to
 * use the same constants.
 */
const MANDARIN = 'Chinese(Mandarin)'
const CANTONESE = 'Chinese(Cantonese)'
const DIALECT = 'Chinese(Dialect)'

export const LANGUAGE_ENGLISH_NAMES: Readonly<Record<string, string>> = {
  en: 'English',
  ar: 'Arabic',
  'zh-HK': CANTONESE,
  yue: CANTONESE,
  zh: MANDARIN,
  'zh-CN': MANDARIN,
  'zh-TW': MANDARIN,
  zhHant: MANDARIN,
  nl: 'Dutch',
  fr: 'French',
  de: 'German',
  id: 'Indonesian',
  it: 'Italian',
  ja: 'Japanese',
  ko: 'Korean',
  pt: 'Portuguese',
  ru: 'Russian',
  es: 'Spanish',
  tr: 'Turkish',
  uk: 'Ukrainian',
  vi: 'Vietnamese',
  th: 'Thai',
  pl: 'Polish',
  ro: 'Romanian',
  el: 'Greek',
  cs: 'Czech',
  fi: 'Finnish',
  hi: 'Hindi',
  bg: 'Bulgarian',
  da: 'Danish',
  he: 'Hebrew',
  ms: 'Malay',
  fa: 'Persian',
  sk: 'Slovak',
  sv: 'Swedish',
  hr: 'Croatian',
  tl: 'Filipino',
  hu: 'Hungarian',
  no: 'Norwegian',
  sl: 'Slovenian',
  ca: 'Catalan',
  nn: 'Nynorsk',
  ta: 'Tamil',
  af: 'Afrikaans',
  kk: 'Kazakh',
  bn: 'Bengali',
  te: 'Telugu',
  kn: 'Kannada',
  gu: 'Gujarati',
  ml: 'Malayalam',
  mr: 'Marathi',
  ur: 'Urdu',
  pa: 'Punjabi',
  lt: 'Lithuanian',
  lv: 'Latvian',
  et: 'Estonian',
  sr: 'Serbian',
  gl: 'Galician',
  eu: 'Basque',
  is: 'Icelandic',
}

/**
 * A plain lookup would also find inherited members, such as `constructor`, and return something
 * that is no name.
 */
const nameOf = (code: string): string | undefined =>
  Object.hasOwn(LANGUAGE_ENGLISH_NAMES, code) ? LANGUAGE_ENGLISH_NAMES[code] : undefined

/**
 * Tries the code as written, then normalised, and otherwise returns the input: `ZH-HK` is no key,
 * becomes `yue` and gives Chinese(Cantonese). An English name comes back unchanged, which is why
 * the functions below accept names too.
 */
export function getLanguageEnglishName(code: string): string {
  return nameOf(code) ?? nameOf(normalizeTtsLanguageCode(code)) ?? code
}

/** Takes a code or an English name. */
export function isChineseVoiceLanguage(value: string): boolean {
  return [MANDARIN, CANTONESE, DIALECT].includes(getLanguageEnglishName(value))
}

/**
 * Whatever is neither Cantonese nor dialect counts as mandarin, even `fr`, so the answer means
 * something only where `isChineseVoiceLanguage` holds.
 */
export function getChineseVoiceGroup(value: string): TtsVoiceGroup {
  const name = getLanguageEnglishName(value)
  if (name === CANTONESE) return 'cantonese'
  return name === DIALECT ? 'dialect' : 'mandarin'
}
