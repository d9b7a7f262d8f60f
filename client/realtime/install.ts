/** Answers what configuration and capture ask about catalogues and the live task. */
import { runningTaskPort, sourceDialogTaskPort, virtualMicSpeechPort, workletOwnerPort } from '@/audio'
import { catalogPort } from '@/core/config'
import { connectPort } from '@/core/port'
import { getDefaultModelForPair, isModelSupportedForPair, normalizeModelCode } from './catalogue'
import {
  getDefaultVoiceCloneProvider,
  getTtsVoices,
  normalizeVoiceCloneConfig,
  productTtsCatalogStatus,
  ttsOutputLevel,
} from './speech'
import { ACTIVE_TASK_STATUSES, useTransRecordStore } from './task'
import { coreTransWorkerTransport } from './worker'

export function installRealtime(): void {
  connectPort(catalogPort, {
    normalizeModelCode,
    getDefaultModelForPair,
    isModelSupportedForPair,
    getDefaultVoiceCloneProvider,
    normalizeVoiceCloneConfig,
    getVoices: (language) => (productTtsCatalogStatus.value === 'ready' ? getTtsVoices(language) : null),
  })
  connectPort(runningTaskPort, {
    isTaskRunning: () => ACTIVE_TASK_STATUSES.has(useTransRecordStore().taskStatus),
  })
  connectPort(workletOwnerPort, {
    attachAudioWorkletPort: (port) => coreTransWorkerTransport.attachAudioWorkletPort(port),
    detachAudioWorkletPort: (id) => coreTransWorkerTransport.detachAudioWorkletPort(id),
  })
  connectPort(sourceDialogTaskPort, {
    isLive: () => ['running', 'paused'].includes(useTransRecordStore().taskStatus),
    isActing: () => useTransRecordStore().isActioningStatus,
    switchIosTranslationAudioSource: (...given) =>
      useTransRecordStore().switchIosTranslationAudioSource(...given),
    interruptAllTts: () => useTransRecordStore().interruptAllTts(),
    speechLevel: () => ttsOutputLevel.value,
  })
  connectPort(virtualMicSpeechPort, {
    playAtOnce() {
      for (const panel of [0, 1] as const) {
        useTransRecordStore().getTtsSound(panel).setTtsOptions({ playbackDelay: 0 }, { persist: false })
      }
    },
  })
}
