/** The records of the realtime model catalogue, as the service publishes them. */

/** Text per interface locale. */
export type LocalizedText = Readonly<Record<string, string>>

export interface AiAssistantCapability {
  readonly supported: boolean
  readonly supportsKeywords: boolean
  readonly supportsContext: boolean
}

export interface RealtimeModelEntry {
  readonly publicModelCode: string
  readonly displayName?: string
  readonly displayNames?: LocalizedText
  readonly description?: string
  readonly descriptions?: LocalizedText
  /** Absent where the catalogue says nothing, so that the built-in answer holds. */
  readonly capabilities?: { readonly aiAssistant?: AiAssistantCapability | null }
  /** Path of the interpretation socket for this model. */
  readonly wsEndpoint?: string
  /** A model may be offered only when it is both visible and available. */
  readonly visible: boolean
  readonly available: boolean
  readonly translationModes?: readonly string[]
  readonly speechShareTranslationMode?: string
  readonly iconKey?: string
  readonly iconUrl?: string
  /** Scores out of 20 that the model chooser draws. */
  readonly accuracy?: number | null
  readonly speed?: number | null
  readonly translationModeScores?: Readonly<
    Record<string, { readonly accuracy?: number | null; readonly speed?: number | null } | null>
  >
}

/** One source-to-target cell of a mode; both lists in order of preference. */
export interface PairTargetEntry {
  readonly candidates: readonly string[]
  readonly defaultModel?: string
  /** What the service would pick by itself. An empty list says "nothing", an absent one says nothing. */
  readonly automaticCandidates?: readonly string[]
}

export type PairTargets = Readonly<Record<string, PairTargetEntry>>
export type PairsBySource = Readonly<Record<string, { readonly targets: PairTargets }>>

export interface SpeechShareModelEntry {
  readonly publicModelCode: string
  readonly sourceLangs: readonly string[]
  readonly targetLangs: readonly string[]
  readonly maxTargetLangs: number
  /** The model can detect the spoken language by itself. */
  readonly allowAutoSource: boolean
}

export interface CatalogMode {
  readonly enabled: boolean
  readonly bySource?: PairsBySource
  readonly models?: readonly SpeechShareModelEntry[]
  readonly automaticCandidates?: readonly string[]
}

/** Modes as the catalogue keys them; presentation is `speechShare` here and `speech_share` elsewhere. */
export type CatalogModeKey = 'pair' | 'one_way' | 'call_link' | 'multi_target' | 'speechShare' | 'speech'

export interface CatalogLanguage {
  readonly code: string
  readonly name?: string
  readonly shortName?: string
  readonly displayNames?: LocalizedText
  readonly iconUrl?: string
  readonly iconKey?: string
  readonly enabled?: boolean
}

export interface RealtimeCatalog {
  readonly catalogVersion?: string
  readonly generatedAt?: number
  readonly source?: string
  readonly stale?: boolean
  readonly models: readonly RealtimeModelEntry[]
  readonly modes: Readonly<Partial<Record<CatalogModeKey, CatalogMode>>>
  readonly languages?: readonly CatalogLanguage[]
}

/** Most target languages at once where a model doesn't say. */
export const DEFAULT_MAX_TARGET_LANGS = 10
