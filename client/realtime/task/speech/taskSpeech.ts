/** The speech output of a task: players, the service's own speech, and the user's cloned voice. */
import { computed, ref, watch, type Ref } from 'vue'
import type { useUserConfigStore } from '@/core/config'
import { isMobile } from '@/core/platform'
import { t, type MessageKey } from '@/locales'
import { langMatches } from '../../catalogue/languageCodes'
import type { WebsocketClient } from '../../socket/useWebsocket'
import { normalizeVoiceCloneConfig } from '../../speech/voiceClone'
import type { TaskNotices } from '../feedback/notices'
import type { SpeechPort } from '../ports'
import { resolveBroadcastTarget } from './broadcastTarget'
import { followController, useSpeechOutput, type SpeechOutput } from './speechOutput'
import { createSpeechPlayers } from './speechPlayers'
import type { VoiceCloneContext } from './speechTypes'

/** The languages that speech follows. */
export interface SpeechSelection {
  channelInfoList: Readonly<Ref<readonly { langPair: string }[]>>
  speechShareModeEnabled: Readonly<Ref<boolean>>
  isLocalMultiTargetMode: Readonly<Ref<boolean>>
  normalizedSpeechShareSourceLang: Readonly<Ref<string>>
  normalizedSpeechShareMainTargetLang: Readonly<Ref<string>>
  normalizedSpeechShareAudienceTargetLangs: Readonly<Ref<readonly string[]>>
  speechShareMainLangPair: Readonly<Ref<string>>
  speechShareTransLangList: Readonly<Ref<readonly string[]>>
  localMultiTargetTransLangList: Readonly<Ref<readonly string[]>>
  normalizeSpeechShareTargetLang(lang: unknown): string
}

export interface TaskSpeechOptions extends Pick<VoiceCloneContext, 'taskStatus' | 'getCurrentUserId'> {
  port: SpeechPort
  userConfig: ReturnType<typeof useUserConfigStore>
  wsStore: WebsocketClient
  selection: SpeechSelection
  notices: TaskNotices
  isLocalPlaybackSuppressed(): boolean
  /** Changes when somebody else signs in; null while nobody is. */
  identity(): string | null
}

const targetOf = (langPair: string): string => langPair.split('-')[1] ?? ''

export function createTaskSpeech(options: TaskSpeechOptions) {
  const { port, userConfig, wsStore, selection, notices } = options
  const { speechShareModeEnabled, isLocalMultiTargetMode } = selection
  const serverTtsOwnerAvailable = ref(false)
  const serverTtsOwnerActive = ref(false)
  const speechShareServerTtsEnabled = ref(true)
  userConfig.ensureSpeechShareTtsPlaybackConfig()

  const multiTarget = () => userConfig.config.modeSelections.multiTarget
  const speechShareVoiceCloneEnabled = computed(() => userConfig.config.global.speechShareVoiceCloneEnabled)
  const localMultiTargetVoiceCloneEnabled = computed(() => multiTarget().voiceCloneEnabled)
  const isServerSpeaking = computed(
    () => speechShareModeEnabled.value && serverTtsOwnerActive.value && speechShareServerTtsEnabled.value,
  )
  const playback = computed(() =>
    isServerSpeaking.value ? userConfig.config.global.speechShareTtsPlayback : null,
  )

  function resolveBroadcast(configured: string | null | undefined): string {
    return resolveBroadcastTarget({
      configured,
      mainTarget: selection.normalizedSpeechShareMainTargetLang.value,
      audience: selection.normalizedSpeechShareAudienceTargetLangs.value,
      normalize: selection.normalizeSpeechShareTargetLang,
      isPlayable: (lang) => port.isSpeechShareTargetPlayable(lang, localMultiTargetVoiceCloneEnabled.value),
    })
  }
  const normalizedLocalMultiTargetBroadcastTargetLang = computed(() =>
    resolveBroadcast(multiTarget().activeBroadcastTargetLang),
  )

  const createPlayer = (panel: 0 | 1, isEnabled: boolean) => {
    const pair = selection.channelInfoList.value[panel]?.langPair ?? ''
    return port.createTtsSound(pair, isEnabled, panel, isServerSpeaking, playback)
  }
  const supportsClone = (lang: string): boolean => {
    const { provider } = normalizeVoiceCloneConfig(userConfig.config.global.voiceClone)
    return port.speechShareTargetSupportsClone(lang, provider)
  }

  function createOutput(): SpeechOutput {
    const ttsSoundList = [createPlayer(0, false), createPlayer(1, isMobile())] as const
    const shared = {
      userConfig,
      wsStore,
      ttsSoundList,
      serverTtsOwnerActive,
      speechShareModeEnabled,
      isLocalMultiTargetMode,
      speechShareVoiceCloneEnabled,
      localMultiTargetVoiceCloneEnabled,
    }
    const sync = port.createTtsConfigSync({
      ...shared,
      ...selection,
      serverTtsOwnerAvailable,
      speechShareServerTtsEnabled,
      normalizedLocalMultiTargetBroadcastTargetLang,
      speechShareLangMatches: langMatches,
      targetLangOf: targetOf,
      buildLocalMultiTargetBroadcastLangPair: (lang) =>
        `${selection.normalizedSpeechShareSourceLang.value || 'auto'}-${lang}`,
    })
    const voiceClone = port.createVoiceCloneController({
      ...shared,
      taskStatus: options.taskStatus,
      getCurrentUserId: options.getCurrentUserId,
      isLocalPlaybackSuppressed: options.isLocalPlaybackSuppressed,
      showSuccess: (message) => notices.show(message, 'success', { manual: true }),
      showWarning: (message) => notices.show(message, 'warning'),
      showPlainMessage: (message, duration) =>
        notices.show(message, 'warning', { duration, showClose: false }),
      captureNoticeValidity: notices.holdGeneration,
      channelInfoList: selection.channelInfoList,
      translate: (key) => t(key as MessageKey),
      hasSpeechShareVoiceCloneSupportedTarget: computed(() =>
        selection.normalizedSpeechShareAudienceTargetLangs.value.some(supportsClone),
      ),
      hasLocalMultiTargetVoiceCloneSupportedTarget: computed(
        () =>
          normalizedLocalMultiTargetBroadcastTargetLang.value !== '' &&
          supportsClone(normalizedLocalMultiTargetBroadcastTargetLang.value),
      ),
      applyLocalMultiTargetTtsOptions: sync.applyLocalMultiTargetTtsOptions,
      syncAllTtsConfigToServer: sync.syncAllTtsConfigToServer,
    })
    return { ttsSoundList, sync, voiceClone }
  }

  const output = useSpeechOutput(port, createOutput)
  const ttsSoundList = computed(() => output.value.ttsSoundList)
  const sync = followController(() => output.value.sync)
  const voiceClone = followController(() => output.value.voiceClone)
  const players = createSpeechPlayers({
    players: ttsSoundList,
    channelInfoList: selection.channelInfoList,
    isServerSpeaking,
  })

  /** What the service knows of the voices is only of interest while it is the one that speaks. */
  function syncToOwner(): void {
    if (serverTtsOwnerActive.value) sync.syncAllTtsConfigToServer(false)
  }

  function setLocalMultiTargetBroadcastTargetLang(lang?: string | null): void {
    multiTarget().activeBroadcastTargetLang = resolveBroadcast(lang ?? '')
    if (!isLocalMultiTargetMode.value) return
    sync.applyLocalMultiTargetTtsOptions()
    voiceClone.maybeStartLocalMultiTargetVoiceClone()
    syncToOwner()
  }

  watch(
    () => {
      const { volume, playbackDelay, speed } = userConfig.config.global.speechShareTtsPlayback
      return [
        isLocalMultiTargetMode.value,
        normalizedLocalMultiTargetBroadcastTargetLang.value,
        localMultiTargetVoiceCloneEnabled.value,
        volume,
        playbackDelay,
        speed,
      ]
    },
    () => sync.applyLocalMultiTargetTtsOptions(),
    { immediate: true },
  )

  /** A cloned voice belongs to a person: nobody speaks with the one of the user before. */
  watch(
    [options.identity, output],
    ([identity]) => {
      voiceClone.resetVoiceCloneRuntimeState()
      Object.assign(userConfig.config.global.voiceClone, { hasClone: false, clonedVoiceId: '' })
      if (identity === null) return
      voiceClone
        .refreshVoiceCloneStatus()
        .catch((error: unknown) => console.warn('[TransRecord] voice clone status not loaded:', error))
    },
    { flush: 'sync', immediate: true },
  )

  /** Players that arrive late catch up with what the task has done since it was created. */
  watch(
    output,
    () => {
      sync.applyLocalMultiTargetTtsOptions()
      syncToOwner()
      port
        .refreshSpeechShareTtsCatalog(true)
        .catch((error: unknown) => console.warn('[TransRecord] voices not loaded:', error))
      players.checkLanguageSupport()
    },
    { flush: 'sync' },
  )

  return {
    pauseAll: players.pauseAll,
    /** The task is over, and so is everything that it had to say. */
    reset(): void {
      voiceClone.resetVoiceCloneRuntimeState()
      players.clearAll()
    },
    startVoiceClone: (failureLog: string): void => void voiceClone.startVoiceCloneForCurrentMode(failureLog),
    failPendingVoiceClone: voiceClone.handlePendingVoiceCloneEnableFailure,
    describeVoiceClone: () => ({
      has_pending_voice_clone_action: voiceClone.pendingVoiceCloneAction.value !== null,
      pending_voice_clone_action: voiceClone.pendingVoiceCloneAction.value,
    }),
    players,
    ttsSoundList,
    sync,
    voiceClone,
    syncToOwner,
    serverTtsOwnerActive,
    speechShareServerTtsEnabled,
    speechShareVoiceCloneEnabled,
    localMultiTargetVoiceCloneEnabled,
    normalizedLocalMultiTargetBroadcastTargetLang,
    localMultiTargetBroadcastActive: computed(
      () => normalizedLocalMultiTargetBroadcastTargetLang.value !== '',
    ),
    setLocalMultiTargetBroadcastTargetLang,
  }
}

export type TaskSpeech = ReturnType<typeof createTaskSpeech>
