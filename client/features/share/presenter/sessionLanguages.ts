/** The settings that belong to a share which the service already holds. */
import {
  AUTO_LANGUAGE,
  getSpeechShareModels,
  isSpeechShareSourceLanguage,
  isSpeechShareTargetLanguage,
  normalizeLangCode,
  type SpeechShareModelEntry,
} from '@/realtime/catalogue'
import { languagesOfPairs } from '../api/shareRules'

function serves(model: SpeechShareModelEntry, source: string, targets: readonly string[]): boolean {
  const takesSource =
    source === AUTO_LANGUAGE
      ? model.allowAutoSource
      : model.sourceLangs.map(normalizeLangCode).includes(source)
  const offered = model.targetLangs.map(normalizeLangCode)
  return takesSource && targets.every((target) => offered.includes(target))
}

/** The current model stays where it serves; there is none where no model does. */
export function settingsOfPairs(langPairs: readonly string[], currentModel: string) {
  const given = languagesOfPairs(langPairs)
  const source = isSpeechShareSourceLanguage(given.source) ? given.source : AUTO_LANGUAGE
  const targets = given.targets.filter(isSpeechShareTargetLanguage)
  const models = getSpeechShareModels()
    .filter((model) => serves(model, source, targets))
    .map(({ publicModelCode }) => publicModelCode)
  return { source, targets, model: models.includes(currentModel) ? currentModel : models[0] }
}
