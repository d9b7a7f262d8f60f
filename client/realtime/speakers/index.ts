/** Speakers of live and stored tasks: their rules, the live list, and edits of them. */
export type * from './types'
export { createLiveSpeakers, type LiveSpeakers, type SpeakerInput } from './liveSpeakers'
export {
  playback_rules_default,
  type PlaybackEvent,
  type PlaybackState,
  type PlaybackTap,
} from './playbackRules'
export {
  buildRealtimeSentenceRefKey,
  buildRealtimeSentenceRefs,
  isRealtimeParagraphEditable,
  isRealtimeParagraphInProgress,
  normalizeRealtimeSegmentIndex,
  normalizeRealtimeSegmentIndexForMode,
  shouldPreserveRealtimeSegmentIndex,
} from './sentenceRefs'
export {
  createRealtimeSpeakerMutationQueue,
  isRetryableRealtimeSpeakerLoadError,
  loadRealtimeSpeakerStateWithRetry,
  type RealtimeSpeakerMutationQueue,
  RealtimeSpeakerTaskChangedError,
  type SpeakerStateLoad,
} from './speakerEdits'
export {
  canDeleteRealtimeSpeaker,
  canRenameRealtimeSpeaker,
  DEFAULT_REALTIME_SPEAKER_COLOR,
  DEFAULT_REALTIME_SPEAKER_ID,
  DEFAULT_REALTIME_SPEAKER_NAME,
  DEFAULT_SPEAKER_COLORS,
  getDefaultRealtimeSpeakerName,
  getDefaultSpeakerColor,
  isValidSpeakerAlias,
  isValidSpeakerColor,
  isValidSpeakerId,
  isValidSpeakerOperationId,
  isValidSpeakerSentenceRefBatch,
  normalizeRealtimeSpeakerId,
  resolveEffectiveSpeakerId,
  sortRealtimeSpeakers,
  SPEAKER_ALIAS_MAX_LENGTH,
  SPEAKER_COLOR_MAX_LENGTH,
  SPEAKER_ID_MAX_LENGTH,
  SPEAKER_OPERATION_ID_MAX_LENGTH,
  SPEAKER_SENTENCE_REFS_MAX_COUNT,
} from './speakerRules'
export {
  getTaskDisplayName,
  getTaskModeNameSuffix,
  type NamedTask,
  type TaskModeFields,
  TransTaskStatus,
} from './taskNames'
