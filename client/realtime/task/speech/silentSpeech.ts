/** Stands in for the speech feature: a task runs in full and stays silent. */
import { computed, reactive, ref } from 'vue'
import type { TtsConfigSync, TtsOptions, TtsSound, VoiceCloneController } from './speechTypes'

const never = () => ref(false)

export function createSilentTtsSound(langPair: string): TtsSound {
  const ttsOptions = reactive<TtsOptions>({
    langPair,
    enabled: false,
    volume: 0.8,
    autoPlay: false,
    speed: 1.1,
    voice: '',
    voiceCloneEnabled: false,
    bufferSize: 5,
    playbackDelay: 1,
  })
  return {
    ttsOptions,
    isPlaying: never(),
    isBroadcasting: never(),
    playbackHealth: ref({ state: 'idle' }),
    lastPlayStatus: ref(null),
    lastPlayTime: ref(null),
    ttsQueue: ref([]),
    currentPlayingText: ref(null),
    currentPlayingTransType: ref(null),
    currentPlayingSentenceKeys: ref([]),
    readPlaybackPosition: () => null,
    hasPendingPlaySession: () => false,
    isPlaybackInterruptible: never(),
    ttsBacklogCount: ref(0),
    ttsBehindLatest: never(),
    getTtsState: computed(() => ({ ...ttsOptions, isPlaying: false, queueLength: 0 })),
    addSentenceToQueue: () => {},
    handleTtsAudioData: () => {},
    pauseTtsAudio: () => {},
    preparePlayback: async () => false,
    recoverPlayback: async () => false,
    resumeTtsPlayback: () => {},
    clearTtsQueue: () => {},
    pauseTtsFetchQueue: () => {},
    resumeTtsFetchQueue: () => {},
    jumpToLatest: () => {},
    setTtsOptions: (options) => void Object.assign(ttsOptions, options),
    toggleTtsEnabled: () => false,
    checkLanguageSupport: () => {},
    resetPlaybackGate: () => {},
    dispose: async () => {},
  }
}

export function createSilentTtsConfigSync(): TtsConfigSync {
  return {
    getSpeechShareTargetVoiceConfig: () => ({
      voice: '',
      voiceSelectionSource: 'default',
      voiceResolvedFrom: 'default',
    }),
    setSpeechShareTargetVoice: () => false,
    applyLocalMultiTargetTtsOptions: () => {},
    syncAllTtsConfigToServer: () => {},
    setServerTtsOwnerActive: () => {},
    setSpeechShareServerTtsEnabled: () => {},
  }
}

export function createIdleVoiceClone(): VoiceCloneController {
  return {
    speechShareVoiceCloneReady: computed(() => false),
    isVoiceCloneActionAwaitingResponse: never(),
    isVoiceCloneEnablePending: computed(() => false),
    requiresVoiceCloneReEnrollment: never(),
    pendingVoiceClonePanelIndex: ref(null),
    pendingVoiceCloneAction: ref(null),
    startVoiceCloneForCurrentMode: () => 'deferred',
    maybeStartLocalMultiTargetVoiceClone: () => {},
    handlePendingVoiceCloneEnableFailure: () => false,
    handleVoiceCloneResult: () => {},
    handleVoiceCloneStateChanged: () => {},
    resetVoiceCloneRuntimeState: () => {},
    setSpeechShareVoiceCloneEnabled: () => 'deferred',
    setLocalMultiTargetVoiceCloneEnabled: () => 'deferred',
    setVoiceCloneEnabled: () => 'deferred',
    handlePanelTtsEnabledChange: () => {},
    resetVoiceClone: async () => 'action_failed',
    resetVoiceCloneLocally: () => {},
    refreshVoiceCloneStatus: async () => null,
    markVoiceCloneReadyLocally: () => {},
  }
}
