/** Which languages a presentation or a multilingual task can use with a given model. */
import { DEFAULT_MAX_TARGET_LANGS, type SpeechShareModelEntry } from './catalog'
import { isTraditionalChineseAlias, normalizeLangCode } from './languageCodes'
import { isSpeechShareTargetLanguage } from './languages'
import { getSpeechShareModel } from './modelChoice'

type ModelLanguages = Pick<SpeechShareModelEntry, 'sourceLangs' | 'targetLangs'> &
  Partial<Pick<SpeechShareModelEntry, 'maxTargetLangs' | 'allowAutoSource'>>

const lists = (languages: readonly string[], code: string): boolean =>
  languages.some((language) => normalizeLangCode(language) === normalizeLangCode(code))

/** The model detects the spoken language and translates into the target. */
export function speechShareModelSupportsAutoTarget(
  model: ModelLanguages | null | undefined,
  target: string,
): boolean {
  return Boolean(model?.allowAutoSource && lists(model.targetLangs, target))
}

export function findAutoSourceSpeechShareModel<T extends ModelLanguages>(
  models: readonly T[],
  target: string,
): T | undefined {
  return models.find((model) => speechShareModelSupportsAutoTarget(model, target))
}

export function filterSpeechShareTargets(
  model: ModelLanguages | null | undefined,
  languages: readonly string[],
): string[] {
  return model ? languages.filter((language) => lists(model.targetLangs, language)) : []
}

/** Languages that can be spoken and read alike, which is what a multilingual task needs. */
export function getSpeechShareSelectableLangs(
  model: ModelLanguages | null | undefined,
  languages: readonly string[],
): string[] {
  return filterSpeechShareTargets(model, languages).filter((language) => lists(model!.sourceLangs, language))
}

export function supportsSpeechShareTargets(
  model: ModelLanguages | null | undefined,
  targets: readonly string[],
  languages: readonly string[],
): boolean {
  const selectable = getSpeechShareSelectableLangs(model, languages)
  return (
    targets.length <= (model?.maxTargetLangs ?? DEFAULT_MAX_TARGET_LANGS) &&
    targets.every((target) => lists(selectable, target))
  )
}

/** The main target first, then the others; usable languages only, once each. */
export function buildSpeechShareTargetList(
  main: string,
  others: readonly string[],
  maximum: number = DEFAULT_MAX_TARGET_LANGS,
): string[] {
  const codes = [main, ...others].map(normalizeLangCode).filter(isSpeechShareTargetLanguage)
  return [...new Set(codes)].slice(0, maximum)
}

export function getSpeechShareModelTargetLangs(code: unknown): string[] {
  const targets = getSpeechShareModel(code).targetLangs.map(normalizeLangCode)
  return targets.filter((language) => !isTraditionalChineseAlias(language))
}
