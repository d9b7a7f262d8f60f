/** Languages as people see them: which ones a mode offers, their names, and their order in pickers. */
import { findCatalogLanguage, getBuiltInLanguageFlag, getLanguageFlagUrl } from './flags'
import { AUTO_LANGUAGE, isTraditionalChineseAlias, normalizeLangCode, parseLangPair } from './languageCodes'
import { LANGUAGE_OPTION_PRIORITY } from './languageLists'
import { getListedMode, getSpeechShareModels, isModelSupportedForPair } from './modelChoice'
import { pickLocalizedText } from './modelInfo'

export interface LanguageOption {
  readonly value: string
  /** The same picture under the two names that pickers read. */
  readonly flag: string | undefined
  readonly img: string | undefined
}

/** Every source and target of a mode, once each, in catalogue order. */
export function getCatalogLanguages(mode: string = 'pair'): string[] {
  const found = new Set<string>()
  for (const [source, { targets }] of Object.entries(getListedMode(mode)?.bySource ?? {})) {
    found.add(source)
    for (const target of Object.keys(targets)) found.add(target)
  }
  return [...found].filter((code) => code !== AUTO_LANGUAGE && !isTraditionalChineseAlias(code))
}

export function getLanguageShortName(code: string): string {
  return findCatalogLanguage(code)?.shortName || code
}

export function getLanguageDisplayName(code: string, fallback: string = code): string {
  const language = findCatalogLanguage(code)
  return language ? pickLocalizedText(language.displayNames, language.name, code) : fallback
}

function sortLanguages(codes: readonly string[]): string[] {
  const rank = (code: string): number => {
    const position = LANGUAGE_OPTION_PRIORITY.indexOf(code)
    return position < 0 ? LANGUAGE_OPTION_PRIORITY.length : position
  }
  return codes.toSorted((a, b) => rank(a) - rank(b) || a.localeCompare(b))
}

/** The picture is looked up when it is read: pictures may arrive after a list was built. */
const toOption = (value: string, find: (code: string) => string | undefined): LanguageOption => ({
  value,
  get flag() {
    return find(value)
  },
  get img() {
    return find(value)
  },
})

/** Options with the built-in pictures only. */
export function sortLanguageOptions(codes: readonly string[]): LanguageOption[] {
  return sortLanguages(codes).map((code) => toOption(code, getBuiltInLanguageFlag))
}

/** Options with the catalogue's pictures, or a placeholder where there is none. */
export function buildLanguageOptions(codes: readonly string[]): LanguageOption[] {
  return sortLanguages(codes).map((code) => toOption(code, getLanguageFlagUrl))
}

export function isPairBidirectionalForModel(pair: string, model: string): boolean {
  const languages = parseLangPair(pair)
  if (!languages) return false
  const [source, target] = languages
  return isModelSupportedForPair(source, target, model) && isModelSupportedForPair(target, source, model)
}

export function isSpeechShareSourceLanguage(value: unknown): boolean {
  const code = normalizeLangCode(value)
  return getSpeechShareModels().some(
    (model) =>
      (code === AUTO_LANGUAGE && model.allowAutoSource) ||
      model.sourceLangs.some((lang) => normalizeLangCode(lang) === code),
  )
}

export function isSpeechShareTargetLanguage(value: unknown): boolean {
  const code = normalizeLangCode(value)
  return getSpeechShareModels().some((model) =>
    model.targetLangs.some((lang) => normalizeLangCode(lang) === code),
  )
}
