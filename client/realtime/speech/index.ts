/** Speech synthesis: the service's calls, the voices on offer, and the rules of speaking them. */
export {
  parseProductTtsCatalog,
  parseSpeechShareTtsCatalog,
  type SpeechShareTtsCatalog,
  type SpeechShareTtsTarget,
  type ProductTtsCatalog,
  TTS_CATALOG_MIN_SCHEMA_VERSION,
  type TtsCatalogHeader,
  type TtsCatalogLanguage,
  type TtsCatalogScope,
  type TtsProvider,
  type TtsVoice,
  type TtsVoiceGroup,
} from './catalog'
export {
  cacheTtsCatalog,
  dropCachedTtsCatalog,
  normalizeTtsRegion,
  readCachedTtsCatalog,
  ttsCatalogCacheKey,
} from './catalogCache'
export { useLateSpeechNotice } from './lateSpeechNotice'
export { savePanelTts } from './panelSettings'
export * from './playerTuning'
export {
  PRODUCT_TTS_CATALOG_REFRESH_INTERVAL_MS,
  productTtsCatalog,
  productTtsCatalogStatus,
  refreshProductTtsCatalog,
  type TtsCatalogStatus,
} from './productCatalog'
export {
  fetchTtsProviderAvailability,
  type TtsProviderAvailability,
  ttsProviderAvailability,
} from './providerAvailability'
export {
  getChineseVoiceGroup,
  getLanguageEnglishName,
  isChineseVoiceLanguage,
  LANGUAGE_ENGLISH_NAMES,
  normalizeTtsLanguageCode,
} from './speechLanguages'
export {
  isTtsCatalogNotReady,
  ttsApi,
  type TtsSynthesizeRequest,
  type TtsSynthesizeResult,
  TtsVoiceResolvedFrom,
  TtsVoiceSelectionSource,
} from './ttsApi'
export {
  getDefaultVoiceCloneProvider,
  normalizeVoiceCloneConfig,
  voiceCloneApi,
  voiceCloneErrorMessage,
  type VoiceCloneStatus,
} from './voiceClone'
export {
  findProductVoice,
  getCatalogDefaultVoiceId,
  getDefaultVoiceId,
  getPresetVoices,
  getProductTtsLanguage,
  getTtsVoices,
  getVoiceProvider,
  isPresetVoiceSupported,
  isSpeechVoiceChange,
  isTtsAvailableForLanguage,
  isTtsLanguageEnabled,
  isTtsLanguageEnabled as isProductTtsLanguageEnabled,
  resolveVoiceId,
  supportsVoiceCloneProvider,
  type TtsVoiceOption,
} from './voices'
