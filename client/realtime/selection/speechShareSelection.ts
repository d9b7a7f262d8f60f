/**
 * The languages of a presentation or a multilingual task, made valid for its model: the source, the
 * main target, and the audience's languages with the main target first.
 */
import { computed } from 'vue'
import { DEFAULT_MAX_TARGET_LANGS, type SpeechShareModelEntry } from '../catalogue/catalog'
import {
  AUTO_LANGUAGE,
  getDefaultCounterpartLanguage,
  isTraditionalChineseAlias,
  langMatches,
  normalizeLangCode,
} from '../catalogue/languageCodes'
import { getSpeechShareModel } from '../catalogue/modelChoice'
import type { SelectionState } from './selectionState'

export interface SpeechShareLanguages {
  readonly sourceLang: string
  readonly mainTargetLang: string
  readonly targetLangs: readonly string[]
}

const sourcesOf = (model: SpeechShareModelEntry): string[] => [
  ...(model.allowAutoSource ? [AUTO_LANGUAGE] : []),
  ...model.sourceLangs.map(normalizeLangCode),
]

const targetsOf = (model: SpeechShareModelEntry): string[] =>
  model.targetLangs.map(normalizeLangCode).filter((language) => !isTraditionalChineseAlias(language))

export const maxTargetsOf = (model: SpeechShareModelEntry): number =>
  model.maxTargetLangs || DEFAULT_MAX_TARGET_LANGS

/** Nobody needs a translation into the language that is spoken. */
export const isSpoken = (language: string, source: string): boolean =>
  source !== AUTO_LANGUAGE && langMatches(language, source)

/** The source when the model takes it, else empty. */
export function toModelSource(model: SpeechShareModelEntry, value: unknown): string {
  const code = normalizeLangCode(value)
  return sourcesOf(model).includes(code) ? code : ''
}

/** The target when the model offers it, else empty. */
export function toModelTarget(model: SpeechShareModelEntry, value: unknown): string {
  const code = normalizeLangCode(value)
  return targetsOf(model).includes(code) ? code : ''
}

function getDefaultSupportedSpeechShareMainTargetLang(model: SpeechShareModelEntry, source: string): string {
  const counterpart = getDefaultCounterpartLanguage(source)
  const offered = targetsOf(model).filter((language) => !isSpoken(language, source))
  return offered.includes(counterpart) ? counterpart : (offered[0] ?? counterpart)
}

function toMainTarget(model: SpeechShareModelEntry, source: string, value: string): string {
  const target = toModelTarget(model, value)
  return target && !isSpoken(target, source)
    ? target
    : getDefaultSupportedSpeechShareMainTargetLang(model, source)
}

/** The main target first, then the chosen ones in order. */
function toAudience(
  model: SpeechShareModelEntry,
  source: string,
  main: string,
  values: readonly string[],
): string[] {
  const usable = [main, ...values]
    .map((value) => toModelTarget(model, value))
    .filter((language) => language && !isSpoken(language, source))
  return usable.length > 0 ? [...new Set(usable)] : [main]
}

/** The languages as a model can serve them, if need be more than it translates at once. */
export function toModelLanguages(
  model: SpeechShareModelEntry,
  languages: SpeechShareLanguages,
  otherSource: string = AUTO_LANGUAGE,
): SpeechShareLanguages {
  const sourceLang = toModelSource(model, languages.sourceLang) || otherSource
  const mainTargetLang = toMainTarget(model, sourceLang, languages.mainTargetLang)
  return {
    sourceLang,
    mainTargetLang,
    targetLangs: toAudience(model, sourceLang, mainTargetLang, languages.targetLangs),
  }
}

/** A whole selection made valid for a model, cut to as many languages as the model translates at once. */
export function fitLanguagesToModel(
  model: SpeechShareModelEntry,
  languages: SpeechShareLanguages,
): SpeechShareLanguages {
  const fitted = toModelLanguages(model, languages, sourcesOf(model)[0])
  return { ...fitted, targetLangs: fitted.targetLangs.slice(0, maxTargetsOf(model)) }
}

export type SpeechShareSelection = ReturnType<typeof createSpeechShareSelection>

export function createSpeechShareSelection(
  state: Pick<
    SelectionState,
    'speechShareModelCode' | 'speechShareSourceLang' | 'speechShareMainTargetLang' | 'speechShareTargetLangs'
  >,
) {
  const model = computed(() => getSpeechShareModel(state.speechShareModelCode.value))
  const chosen = (): SpeechShareLanguages => ({
    sourceLang: state.speechShareSourceLang.value,
    mainTargetLang: state.speechShareMainTargetLang.value,
    targetLangs: state.speechShareTargetLangs.value,
  })
  const languages = computed(() => toModelLanguages(model.value, chosen()))
  const source = computed(() => languages.value.sourceLang)
  const mainTarget = computed(() => languages.value.mainTargetLang)
  const audience = computed(() => languages.value.targetLangs)
  const pairsFrom = (from: string): string[] => audience.value.map((target) => `${from}-${target}`)

  /** Writes the choices back as the model can serve them. */
  function normalizeSpeechShareSelectionsForModel(
    modelCode: string = state.speechShareModelCode.value,
  ): void {
    const fitted = fitLanguagesToModel(getSpeechShareModel(modelCode), chosen())
    state.speechShareSourceLang.value = fitted.sourceLang
    state.speechShareMainTargetLang.value = fitted.mainTargetLang
    state.speechShareTargetLangs.value = [...fitted.targetLangs]
  }

  return {
    normalizedSpeechShareSourceLang: source,
    normalizedSpeechShareMainTargetLang: mainTarget,
    normalizedSpeechShareAudienceTargetLangs: audience,
    speechShareMainLangPair: computed(() => `${source.value}-${mainTarget.value}`),
    localMultiTargetMainLangPair: computed(() => `${AUTO_LANGUAGE}-${mainTarget.value}`),
    speechShareTransLangList: computed(() => pairsFrom(source.value)),
    localMultiTargetTransLangList: computed(() => pairsFrom(AUTO_LANGUAGE)),
    normalizeSpeechShareSourceLangValue: (value: unknown) => toModelSource(model.value, value),
    normalizeSpeechShareTargetLang: (value: unknown) => toModelTarget(model.value, value),
    normalizeSpeechShareSelectionsForModel,
  }
}
