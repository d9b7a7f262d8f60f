/** Interpretation models and languages: what can be chosen, what it is called, where it runs. */
export type * from './catalog'
export { DEFAULT_MAX_TARGET_LANGS } from './catalog'
export { getBuiltInLanguageFlag, getLanguageFlagUrl, LANGUAGE_FLAG_IMAGES, onFlagImageError } from './flags'
export {
  AUTO_LANGUAGE,
  getDefaultCounterpartLanguage,
  isReversePair,
  isTraditionalChineseAlias,
  langMatches,
  normalizeLangCode,
  normalizeTraditionalChineseCode,
  parseLangPair,
  reverseLangPair,
} from './languageCodes'
export {
  DEFAULT_MULTI_TARGET_LANGS,
  SPEECH_SHARE_LANGUAGE_CODES,
  SUMMARY_LANGUAGE_CODES,
} from './languageLists'
export {
  buildLanguageOptions,
  getCatalogLanguages,
  getLanguageDisplayName,
  getLanguageShortName,
  isSpeechShareSourceLanguage,
  isSpeechShareTargetLanguage,
  sortLanguageOptions,
} from './languages'
export {
  getAutomaticModel,
  getDefaultModelForPair,
  getModelCandidates,
  getPairModelCandidates,
  getSpeechShareModel,
  getSpeechShareModels,
  isModelSupportedForPair,
} from './modelChoice'
export { normalizeModelCode } from './modelCodes'
export {
  getModelDescription,
  getModelDisplayName,
  getSpeechShareTranslationMode,
  getVisibleModel,
  isModelAvailable,
  modelSupportsAiAssistant,
  normalizeTranslationMode,
} from './modelInfo'
export { isSpeechShareReleaseEnabled, rejectReleaseDisabled } from './releaseSwitch'
export { getRealtimeCatalog, refreshRealtimeCatalog } from './snapshot'
export {
  buildSpeechShareTargetList,
  findAutoSourceSpeechShareModel,
  getSpeechShareModelTargetLangs,
  getSpeechShareSelectableLangs,
  speechShareModelSupportsAutoTarget,
  supportsSpeechShareTargets,
} from './speechShareLanguages'
