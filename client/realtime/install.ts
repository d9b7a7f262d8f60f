/** Answers what configuration and capture ask about catalogues and the live task. */
import {
  runningTaskPort,
  sourceDialogTaskPort,
  useAudioStreamStore,
  virtualMicSpeechPort,
  workletOwnerPort,
} from '@/audio'
import { catalogPort } from '@/core/deviceSettings'
import { expiredLoginPort } from '@/core/http'
import { connectPort } from '@/core/port'
import { echoRiskPort } from '@/kit'
import { getDefaultModelForPair, isModelSupportedForPair } from './catalogue/modelChoice'
import { normalizeModelCode } from './catalogue/modelCodes'
import { ttsOutputLevel } from './speech/playerTuning'
import { productTtsCatalogStatus } from './speech/productCatalog'
import { getDefaultVoiceCloneProvider, normalizeVoiceCloneConfig } from './speech/voiceClone'
import { getTtsVoices } from './speech/voices'
import { ACTIVE_TASK_STATUSES } from './task/status'
import { useTransRecordStore } from './task/store'
import { coreTransWorkerTransport } from './line'

/**
 * Connects each port to functions that look up their store or value when they are called, not
 * during installation. Answers therefore follow the task as it changes; reading a status here once
 * would freeze it.
 */
export function installRealtime(): void {
  connectPort(catalogPort, {
    normalizeModelCode,
    getDefaultModelForPair,
    isModelSupportedForPair,
    getDefaultVoiceCloneProvider,
    normalizeVoiceCloneConfig,
    // Null says that the voices aren't ready yet, which differs from a list that has none for the
    // language.
    getVoices: (language) => (productTtsCatalogStatus.value === 'ready' ? getTtsVoices(language) : null),
  })
  // Any status except `idle` counts, so a task that is starting or ending is included as well.
  connectPort(expiredLoginPort, { isToldByTask: () => useTransRecordStore().taskStatus !== 'idle' })
  connectPort(runningTaskPort, {
    isTaskRunning: () => ACTIVE_TASK_STATUSES.has(useTransRecordStore().taskStatus),
  })
  connectPort(workletOwnerPort, {
    // The arrow function keeps the method bound to the transport; passing the bare method would
    // lose `this`.
    attachAudioWorkletPort: (port) => coreTransWorkerTransport.attachAudioWorkletPort(port),
    detachAudioWorkletPort: (id) => coreTransWorkerTransport.detachAudioWorkletPort(id),
  })
  connectPort(sourceDialogTaskPort, {
    // A paused task still counts as live here.
    isLive: () => ['running', 'paused'].includes(useTransRecordStore().taskStatus),
    isActing: () => useTransRecordStore().isActioningStatus,
    switchIosTranslationAudioSource: (...given) =>
      useTransRecordStore().switchIosTranslationAudioSource(...given),
    interruptAllTts: () => useTransRecordStore().interruptAllTts(),
    speechLevel: () => ttsOutputLevel.value,
  })
  connectPort(echoRiskPort, {
    // Either sign is enough: system sound switched on, or a mixed source.
    capturesSystemSound() {
      const { systemEnabled, currentSourceType } = useAudioStreamStore().getAudioState
      return systemEnabled || currentSourceType === 'mixed'
    },
    mode: () => useTransRecordStore().localTranslationMode,
    // Takes the part before the first hyphen from the first channel, so `en-de` gives `en`.
    // Without a channel the answer is an empty string.
    sourceLanguage: () => useTransRecordStore().channelInfoList[0]?.langPair.split('-')[0] ?? '',
    speaks: (panel) => useTransRecordStore().getTtsSound(panel).getTtsState.value.enabled,
  })
  connectPort(virtualMicSpeechPort, {
    // Sets the delay to zero for both panels, and `persist: false` asks that this not be stored as
    // the user's setting.
    playAtOnce() {
      for (const panel of [0, 1] as const) {
        useTransRecordStore().getTtsSound(panel).setTtsOptions({ playbackDelay: 0 }, { persist: false })
      }
    },
  })
}
