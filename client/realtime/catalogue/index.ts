/** Interpretation models and languages: what can be chosen, what it is called, where it runs. */
export type * from './catalog'
export { DEFAULT_MAX_TARGET_LANGS } from './catalog'
export {
  BUILT_IN_AI_ASSISTANT_MODELS,
  BUILT_IN_REALTIME_MODELS,
  BUILT_IN_SPEECH_SHARE_MODELS,
  FULL_AI_ASSISTANT_CAPABILITY,
} from './builtInModels'
export {
  getBuiltInLanguageFlag,
  getLanguageFlagUrl,
  GLOBE_FLAG_IMAGE,
  LANGUAGE_FLAG_IMAGES,
  loadLanguageFlags,
  onFlagImageError,
} from './flags'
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
  TRADITIONAL_CHINESE_CODE,
} from './languageCodes'
export {
  DEFAULT_MULTI_TARGET_LANGS,
  LANGUAGE_OPTION_PRIORITY,
  REALTIME_V11_LANGUAGES,
  REALTIME_V11B2_LANGUAGES,
  SPEECH_SHARE_LANGUAGE_CODES,
  SUMMARY_LANGUAGE_CODES,
} from './languageLists'
export {
  buildLanguageOptions,
  getCatalogLanguages,
  getLanguageDisplayName,
  getLanguageShortName,
  isPairBidirectionalForModel,
  isSpeechShareSourceLanguage,
  isSpeechShareTargetLanguage,
  type LanguageOption,
  sortLanguageOptions,
} from './languages'
export {
  getAutomaticModel,
  getDefaultModelForPair,
  getDefaultSpeechShareModelCode,
  getFirstModelLanguagePair,
  getModelCandidates,
  getModelLanguagePairs,
  getModelSourceLanguages,
  getModelTargetLanguages,
  getPairModelCandidates,
  getPairTargetEntry,
  getSpeechShareModel,
  getSpeechShareModels,
  isModelSupportedForPair,
} from './modelChoice'
export { DEFAULT_MODEL_CODE, getModelCodeFromId, getModelId, normalizeModelCode } from './modelCodes'
export {
  getModelAiAssistantCapability,
  getModelDescription,
  getModelDisplayName,
  getModelWsEndpoint,
  getSpeechShareTranslationMode,
  getVisibleModel,
  isModelAvailable,
  isModelSelectable,
  isPostTranslateLabelEnabled,
  modelSupportsAiAssistant,
  normalizeTranslationMode,
  resolveTranslationMode,
  toBaseModelCode,
} from './modelInfo'
export {
  isSpeechShareReleaseEnabled,
  rejectReleaseDisabled,
  SPEECH_SHARE_RELEASE_DISABLED_MESSAGE,
} from './releaseSwitch'
export { getRealtimeCatalog, refreshRealtimeCatalog } from './snapshot'
export {
  buildSpeechShareTargetList,
  filterSpeechShareTargets,
  findAutoSourceSpeechShareModel,
  getSpeechShareModelTargetLangs,
  getSpeechShareSelectableLangs,
  speechShareModelSupportsAutoTarget,
  supportsSpeechShareTargets,
} from './speechShareLanguages'
