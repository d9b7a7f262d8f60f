/** Which languages and models go together in each mode of translation. */
import {
  AUTO_LANGUAGE,
  buildLanguageOptions,
  DEFAULT_MAX_TARGET_LANGS,
  findAutoSourceSpeechShareModel,
  getCatalogLanguages,
  getModelCandidates,
  getSpeechShareModels,
  getSpeechShareSelectableLangs,
  getSpeechShareTranslationMode,
  langMatches,
  normalizeLangCode,
  normalizeModelCode,
  type SpeechShareModelEntry,
  speechShareModelSupportsAutoTarget,
  supportsSpeechShareTargets,
} from '@/realtime/catalogue'
import type { SegmentationMode } from '@/realtime/results'
import type { OfferedModel } from './modelOptions'

export const MIN_MULTI_TARGET_LANGS = 3

export type PairMode = Exclude<SegmentationMode, 'multi_target'>

const TWO_WAY_ONLY_MODEL = '1.0'

/**
 * Normalised first, so that other spellings of a code are excluded as well.
 */
const isOneWayModel = (code: string): boolean => normalizeModelCode(code) !== TWO_WAY_ONLY_MODEL

export const hasModel = (mode: PairMode, source: string, target: string): boolean =>
  getModelCandidates(mode, source, [target]).length > 0

/** The model that detects the spoken language: the chosen one, if it can. */
export function findAutoSourceModel(model: string, target: string): SpeechShareModelEntry | undefined {
  // Tries three steps: the chosen model if it serves the target, then the catalogue's pick for
  // that target, then the first model that allows automatic detection at all. The last may not
  // serve the target, and without any such model the result is undefined.
  const models = getSpeechShareModels().filter(({ publicModelCode }) => isOneWayModel(publicModelCode))
  const chosen = models.find(({ publicModelCode }) => publicModelCode === normalizeModelCode(model))
  if (chosen && speechShareModelSupportsAutoTarget(chosen, target)) return chosen
  return (
    findAutoSourceSpeechShareModel(models, target) ?? models.find(({ allowAutoSource }) => allowAutoSource)
  )
}

/** In the order in which people look for them. */
const getListedLanguages = (mode: PairMode): string[] =>
  buildLanguageOptions(getCatalogLanguages(mode)).map(({ value }) => value)

/**
 * With automatic detection the current `target` helps to pick the model, and that model's
 * languages are the answer. Otherwise `model` plays no part: a target is valid if any model serves
 * the pair.
 */
export function getValidTargets(mode: PairMode, source: string, model: string, target: string): string[] {
  const languages = getListedLanguages(mode)
  if (source === AUTO_LANGUAGE) {
    // No detecting model means no targets. Both sides are normalised because the two lists may
    // spell a code differently.
    const offered = findAutoSourceModel(model, target)?.targetLangs.map(normalizeLangCode) ?? []
    return languages.filter((language) => offered.includes(normalizeLangCode(language)))
  }
  return languages.filter((language) => language !== source && hasModel(mode, source, language))
}

/** The interface's own language comes first. */
export function getSourceLanguages(mode: PairMode, locale: string): string[] {
  const languages = getListedLanguages(mode)
  // Only these three are moved to the front, and only if the mode lists them; for other locales
  // the order stays as it is.
  const own = languages.find(
    (language) => ['zh', 'ja', 'ko'].includes(language) && langMatches(language, locale),
  )
  const ordered = own ? [own, ...languages.filter((language) => language !== own)] : languages
  // In `pair` mode the list is returned unchecked; in the other mode a source must have at least
  // one target with a model.
  if (mode === 'pair') return ordered
  return ordered.filter((source) =>
    languages.some((language) => language !== source && hasModel(mode, source, language)),
  )
}

export function getOneWayModels(source: string, target: string): OfferedModel[] {
  const codes =
    source === AUTO_LANGUAGE
      ? getSpeechShareModels()
          .filter((model) => speechShareModelSupportsAutoTarget(model, target))
          .map(({ publicModelCode }) => publicModelCode)
      : getModelCandidates('one_way', source, [target])
  // The two-way model is taken out here for both branches, as neither has excluded it before.
  return codes.filter(isOneWayModel).map((id) => ({ id, translationMode: getSpeechShareTranslationMode(id) }))
}

/** Languages that somebody can speak while everybody else reads along. */
export function getMultiTargetLanguages(): string[] {
  const languages = getListedLanguages('pair')
  // A language counts as soon as a single model can serve it; filtering the list afterwards keeps
  // the listed order.
  const served = new Set(
    getSpeechShareModels().flatMap((model) => getSpeechShareSelectableLangs(model, languages)),
  )
  return languages.filter((language) => served.has(language))
}

/** All models while nothing much is ticked yet. */
export function getMultiTargetModels(targets: readonly string[]): OfferedModel[] {
  const languages = getMultiTargetLanguages()
  // With two or more targets a model must serve all of them together, not just each on its own.
  return getSpeechShareModels()
    .filter((model) => targets.length <= 1 || supportsSpeechShareTargets(model, targets, languages))
    .map(({ publicModelCode: id }) => ({ id, translationMode: getSpeechShareTranslationMode(id) }))
}

/**
 * An unknown model gets the default limit, as does one that states none.
 */
export const getMaxTargetLangs = (model: string): number =>
  getSpeechShareModels().find(({ publicModelCode }) => publicModelCode === normalizeModelCode(model))
    ?.maxTargetLangs ?? DEFAULT_MAX_TARGET_LANGS
