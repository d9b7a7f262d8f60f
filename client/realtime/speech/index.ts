/** Speech synthesis: the service's calls, the voices on offer, and the rules of speaking them. */
export {
  parseSpeechShareTtsCatalog,
  type SpeechShareTtsCatalog,
  type SpeechShareTtsTarget,
  TTS_CATALOG_MIN_SCHEMA_VERSION,
  type TtsVoiceGroup,
} from './catalog'
export { cacheTtsCatalog, dropCachedTtsCatalog, readCachedTtsCatalog } from './catalogCache'
export { useLateSpeechNotice } from './lateSpeechNotice'
export { savePanelTts } from './panelSettings'
export * from './playerTuning'
export { productTtsCatalogStatus, refreshProductTtsCatalog, type TtsCatalogStatus } from './productCatalog'
export { fetchTtsProviderAvailability, ttsProviderAvailability } from './providerAvailability'
export { getChineseVoiceGroup, isChineseVoiceLanguage, normalizeTtsLanguageCode } from './speechLanguages'
export { isTtsCatalogNotReady, ttsApi, type TtsSynthesizeRequest, type TtsSynthesizeResult } from './ttsApi'
export {
  normalizeVoiceCloneConfig,
  voiceCloneApi,
  voiceCloneErrorMessage,
  type VoiceCloneStatus,
} from './voiceClone'
export {
  getCatalogDefaultVoiceId,
  getDefaultVoiceId,
  getTtsVoices,
  getVoiceProvider,
  isSpeechVoiceChange,
  isTtsAvailableForLanguage,
  isTtsLanguageEnabled,
  resolveVoiceId,
  supportsVoiceCloneProvider,
  type TtsVoiceOption,
} from './voices'
