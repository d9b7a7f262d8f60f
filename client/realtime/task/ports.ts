/**
 * What the live task needs of the feature areas. With the defaults a plain task runs in full: it starts,
 * pauses, resumes, stops and shows its transcript; it only doesn't speak, record or learn keywords.
 * Each may be connected at any time, also while a task runs.
 */
import type { Ref } from 'vue'
import type { ResumableTaskInfo } from '@shared/service/realtime'
import { definePort } from '@/core/port'
import type {
  TtsConfigSync,
  TtsConfigSyncContext,
  TtsPlaybackConfig,
  TtsSound,
  VoiceCloneContext,
  VoiceCloneController,
} from './speech/speechTypes'
import type { TaskStatus } from './status'
import type { AiContextData, KeywordResumeMode, TaskId } from './types'

/** The AI assistant's settings, personal and of the organisation. */
export interface AiSettingsPort {
  aiAssistantEnabled(): boolean
  aiKeywords(): string
  context(): string
  enterpriseEnabled(): boolean
  enterpriseKeywords(): string
  enterpriseContext(): string
  /** Resolves once the answers above are the user's latest, or after a short wait. Never rejects. */
  whenLoaded(): Promise<void>
}

export const aiSettingsPort = definePort<AiSettingsPort>({
  aiAssistantEnabled: () => false,
  aiKeywords: () => '',
  context: () => '',
  enterpriseEnabled: () => false,
  enterpriseKeywords: () => '',
  enterpriseContext: () => '',
  whenLoaded: async () => {},
})

/** The keyword assistant, which learns and applies keywords while a task runs. */
export interface KeywordAssistantPort {
  /** The task whose keywords were confirmed. */
  taskId(): TaskId | null
  /** The context that goes out with a `start` or `resume`. */
  prepareRuntimeContext(
    context: AiContextData | null,
    taskId: TaskId | null,
    mode: KeywordResumeMode,
  ): AiContextData | null
  confirmRuntimeKeywords(taskId: TaskId): void
  prepareActivation(taskId: TaskId): void
  activate(taskId: TaskId, snapshot?: unknown): void
  /** The connection is gone for a moment. */
  suspend(): void
  /** The user paused or ended. */
  endInteraction(): void
  receiveReady(data: unknown, clientConnectionId: string | null): void
  receiveAdded(data: unknown): void
  receiveApplied(data: unknown): void
}

export const keywordAssistantPort = definePort<KeywordAssistantPort>({
  taskId: () => null,
  prepareRuntimeContext: (context) => context,
  confirmRuntimeKeywords: () => {},
  prepareActivation: () => {},
  activate: () => {},
  suspend: () => {},
  endInteraction: () => {},
  receiveReady: () => {},
  receiveAdded: () => {},
  receiveApplied: () => {},
})

export interface PersonalizationPort {
  contextEnabled(): boolean
  onTaskCompleted(taskId: TaskId, userId: number | null): void
}

export const personalizationPort = definePort<PersonalizationPort>({
  contextEnabled: () => false,
  onTaskCompleted: () => {},
})

export interface RecordingScope {
  userId: number
  region: string
}

/** What the local recording knows of the task that it records. */
export interface RecordingTaskState {
  scope: RecordingScope | null
  taskId: TaskId | null
  status: TaskStatus
  metadata: {
    operationId?: string
    resuming: boolean
    captureSource: 'app-audio' | 'microphone'
    workspaceId: number | string | null
    title: string
  }
}

/** The shell's recording storage, as far as the task drives it. */
export interface RecordingBridge {
  newCaptureOperation?(): string
  finish(operationId: string): Promise<unknown>
  onFlushRequested(flush: () => Promise<unknown>): () => void
}

/** Local recordings: every frame of a task goes there, whatever its status. */
export interface LocalRecordingsPort {
  /** The bridge of this shell, or none. Read inside a watcher, so a reactive answer is followed. */
  bridge(): RecordingBridge | null
  push(frame: Int16Array): void
  finishCapture(): Promise<unknown>
  syncCapture(state: RecordingTaskState): void
  complete(taskId: TaskId, userId: number | null): void
  /** Resolves when the player has given up microphone and speakers. */
  waitForRecordingHandoff(): Promise<unknown>
  /** A voice sample is about to be recorded: resolves when the player has given the audio up. */
  claimClone(): Promise<unknown>
  releaseClone(): void
  /** The recording that is open in the player. */
  currentId(): string | null
}

export const localRecordingsPort = definePort<LocalRecordingsPort>({
  bridge: () => null,
  push: () => {},
  finishCapture: async () => {},
  syncCapture: () => {},
  complete: () => {},
  waitForRecordingHandoff: async () => {},
  claimClone: async () => {},
  releaseClone: () => {},
  currentId: () => null,
})

/** The records library. */
export interface RecordsPort {
  /** The name of a task that the library has loaded. */
  taskName(taskId: TaskId): string | undefined
  triggerRefresh(): void
  startTaskAutoTitlePolling(taskId: TaskId): void
  /** As its record tells. */
  hasEnded(taskId: TaskId, accountId: number | string | null): Promise<boolean>
}

export const recordsPort = definePort<RecordsPort>({
  taskName: () => undefined,
  triggerRefresh: () => {},
  startTaskAutoTitlePolling: () => {},
  hasEnded: async () => false,
})

export interface SpeechSharePort {
  getLatestResumable(
    clientInstanceId: string,
    signal: AbortSignal,
  ): Promise<ResumableTaskInfo | null | undefined>
}

export const speechSharePort = definePort<SpeechSharePort>({
  getLatestResumable: async () => null,
})

/**
 * The speech feature: one player a panel, and the two controllers that keep the service informed. A
 * factory answers null until its script has loaded.
 */
export interface SpeechPort {
  /** Something is to be spoken: fetches the players, which then connect `createTtsSound`. */
  loadPlayers(): void
  createTtsSound(
    langPair: string,
    defaultEnabled: boolean,
    panelIndex: 0 | 1,
    serverTtsOwnerActive: Readonly<Ref<boolean>>,
    playbackConfig: Readonly<Ref<TtsPlaybackConfig | null>>,
  ): TtsSound | null
  createTtsConfigSync(context: TtsConfigSyncContext): TtsConfigSync | null
  createVoiceCloneController(context: VoiceCloneContext): VoiceCloneController | null
  refreshSpeechShareTtsCatalog(force?: boolean): Promise<unknown>
  isSpeechShareTargetPlayable(lang: string, withClone: boolean): boolean
  speechShareTargetSupportsClone(lang: string, provider: string): boolean
}

export const speechPort = definePort<SpeechPort>({
  loadPlayers: () => {},
  createTtsSound: () => null,
  createTtsConfigSync: () => null,
  createVoiceCloneController: () => null,
  refreshSpeechShareTtsCatalog: async () => null,
  isSpeechShareTargetPlayable: () => false,
  speechShareTargetSupportsClone: () => false,
})
