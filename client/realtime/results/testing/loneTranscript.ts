/** A transcript without a task around it: two-way between English and Chinese unless told otherwise. */
import { createTranscriptHandlers, type TranscriptHandlersOptions } from '../transcriptHandlers'
import { createTranscriptState } from '../transcriptState'

/**
 * Given options are spread last and so win over the defaults, even over `textMap` and
 * `sentenceList`. The object handed back still carries the state made here, so a caller that
 * replaces those two has to watch its own.
 */
export function createLoneTranscript(options: Partial<TranscriptHandlersOptions> = {}) {
  const transcript = createTranscriptState()
  const handlers = createTranscriptHandlers({
    ...transcript,
    channelInfoList: [{ langPair: 'en-zh' }, { langPair: 'zh-en' }],
    ttsSoundList: [],
    taskStatus: 'running',
    speechShareModeEnabled: false,
    isLocalMultiTargetMode: false,
    localTranslationMode: 'pair',
    transcriptSegmentationMode: 'pair',
    normalizedSpeechShareMainTargetLang: 'en',
    normalizedSpeechShareAudienceTargetLangs: ['en', 'zh', 'ja'],
    normalizedLocalMultiTargetBroadcastTargetLang: '',
    speechShareMainLangPair: 'auto-en',
    localMultiTargetMainLangPair: 'auto-en',
    isSoftDrainPending: false,
    triggerDrainingReconnect: () => {},
    upsertSpeaker: () => {},
    syncRemainingTime: () => {},
    syncElapsedTimeFromRealtimePayload: () => {},
    ...options,
  })
  // `clearTranscript` works on the handlers too: they share these refs and read them again at each
  // call.
  return { ...transcript, ...handlers }
}
