/** How a task is launched: its mode, the model and socket that the service resolves, its paragraphs. */
export { REALTIME_MODES, type RealtimeMode } from '@/core/config'
export { type ChineseScript, saveTaskChineseScript, useTaskChineseScriptOverride } from './chineseScript'
export {
  type AppliedLaunch,
  createRealtimeLaunchResolver,
  type LaunchStage,
  type RealtimeLaunchResolverOptions,
} from './launchResolver'
export { buildModeStartFields, type ModeFieldsState } from './modeFields'
export {
  clearSpeechShareOwnerEndpoints,
  getSpeechShareOwnerApiBase,
  getSpeechShareOwnerWsBase,
  INVALID_OWNER_ENDPOINT,
  isAllowedSpeechShareOwnerApi,
  isAllowlistedOwnerEndpoint,
  type OwnerEndpoints,
  ownerRequestConfig,
  setSpeechShareOwnerEndpoints,
} from './ownerEndpoints'
export {
  DEFAULT_PARAGRAPH_SEGMENTATION_POLICY,
  normalizeParagraphSegmentationPolicy,
  type ParagraphSegmentationPolicy,
} from './paragraphPolicy'
export {
  buildTranscriptParagraphs,
  type ParagraphOptions,
  type ParagraphScope,
  type TranscriptParagraph,
} from './paragraphs'
export {
  type RealtimeLaunchResolution,
  type RealtimeResolveAnswer,
  type RealtimeResolveRequest,
  resolveRealtimeLaunch,
  resolveSpeechShareOwnerLaunch,
} from './resolveLaunch'
