/**
 * Connects the ports of the lower rooms with what stands above them. Runs once, after the stores are
 * registered and before anything asks.
 */
import { ElLoading } from 'element-plus/es/components/loading/index.mjs'
import 'element-plus/es/components/loading/style/css'
import { runningTask, sourceDialogTask, virtualMicSpeech, workletPortOwner } from '@/audio'
import {
  accountPort,
  createOnboardingLightMessage,
  isOnboardingLightActive,
  useAccountContextStore,
  useAuthStore,
} from '@/core/account'
import { experimentPort } from '@/core/analytics'
import { catalogPort } from '@/core/config'
import {
  copyRealtimeDiagnosticCause,
  finishRequestDiagnostic,
  reportRequestNetworkError,
  startRequestDiagnostic,
} from '@/core/diagnostics'
import { experimentCredential, recordExperiment, windowsVirtualMicPort } from '@/core/flags'
import {
  accountContextPort,
  loadingPort,
  onboardingPort,
  requestDiagnosticsPort,
  toastPort,
} from '@/core/http'
import { versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import { getCurrentRegion, regionSwitchPort } from '@/core/region'
import { useVersionStore } from '@/core/versions'
import { installSettings } from '@/features/settings'
import { getDefaultModelForPair, isModelSupportedForPair, normalizeModelCode } from '@/realtime/catalogue'
import {
  getDefaultVoiceCloneProvider,
  getTtsVoices,
  normalizeVoiceCloneConfig,
  productTtsCatalogStatus,
  ttsOutputLevel,
} from '@/realtime/speech'
import { ACTIVE_TASK_STATUSES, useTransRecordStore } from '@/realtime/task'
import { coreTransWorkerTransport } from '@/realtime/worker'
import { duoRailPort } from './frame'
import { loadLater, toast } from './kit'
import { router, RouteName } from './router'

function connectCore(): void {
  connectPort(versionPort, { running: () => useVersionStore() })
  connectPort(regionSwitchPort, { signOut: (reason) => useAuthStore().logout(reason) })
  connectPort(requestDiagnosticsPort, {
    startRequestDiagnostic,
    finishRequestDiagnostic,
    copyRealtimeDiagnosticCause,
    reportRequestNetworkError,
  })
  connectPort(accountContextPort, {
    currentEnterpriseAccountId: () => {
      const context = useAccountContextStore()
      return context.isEnterpriseContext ? context.currentEnterpriseAccountId : null
    },
    handleEnterpriseAccountNotFound: (message) =>
      useAccountContextStore().handleEnterpriseAccountNotFound(message),
    handleNoPermission: (message) => useAccountContextStore().handleNoPermission(message),
  })
  connectPort(onboardingPort, {
    isOnboardingLightActive: () => isOnboardingLightActive.value,
    experimentCredential: async () => experimentCredential(),
    recordExperiment,
  })
  connectPort(experimentPort, { recordExperiment })
  connectPort(accountPort, {
    toast: (type, content) => void toast[type](content),
    currentRoute: () => ({
      name: router.currentRoute.value.name?.toString() ?? null,
      path: router.currentRoute.value.path,
    }),
    replaceWithHome: () => router.replace({ name: RouteName.HOME, params: { region: getCurrentRegion() } }),
  })
}

function connectInterface(): void {
  connectPort(toastPort, {
    error: (message, { onboardingLight }) =>
      void createOnboardingLightMessage(onboardingLight).error(message),
  })
  connectPort(loadingPort, {
    open: ({ onboardingLight, ...settings }) =>
      ElLoading.service({ ...settings, customClass: onboardingLight ? 'onboarding-light' : '' }),
  })
}

function connectFrame(): void {
  connectPort(duoRailPort, {
    modeSwitcher: loadLater(async () => (await import('@/features/home')).MobileModeSwitcher),
  })
}

function connectRealtime(): void {
  connectPort(catalogPort, {
    normalizeModelCode,
    getDefaultModelForPair,
    isModelSupportedForPair,
    getDefaultVoiceCloneProvider,
    normalizeVoiceCloneConfig,
    getVoices: (language) => (productTtsCatalogStatus.value === 'ready' ? getTtsVoices(language) : null),
  })
  connectPort(runningTask, {
    isTaskRunning: () => ACTIVE_TASK_STATUSES.has(useTransRecordStore().taskStatus),
  })
  connectPort(workletPortOwner, {
    attachAudioWorkletPort: (port) => coreTransWorkerTransport.attachAudioWorkletPort(port),
    detachAudioWorkletPort: (id) => coreTransWorkerTransport.detachAudioWorkletPort(id),
  })
}

function connectSound(): void {
  connectPort(sourceDialogTask, {
    isLive: () => ['running', 'paused'].includes(useTransRecordStore().taskStatus),
    isActing: () => useTransRecordStore().isActioningStatus,
    switchIosTranslationAudioSource: (...given) =>
      useTransRecordStore().switchIosTranslationAudioSource(...given),
    interruptAllTts: () => useTransRecordStore().interruptAllTts(),
    speechLevel: () => ttsOutputLevel.value,
  })
  connectPort(virtualMicSpeech, {
    playAtOnce() {
      for (const panel of [0, 1] as const) {
        useTransRecordStore().getTtsSound(panel).setTtsOptions({ playbackDelay: 0 }, { persist: false })
      }
    },
  })
  connectPort(windowsVirtualMicPort, {
    async stopWindowsSystemVirtualMicRelayForRemoteDisable() {
      const { stopWindowsSystemVirtualMicRelayForRemoteDisable: stop } = await import('@/audio/virtualMic')
      await stop()
    },
    async ensureWindowsSystemVirtualMicRelay(preferences) {
      const { ensureWindowsSystemVirtualMicRelay: ensure } = await import('@/audio/virtualMic')
      await ensure(preferences)
    },
  })
}

export function connectRooms(): void {
  connectCore()
  connectInterface()
  connectFrame()
  connectRealtime()
  connectSound()
  installSettings()
}
