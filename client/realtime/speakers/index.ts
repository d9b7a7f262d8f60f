/** Speakers of live and stored tasks: their rules, the live list, and edits of them. */
export type * from './types'
export { createLiveSpeakers } from './liveSpeakers'
export { playback_rules_default, type PlaybackEvent, type PlaybackTap } from './playbackRules'
export {
  buildRealtimeSentenceRefKey,
  buildRealtimeSentenceRefs,
  isRealtimeParagraphEditable,
  isRealtimeParagraphInProgress,
  normalizeRealtimeSegmentIndex,
} from './sentenceRefs'
export {
  createRealtimeSpeakerMutationQueue,
  isRetryableRealtimeSpeakerLoadError,
  loadRealtimeSpeakerStateWithRetry,
  RealtimeSpeakerTaskChangedError,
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
} from './speakerRules'
export { getTaskDisplayName, getTaskModeNameSuffix, TransTaskStatus } from './taskNames'
