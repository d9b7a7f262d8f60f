/** The speech output of a task: players, the service's own speech, and the user's cloned voice. */
import { computed, ref, watch, type Ref } from 'vue'
import type { useUserConfigStore } from '@/core/deviceSettings'
import { isMobile } from '@/core/platform'
import { t } from '@/locales'
import { langMatches } from '../../catalogue/languageCodes'
import type { WebsocketClient } from '../../line'
import { useLateSpeechNotice } from '../../speech/lateSpeechNotice'
import { normalizeVoiceCloneConfig } from '../../speech/voiceClone'
import type { TaskNotices } from '../feedback'
import type { SpeechPort } from '../ports'
import { resolveBroadcastTarget } from './broadcastTarget'
import { useLatePart } from './latePart'
import { usePanelPlayer } from './panelPlayer'
import { createIdleVoiceClone, createSilentTtsConfigSync } from './silentSpeech'
import { createSpeechPlayers } from './speechPlayers'
import type { TtsConfigSyncContext, VoiceCloneContext } from './speechTypes'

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

/**
 * Takes only the second piece: 'zh-en-US' gives 'en', and a pair without a hyphen gives an empty
 * string.
 */
const targetOf = (langPair: string): string => langPair.split('-')[1] ?? ''

/**
 * The order inside matters. The contexts take refs and members from what is built before them, and
 * two of the watches near the end run at once, on parts that must exist by then.
 */
export function createTaskSpeech(options: TaskSpeechOptions) {
  const { port, userConfig, wsStore, selection, notices } = options
  const { speechShareModeEnabled, isLocalMultiTargetMode } = selection
  const serverTtsOwnerAvailable = ref(false)
  // Starts false, so the service does not count as speaking until it is made the owner, although
  // the switch below starts on.
  const serverTtsOwnerActive = ref(false)
  const speechShareServerTtsEnabled = ref(true)
  // Comes before the settings watch, which destructures `speechShareTtsPlayback` as soon as it is
  // created and would throw if that were undefined.
  userConfig.ensureSpeechShareTtsPlaybackConfig()

  // A function and not a stored object, so that each use reads the present config and the computed
  // values below keep tracking it.
  const multiTarget = () => userConfig.config.modeSelections.multiTarget
  const speechShareVoiceCloneEnabled = computed(() => userConfig.config.global.speechShareVoiceCloneEnabled)
  const localMultiTargetVoiceCloneEnabled = computed(() => multiTarget().voiceCloneEnabled)
  const isServerSpeaking = computed(
    () => speechShareModeEnabled.value && serverTtsOwnerActive.value && speechShareServerTtsEnabled.value,
  )
  // Null while the service is not speaking, so the players are given these playback settings only
  // for its speech.
  const playback = computed(() =>
    isServerSpeaking.value ? userConfig.config.global.speechShareTtsPlayback : null,
  )

  // Reads its refs at each call, so a computed that uses it follows the audience and the main
  // target, and also the cloning switch, which is part of the test whether a target is playable.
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

  // The pair is read once here, as a plain string; later changes reach the player through the
  // watch in `createSpeechPlayers`.
  const createPlayer = (panel: 0 | 1, defaultEnabled: boolean) =>
    usePanelPlayer({
      port,
      panel,
      defaultEnabled,
      isServerSpeaking,
      playback,
      langPair: selection.channelInfoList.value[panel]?.langPair ?? '',
      config: () => userConfig.config,
    })
  const panels = [createPlayer(0, false), createPlayer(1, isMobile())] as const
  const ttsSoundList = [panels[0].player, panels[1].player] as const
  useLateSpeechNotice(computed(() => panels.some(({ isOwed }) => isOwed.value)))
  // In a multilingual task the first player follows the broadcast language, not the panel's saved switch.
  const { checkLanguageSupport } = ttsSoundList[0]
  // The original was taken off the player on the line above. Calling it through the player from
  // here would make the replacement call itself without end.
  ttsSoundList[0].checkLanguageSupport = () => void (isLocalMultiTargetMode.value || checkLanguageSupport())

  const shared = {
    userConfig,
    wsStore,
    ttsSoundList,
    serverTtsOwnerActive,
    speechShareVoiceCloneEnabled,
    localMultiTargetVoiceCloneEnabled,
    ...selection,
  }
  const syncContext: TtsConfigSyncContext = {
    ...shared,
    serverTtsOwnerAvailable,
    speechShareServerTtsEnabled,
    normalizedLocalMultiTargetBroadcastTargetLang,
    speechShareLangMatches: langMatches,
    targetLangOf: targetOf,
    buildLocalMultiTargetBroadcastLangPair: (lang) =>
      `${selection.normalizedSpeechShareSourceLang.value || 'auto'}-${lang}`,
  }
  // Members of `part` are read off and kept in the clone context, so they have to go on working
  // once the real controller has come. `real` serves the watch below that lets the late controller
  // catch up.
  const { part: sync, real: realSync } = useLatePart({
    port,
    factory: 'createTtsConfigSync',
    create: () => port.createTtsConfigSync(syncContext),
    standIn: createSilentTtsConfigSync(syncContext),
  })

  const supportsClone = (lang: string): boolean => {
    const { provider } = normalizeVoiceCloneConfig(userConfig.config.global.voiceClone)
    // An empty language means that there is no target, and the port is not asked about it.
    return lang !== '' && port.speechShareTargetSupportsClone(lang, provider)
  }
  const cloneContext: VoiceCloneContext = {
    ...shared,
    taskStatus: options.taskStatus,
    getCurrentUserId: options.getCurrentUserId,
    isLocalPlaybackSuppressed: options.isLocalPlaybackSuppressed,
    showSuccess: (message) => notices.show(message, 'success', { manual: true }),
    showWarning: (message) => notices.show(message, 'warning'),
    // Also of the 'warning' kind; what sets it apart from `showWarning` is the given duration and
    // the lack of a close button.
    showPlainMessage: (message, duration) => notices.show(message, 'warning', { duration, showClose: false }),
    captureNoticeValidity: notices.holdGeneration,
    translate: t,
    hasSpeechShareVoiceCloneSupportedTarget: computed(() =>
      selection.normalizedSpeechShareAudienceTargetLangs.value.some(supportsClone),
    ),
    hasLocalMultiTargetVoiceCloneSupportedTarget: computed(() =>
      supportsClone(normalizedLocalMultiTargetBroadcastTargetLang.value),
    ),
    applyLocalMultiTargetTtsOptions: sync.applyLocalMultiTargetTtsOptions,
    syncAllTtsConfigToServer: sync.syncAllTtsConfigToServer,
  }
  // Comes after `sync`, because the clone context has already read two of its members.
  const { part: voiceClone, real: realVoiceClone } = useLatePart({
    port,
    factory: 'createVoiceCloneController',
    create: () => port.createVoiceCloneController(cloneContext),
    standIn: createIdleVoiceClone(),
  })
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
    // Stores the resolved language and not the one given, outside the multilingual mode as well.
    // Null and undefined are resolved like an empty choice.
    multiTarget().activeBroadcastTargetLang = resolveBroadcast(lang ?? '')
    if (!isLocalMultiTargetMode.value) return
    // Applied directly because the watch below runs only at a later flush, when the voice clone
    // and the service would already have been dealt with.
    sync.applyLocalMultiTargetTtsOptions()
    voiceClone.maybeStartLocalMultiTargetVoiceClone()
    syncToOwner()
  }

  // Flushes later than the sync watch in `createSpeechPlayers`, so when a panel gets a new pair
  // the broadcast settings are applied last. The getter returns a new array at each run, so the
  // callback can come even when no entry differs.
  watch(
    () => {
      // Read field by field because the watch is not deep: a change inside the object would
      // otherwise go unnoticed.
      const { volume, playbackDelay, speed } = userConfig.config.global.speechShareTtsPlayback
      return [
        isLocalMultiTargetMode.value,
        normalizedLocalMultiTargetBroadcastTargetLang.value,
        localMultiTargetVoiceCloneEnabled.value,
        // A new pair of the panel is written into its player, over the broadcast language.
        selection.channelInfoList.value[0]?.langPair,
        // The voice comes from the catalogue, which may arrive later.
        sync.getSpeechShareTargetVoiceConfig(normalizedLocalMultiTargetBroadcastTargetLang.value).voice,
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
    [options.identity, options.getCurrentUserId, realVoiceClone],
    ([identity]) => {
      // Being sync, this leaves no moment in which the new user meets the old voice. The arrival
      // of the real controller lands here too, so the status is then asked for again.
      voiceClone.resetVoiceCloneRuntimeState()
      // Clears just the two fields that tie the settings to a person; the rest of the voice clone
      // settings stay.
      Object.assign(userConfig.config.global.voiceClone, { hasClone: false, clonedVoiceId: '' })
      // With nobody signed in the voice is cleared, but no status is requested.
      if (identity === null) return
      voiceClone
        .refreshVoiceCloneStatus()
        .catch((error: unknown) => console.warn('[TransRecord] voice clone status not loaded:', error))
    },
    { flush: 'sync', immediate: true },
  )

  /** A controller that arrives late catches up with what the task has done since it was created. */
  watch(
    realSync,
    () => {
      // The settings are applied first, so that what goes to the service is based on them.
      sync.applyLocalMultiTargetTtsOptions()
      syncToOwner()
      // Not awaited: a failure is logged and leaves the controller in use without the fresh
      // catalogue.
      port
        .refreshSpeechShareTtsCatalog(true)
        .catch((error: unknown) => console.warn('[TransRecord] voices not loaded:', error))
    },
    { flush: 'sync' },
  )

  return {
    pauseAll: players.pauseAll,
    /** The task is over, and so is everything that it had to say. */
    reset(): void {
      // Drops speech and pending clone work, but does not itself touch the user's settings or the
      // ownership of the service.
      players.clearAll()
      voiceClone.resetVoiceCloneRuntimeState()
    },
    startVoiceClone: (failureLog: string): void => void voiceClone.startVoiceCloneForCurrentMode(failureLog),
    failPendingVoiceClone: voiceClone.handlePendingVoiceCloneEnableFailure,
    // Reads the refs when it is called and returns plain values, so a caller gets a snapshot that
    // does not change afterwards.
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
