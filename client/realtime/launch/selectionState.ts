/** The choices that shape the next task, as the task store holds them. Screens read them reactively. */
import type { Ref } from 'vue'
import type { LanguagePairs, SingleChannelIndex, UserConfig } from '@/core/config'
import type { SegmentationMode } from '../results/records'

export interface ChannelInfo {
  /** Source code, a hyphen, target code. */
  langPair: string
  hide: boolean
}

export type ChannelMode = 'single' | 'dual'

/** What the last launch was asked for and got, for diagnostics and analytics. */
export interface LaunchMeta {
  readonly requestedPublicModelCode: string
  readonly resolvedPublicModelCode: string
  readonly translationMode: string
  readonly modelSelectionSource: ModelSelectionSource
  readonly rolloutHit?: boolean
  readonly rolloutKey?: string
  readonly rolloutFromModel?: string
  readonly rolloutToModel?: string
}

/** Whether the user chose the model for these languages, or the client did. */
export type ModelSelectionSource = 'manual' | 'default'

export interface SelectionState {
  /** One entry a panel. */
  readonly channelInfoList: Ref<ChannelInfo[]>
  readonly channelMode: Ref<ChannelMode>
  readonly localTranslationMode: Ref<SegmentationMode>
  readonly selectedModel: Ref<string>
  readonly translationMode: Ref<string>
  readonly speechShareModeEnabled: Ref<boolean>
  /** These serve presentations and local multi-target translation alike. */
  readonly speechShareModelCode: Ref<string>
  readonly speechShareSourceLang: Ref<string>
  readonly speechShareMainTargetLang: Ref<string>
  readonly speechShareTargetLangs: Ref<string[]>
  /** The model that the last launch resolved; null before. */
  readonly activeModelCode: Ref<string | null>
  readonly lastResolvedLaunchMeta: Ref<LaunchMeta | null>
  readonly resolvedWsEndpoint: Ref<string>
  /** Complete socket address of a presentation's owner; empty otherwise. */
  readonly resolvedWsUrl: Ref<string>
}

/** What the selections need of the user configuration store. */
export interface SelectionConfig {
  readonly config: UserConfig
  getDefaultLanguagePairsConfig(): LanguagePairs
  getDefaultModelConfig(): string
  isSingleChannelMode(): boolean
  setSingleChannelIndex(index: SingleChannelIndex): void
  markUserSelectedModel(
    mode: string,
    source?: string | null,
    target?: string | null,
    model?: string | null,
  ): void
}
