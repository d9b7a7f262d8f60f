/** The choices that shape the next task, as the task store holds them. Screens read them reactively. */
import { computed, ref, type Ref, shallowRef } from 'vue'
import type { LanguagePairs, SingleChannelIndex, UserConfig } from '@/core/deviceSettings'
import { normalizeModelCode } from '../catalogue/modelCodes'
import type { SegmentationMode } from '../results/records'
import type { ChannelMode, Selection } from './selection'

export interface ChannelInfo {
  /** Source code, a hyphen, target code. */
  langPair: string
  hide: boolean
}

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

/** What a choice goes by of the user configuration. */
export interface SavedChoices {
  readonly config: UserConfig
  getDefaultLanguagePairsConfig(): LanguagePairs
  getDefaultModelConfig(): string
}

/** What the selections need of the user configuration store. */
export interface SelectionConfig extends SavedChoices {
  setSingleChannelIndex(index: SingleChannelIndex): void
  markUserSelectedModel(
    mode: string,
    source?: string | null,
    target?: string | null,
    model?: string | null,
  ): void
}

/** Presentations are a mode beside the local ones, and leave those at the two-way one. */
export const toLocalMode = (mode: unknown): SegmentationMode =>
  mode === 'one_way' || mode === 'multi_target' ? mode : 'pair'

export function createSelectionState(first: Selection): SelectionState {
  const selectedModel = ref(first.selectedModel)
  return {
    channelInfoList: ref<ChannelInfo[]>(first.langPairs.map((langPair) => ({ langPair, hide: false }))),
    channelMode: ref(first.channelMode),
    localTranslationMode: ref(toLocalMode(first.mode)),
    selectedModel: computed({
      get: () => selectedModel.value,
      // A launch names models as the service does, and an empty code means the default one.
      set: (model) => {
        selectedModel.value = normalizeModelCode(model)
      },
    }),
    translationMode: ref(first.translationMode),
    speechShareModeEnabled: ref(first.mode === 'speech_share'),
    speechShareModelCode: ref(first.speechShareModelCode),
    speechShareSourceLang: ref(first.speechShareSourceLang),
    speechShareMainTargetLang: ref(first.speechShareMainTargetLang),
    speechShareTargetLangs: ref([...first.speechShareTargetLangs]),
    activeModelCode: ref(first.activeModelCode),
    lastResolvedLaunchMeta: shallowRef(null),
    resolvedWsEndpoint: ref(first.resolvedWsEndpoint),
    resolvedWsUrl: ref(''),
  }
}
