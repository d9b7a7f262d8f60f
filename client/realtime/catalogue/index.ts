/** Interpretation models and languages: what can be chosen, what it is called, where it runs. */
export {
  aiConfigApi,
  type AiConfigChanges,
  type AiConfigRecord,
  type KeywordEntry,
} from './assistant/aiConfigApi'
export {
  formatKeywordEntry,
  keywordContainsComma,
  type KeywordFormatError,
  type ParsedKeyword,
  parseKeywordList,
  parseStructuredKeyword,
} from './assistant/keywords'
export {
  buildKeywordsCsvTemplate,
  KEYWORDS_CSV_HEADER,
  KeywordsCsvFileError,
  type KeywordsCsvFailure,
  splitCsvRows,
} from './assistant/keywordsCsv'
export {
  personalizationApi,
  type PersonalizationSection,
  type PersonalizationView,
} from './assistant/personalizationApi'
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
  canManageEnterprise,
  ENTERPRISE_INVITE_CONFLICT_CODE,
  ENTERPRISE_REPORT_TIMEOUT_MS,
  EnterpriseInvitationStatus,
  EnterpriseMemberRole,
  type EnterpriseMembership,
  type EnterpriseMemberStatus,
  isInvitationPending,
  isMemberSubscribed,
} from './organisation/membership'
export { getEnterpriseSubscriptionPackages, type SeatPackage } from './organisation/seatPackages'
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
  type ModelChoiceMode,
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
  emptyPage,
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
