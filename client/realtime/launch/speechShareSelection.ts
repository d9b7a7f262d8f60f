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

/**
 * Serves as raw input to the fitting, so its values may be unsupported, repeated or in another
 * order.
 */
export interface SpeechShareLanguages {
  readonly sourceLang: string
  readonly mainTargetLang: string
  readonly targetLangs: readonly string[]
}

/**
 * The order matters: `fitLanguagesToModel` falls back to the first entry, which is automatic
 * detection where the model allows it.
 */
const sourcesOf = (model: SpeechShareModelEntry): string[] => [
  ...(model.allowAutoSource ? [AUTO_LANGUAGE] : []),
  ...model.sourceLangs.map(normalizeLangCode),
]

/**
 * Aliases of traditional Chinese are dropped after normalizing, so `toModelTarget` answers empty
 * for them even if the model lists them.
 */
const targetsOf = (model: SpeechShareModelEntry): string[] =>
  model.targetLangs.map(normalizeLangCode).filter((language) => !isTraditionalChineseAlias(language))

/**
 * A maximum of 0 counts as not given and yields the default.
 */
const maxTargetsOf = (model: SpeechShareModelEntry): number =>
  model.maxTargetLangs || DEFAULT_MAX_TARGET_LANGS

/** Nobody needs a translation into the language that is spoken. */
const isSpoken = (language: string, source: string): boolean =>
  source !== AUTO_LANGUAGE && langMatches(language, source)

/** The source when the model takes it, else empty. */
export function toModelSource(model: SpeechShareModelEntry, value: unknown): string {
  // The comparison is on normalized codes and the normalized code is returned, so callers should
  // store the result, not their input.
  const code = normalizeLangCode(value)
  return sourcesOf(model).includes(code) ? code : ''
}

/** The target when the model offers it, else empty. */
export function toModelTarget(model: SpeechShareModelEntry, value: unknown): string {
  const code = normalizeLangCode(value)
  return targetsOf(model).includes(code) ? code : ''
}

/**
 * Prefers the source's usual counterpart, then the first offered language that is not spoken. If
 * the counterpart were `en` and the model offered `ja, fr, de` for the source `ja`, the result
 * would be `fr`. With nothing left it still returns the counterpart, which the model may not
 * offer.
 */
export function getDefaultMainTarget(model: SpeechShareModelEntry, source: string): string {
  const counterpart = getDefaultCounterpartLanguage(source)
  const offered = targetsOf(model).filter((language) => !isSpoken(language, source))
  return offered.includes(counterpart) ? counterpart : (offered[0] ?? counterpart)
}

/**
 * An unsupported target and one equal to the spoken language are treated alike: both give way to
 * the default.
 */
function toMainTarget(model: SpeechShareModelEntry, source: string, value: string): string {
  const target = toModelTarget(model, value)
  return target && !isSpoken(target, source) ? target : getDefaultMainTarget(model, source)
}

/** The main target first, then the chosen ones in order. */
function toAudience(
  model: SpeechShareModelEntry,
  source: string,
  main: string,
  values: readonly string[],
): string[] {
  // The main target runs through the same filters as the others, and the `Set` below keeps first
  // occurrences. With source `en`, main `ja` and values `fr, ja, fr`, all offered, the result is
  // `ja, fr`.
  const usable = [main, ...values]
    .map((value) => toModelTarget(model, value))
    .filter((language) => language && !isSpoken(language, source))
  // Falls back to the main target so that the audience is never empty.
  return usable.length > 0 ? [...new Set(usable)] : [main]
}

/** A whole selection made valid for a model, cut to as many languages as the model translates at once. */
export function fitLanguagesToModel(
  model: SpeechShareModelEntry,
  languages: SpeechShareLanguages,
): { sourceLang: string; mainTargetLang: string; targetLangs: string[] } {
  // Each step needs the one before: the main target depends on the settled source, the audience on
  // both. As the main target comes first, the cut at the end drops later choices before it.
  const sourceLang = toModelSource(model, languages.sourceLang) || sourcesOf(model)[0] || AUTO_LANGUAGE
  const mainTargetLang = toMainTarget(model, sourceLang, languages.mainTargetLang)
  const targetLangs = toAudience(model, sourceLang, mainTargetLang, languages.targetLangs)
  return { sourceLang, mainTargetLang, targetLangs: targetLangs.slice(0, maxTargetsOf(model)) }
}

export type SpeechShareSelection = ReturnType<typeof createSpeechShareSelection>

export function createSpeechShareSelection(
  state: Pick<
    SelectionState,
    'speechShareModelCode' | 'speechShareSourceLang' | 'speechShareMainTargetLang' | 'speechShareTargetLangs'
  >,
) {
  // The computed values below look at the selection through the current model without changing the
  // refs, so the raw choices survive until `normalizeSpeechShareSelectionsForModel` writes back.
  const model = computed(() => getSpeechShareModel(state.speechShareModelCode.value))
  // A source that the model doesn't take reads as `AUTO_LANGUAGE` here, whereas writing back puts
  // in the model's first source.
  const normalizedSpeechShareSourceLang = computed(
    () => toModelSource(model.value, state.speechShareSourceLang.value) || AUTO_LANGUAGE,
  )
  const normalizedSpeechShareMainTargetLang = computed(() =>
    toMainTarget(model.value, normalizedSpeechShareSourceLang.value, state.speechShareMainTargetLang.value),
  )
  // Not cut to the model's maximum; that happens only in `fitLanguagesToModel`.
  const normalizedSpeechShareAudienceTargetLangs = computed(() =>
    toAudience(
      model.value,
      normalizedSpeechShareSourceLang.value,
      normalizedSpeechShareMainTargetLang.value,
      state.speechShareTargetLangs.value,
    ),
  )
  // One pair for each audience language, main target first: `en` with `ja, fr` gives `en-ja,
  // en-fr`.
  const pairsFrom = (source: string): string[] =>
    normalizedSpeechShareAudienceTargetLangs.value.map((target) => `${source}-${target}`)

  /** Writes the choices back as the model can serve them. */
  function normalizeSpeechShareSelectionsForModel(
    modelCode: string = state.speechShareModelCode.value,
  ): void {
    // All three raw values are read before any is written, so the fitting works on one consistent
    // selection.
    const fitted = fitLanguagesToModel(getSpeechShareModel(modelCode), {
      sourceLang: state.speechShareSourceLang.value,
      mainTargetLang: state.speechShareMainTargetLang.value,
      targetLangs: state.speechShareTargetLangs.value,
    })
    state.speechShareSourceLang.value = fitted.sourceLang
    state.speechShareMainTargetLang.value = fitted.mainTargetLang
    state.speechShareTargetLangs.value = fitted.targetLangs
  }

  // The local multi-target pairs name `AUTO_LANGUAGE` as source whatever source is chosen, but
  // their targets are still filtered against the chosen one.
  return {
    normalizedSpeechShareSourceLang,
    normalizedSpeechShareMainTargetLang,
    normalizedSpeechShareAudienceTargetLangs,
    speechShareMainLangPair: computed(
      () => `${normalizedSpeechShareSourceLang.value}-${normalizedSpeechShareMainTargetLang.value}`,
    ),
    localMultiTargetMainLangPair: computed(
      () => `${AUTO_LANGUAGE}-${normalizedSpeechShareMainTargetLang.value}`,
    ),
    speechShareTransLangList: computed(() => pairsFrom(normalizedSpeechShareSourceLang.value)),
    localMultiTargetTransLangList: computed(() => pairsFrom(AUTO_LANGUAGE)),
    maxTargetLangs: computed(() => maxTargetsOf(model.value)),
    // These three look up the model at the time of the call. The first two answer with an empty
    // string for an unsupported language, which callers must check before storing it.
    normalizeSpeechShareSourceLangValue: (value: unknown) => toModelSource(model.value, value),
    normalizeSpeechShareTargetLang: (value: unknown) => toModelTarget(model.value, value),
    getDefaultSupportedSpeechShareMainTargetLang: (source: string) =>
      getDefaultMainTarget(model.value, source),
    normalizeSpeechShareSelectionsForModel,
  }
}
