/** What the two speech controllers answer until the speech area is set up. */
import { computed, ref } from 'vue'
import type { TtsConfigSync, TtsConfigSyncContext, VoiceCloneController } from './speechTypes'

type ServerFlags = Pick<
  TtsConfigSyncContext,
  'serverTtsOwnerAvailable' | 'serverTtsOwnerActive' | 'speechShareServerTtsEnabled'
>

/** The switches are kept, so that the real controller can tell the service when it arrives. */
export function createSilentTtsConfigSync(flags: ServerFlags): TtsConfigSync {
  return {
    getSpeechShareTargetVoiceConfig: () => ({
      voice: '',
      voiceSelectionSource: 'default',
      voiceResolvedFrom: 'default',
    }),
    setSpeechShareTargetVoice: () => false,
    applyLocalMultiTargetTtsOptions: () => {},
    syncHostTtsSubscriptionToServer: () => {},
    syncAllTtsConfigToServer: () => {},
    setServerTtsOwnerActive(isAvailable) {
      flags.serverTtsOwnerAvailable.value = isAvailable
      flags.serverTtsOwnerActive.value = isAvailable
    },
    setSpeechShareServerTtsEnabled: (isOn) => void (flags.speechShareServerTtsEnabled.value = isOn),
  }
}

export function createIdleVoiceClone(): VoiceCloneController {
  return {
    speechShareVoiceCloneReady: computed(() => false),
    isVoiceCloneActionAwaitingResponse: ref(false),
    isVoiceCloneEnablePending: computed(() => false),
    requiresVoiceCloneReEnrollment: ref(false),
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
