/** The shapes of the speech output of a task. The speech feature builds them, the task drives them. */
import type { ComputedRef, Ref } from 'vue'
import type { VoiceCloneStatus } from '@shared/service/speech'
import type { useUserConfigStore, VoiceResolvedFrom, VoiceSelectionSource } from '@/core/deviceSettings'
import type { MessageKey } from '@/locales'
import type { WebsocketClient } from '../../line'
import type { TaskStatus } from '../status'

export interface TtsOptions {
  /**
   * Source and target joined by a hyphen; the target is what is spoken, so 'zh-en' asks for speech
   * in 'en'.
   */
  langPair: string
  enabled: boolean
  volume: number
  autoPlay: boolean
  speed: number
  voice: string
  voiceSelectionSource?: VoiceSelectionSource
  voiceResolvedFrom?: VoiceResolvedFrom
  voiceCloneEnabled: boolean
  bufferSize: number
  /** Seconds of quiet after the last recognised speech before the next clip starts. */
  playbackDelay: number
  /** When set, `voice` is this provider's id and is sent as it is. */
  platform?: string
}

export interface TtsPlaybackConfig {
  volume?: number
  playbackDelay?: number
  speed?: number
}

export interface TtsPlaybackHealth {
  state: 'idle' | 'ready' | 'playing' | 'suspended' | 'unavailable' | 'disposed'
  /**
   * A plain string, since a player may answer with a word of its own: the waiting player gives
   * 'unavailable' here and 'none' for the track, and neither is a browser state.
   */
  audioContextState: string
  trackReadyState: string
  trackMuted: boolean
}

/** Times in seconds. */
export interface TtsPlaybackPosition {
  /** Tells one clip from the next. */
  source: string
  currentTime: number
  duration: number
}

/** Audio that waits for its turn. */
export interface TtsReadyItem {
  readonly audioUrl: string
  readonly audioDataBase64: string
  readonly sentenceKeys: readonly string[]
  readonly text: string
  readonly transType: string
  /** Seconds. */
  readonly duration?: number
  readonly seq: number
}

/**
 * A flat copy for reading. The waiting player spreads its options into a new object for it, so a
 * write to that object would not change the settings.
 */
export interface TtsState extends TtsOptions {
  isPlaying: boolean
  lastPlayStatus: 'success' | 'error' | null
  lastPlayTime: string | null
  queueLength: number
}

/** The speech player of one panel. */
export interface TtsSound {
  /** Read it from the player each time: the record is replaced when the players have loaded. */
  ttsOptions: TtsOptions
  isPlaying: Readonly<Ref<boolean>>
  /** What it is to speak can be heard, as far as is known. */
  isAudible: Readonly<Ref<boolean>>
  /**
   * Can be true without `isPlaying`: the waiting player has it true while it keeps speech for the
   * real one, and its `isPlaying` stays false.
   */
  isBroadcasting: Readonly<Ref<boolean>>
  playbackHealth: Readonly<Ref<TtsPlaybackHealth>>
  lastPlayStatus: Readonly<Ref<'success' | 'error' | null>>
  lastPlayTime: Readonly<Ref<string | null>>
  ttsQueue: Readonly<Ref<readonly TtsReadyItem[]>>
  currentPlayingText: Readonly<Ref<string | null>>
  currentPlayingTransType: Readonly<Ref<string | null>>
  currentPlayingSentenceKeys: Readonly<Ref<readonly string[]>>
  readPlaybackPosition(): TtsPlaybackPosition | null
  /**
   * Lets `recoverAllTtsPlayback` include a player that is not playing but still has a session
   * pending.
   */
  hasPendingPlaySession(): boolean
  isPlaybackInterruptible: Readonly<Ref<boolean>>
  ttsBacklogCount: Readonly<Ref<number>>
  ttsBehindLatest: Readonly<Ref<boolean>>
  getTtsState: Readonly<Ref<TtsState>>
  /**
   * The waiting player keeps the arguments and repeats the call on the real player, so they must
   * still make sense some seconds later.
   */
  addSentenceToQueue(
    text: string,
    transType: string,
    sentenceKey: string,
    options?: { matchTargetOnly?: boolean },
  ): void
  handleTtsAudioData(langPair: string, data: unknown): void
  pauseTtsAudio(): void
  preparePlayback(): Promise<boolean>
  /**
   * False is an ordinary answer; `recoverAllTtsPlayback` reports only a rejection.
   */
  recoverPlayback(): Promise<boolean>
  resumeTtsPlayback(): void
  clearTtsQueue(): void
  pauseTtsFetchQueue(): void
  resumeTtsFetchQueue(): void
  jumpToLatest(): void
  /**
   * Takes just the fields that change. The waiting player also saves them for the panel unless
   * `persist` is false.
   */
  setTtsOptions(options: Partial<TtsOptions>, how?: { persist?: boolean }): void
  /**
   * The waiting player answers with the state after the switch, so true means that speech is now
   * on.
   */
  toggleTtsEnabled(): boolean
  /**
   * The task replaces this member on the first player, so call it through the player and do not
   * hold on to a reference taken earlier.
   */
  checkLanguageSupport(): void
  resetPlaybackGate(): void
  dispose(): Promise<void>
}

export interface TargetVoiceConfig {
  voice: string
  platform?: string
  voiceSelectionSource: VoiceSelectionSource
  voiceResolvedFrom: VoiceResolvedFrom
}

type UserConfigStore = ReturnType<typeof useUserConfigStore>

/** What the speech controllers share of the task. */
interface SpeechContext {
  userConfig: UserConfigStore
  wsStore: Pick<WebsocketClient, 'isConnected' | 'send'>
  ttsSoundList: readonly [TtsSound, TtsSound]
  channelInfoList: Readonly<Ref<readonly { langPair: string }[]>>
  /**
   * Writable, unlike its neighbours. The task derives from this same ref whether the service is
   * speaking, so a write here also changes what counts as broadcasting.
   */
  serverTtsOwnerActive: Ref<boolean>
  speechShareModeEnabled: Readonly<Ref<boolean>>
  isLocalMultiTargetMode: Readonly<Ref<boolean>>
  speechShareVoiceCloneEnabled: Readonly<Ref<boolean>>
  localMultiTargetVoiceCloneEnabled: Readonly<Ref<boolean>>
}

export interface TtsConfigSyncContext extends SpeechContext {
  serverTtsOwnerAvailable: Ref<boolean>
  speechShareServerTtsEnabled: Ref<boolean>
  /**
   * Empty when there is no target to broadcast; the task then reports the broadcast as inactive.
   */
  normalizedLocalMultiTargetBroadcastTargetLang: Readonly<Ref<string>>
  normalizedSpeechShareMainTargetLang: Readonly<Ref<string>>
  speechShareMainLangPair: Readonly<Ref<string>>
  speechShareTransLangList: Readonly<Ref<readonly string[]>>
  localMultiTargetTransLangList: Readonly<Ref<readonly string[]>>
  normalizeSpeechShareTargetLang(lang: string): string
  speechShareLangMatches(one: string, other: string): boolean
  targetLangOf(langPair: string): string
  /**
   * An empty source becomes 'auto' in the task's implementation, so with the target 'en' the pair
   * is 'auto-en'.
   */
  buildLocalMultiTargetBroadcastLangPair(lang: string): string
}

export interface TtsConfigSync {
  /**
   * The task calls it inside the getter of a watch, so it should only read: the reactive values it
   * touches help decide when the settings are applied again.
   */
  getSpeechShareTargetVoiceConfig(lang: string): TargetVoiceConfig
  setSpeechShareTargetVoice(lang: string, voiceKey: string): boolean
  /**
   * Has to bear repetition, since the task calls it from a watch, after a choice of language and
   * when the real controller arrives.
   */
  applyLocalMultiTargetTtsOptions(): void
  syncHostTtsSubscriptionToServer(forcedOff?: boolean): void
  syncAllTtsConfigToServer(forcedOff?: boolean): void
  setServerTtsOwnerActive(active: boolean): void
  setSpeechShareServerTtsEnabled(enabled: boolean): void
}

export type VoiceCloneActionResult = 'action_success' | 'action_failed' | 'deferred'

export interface VoiceCloneContext extends SpeechContext {
  /**
   * A change of this id makes the task drop the cloned voice and ask for its status again.
   */
  getCurrentUserId(): number | null
  taskStatus: Readonly<Ref<TaskStatus>>
  /** Nothing may sound on this device just now. */
  isLocalPlaybackSuppressed(): boolean
  hasSpeechShareVoiceCloneSupportedTarget: Readonly<Ref<boolean>>
  hasLocalMultiTargetVoiceCloneSupportedTarget: Readonly<Ref<boolean>>
  applyLocalMultiTargetTtsOptions(): void
  syncAllTtsConfigToServer(forcedOff?: boolean): void
  translate(key: MessageKey): string
  showSuccess(message: string): void
  showWarning(message: string): void
  showPlainMessage(message: string, duration: number): void
  /** Answers a test that stays true while the task says nothing new. */
  captureNoticeValidity(): () => boolean
}

export interface VoiceCloneController {
  speechShareVoiceCloneReady: ComputedRef<boolean>
  isVoiceCloneActionAwaitingResponse: Readonly<Ref<boolean>>
  isVoiceCloneEnablePending: ComputedRef<boolean>
  requiresVoiceCloneReEnrollment: Readonly<Ref<boolean>>
  pendingVoiceClonePanelIndex: Readonly<Ref<0 | 1 | null>>
  pendingVoiceCloneAction: Readonly<Ref<'enable' | null>>
  startVoiceCloneForCurrentMode(failureLog: string): VoiceCloneActionResult
  maybeStartLocalMultiTargetVoiceClone(): void
  handlePendingVoiceCloneEnableFailure(): boolean
  handleVoiceCloneResult(data: unknown): void
  handleVoiceCloneStateChanged(data: unknown): void
  /**
   * Has to cope with nothing being pending: the task runs it on creation, when the user changes
   * and when a task is over.
   */
  resetVoiceCloneRuntimeState(): void
  setSpeechShareVoiceCloneEnabled(enabled: boolean): VoiceCloneActionResult
  setLocalMultiTargetVoiceCloneEnabled(enabled: boolean): VoiceCloneActionResult
  setVoiceCloneEnabled(panelIndex: 0 | 1, enabled: boolean): VoiceCloneActionResult
  handlePanelTtsEnabledChange(panelIndex: 0 | 1, before: boolean, after: boolean): void
  /**
   * Unlike the switches above, it has no 'deferred' outcome.
   */
  resetVoiceClone(options?: { showError?: boolean }): Promise<'action_success' | 'action_failed'>
  resetVoiceCloneLocally(): void
  /** Null only before the speech area is set up. */
  refreshVoiceCloneStatus(): Promise<VoiceCloneStatus | null>
  markVoiceCloneReadyLocally(status: VoiceCloneStatus): void
}
