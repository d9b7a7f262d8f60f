import type { PanelIndex, RealtimeMode, SingleChannelIndex } from '@/core/deviceSettings'

export type ChannelMode = 'single' | 'dual'

/** Everything that is chosen for the next task. */
export interface Selection {
  readonly mode: RealtimeMode
  /** One for each panel, also where only one is shown. */
  readonly langPairs: readonly [string, string]
  /** The panel whose languages were chosen last. Often they bring another model, and must outlive that. */
  readonly chosenPanel: PanelIndex
  readonly channelMode: ChannelMode
  readonly singleChannelIndex: SingleChannelIndex
  readonly selectedModel: string
  readonly activeModelCode: string | null
  readonly translationMode: string
  readonly resolvedWsEndpoint: string
  /** These serve presentations and local multi-target translation alike. */
  readonly speechShareModelCode: string
  readonly speechShareSourceLang: string
  readonly speechShareMainTargetLang: string
  readonly speechShareTargetLangs: readonly string[]
}
