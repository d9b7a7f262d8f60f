/** The voice catalogue, as the service publishes it and the client caches it. */
import type { TtsCatalogScope } from '@shared/service/speech'
import { fieldsOf, isRecord } from '@shared/util/record'

export type TtsProvider = 'qwen_audio' | 'qwen_audio31' | 'qwen3' | 'fish'
export type { TtsCatalogScope }
export type TtsVoiceGroup = 'mandarin' | 'cantonese' | 'dialect'

export interface TtsVoice {
  readonly key: string
  /** The provider's id of the voice. */
  readonly voiceId: string
  /** Message key of the voice's name. */
  readonly i18nKey?: string
  readonly displayName: string
  readonly targetLanguages: readonly string[]
  /** Target language to the address of a sample. */
  readonly previewUrls?: Readonly<Record<string, string>>
  /** Target language to the path of a sample on the service's asset host, for voices without addresses. */
  readonly previewPaths?: Readonly<Record<string, string>>
  readonly group?: TtsVoiceGroup
  readonly provider: string
}

export interface TtsCatalogLanguage {
  readonly enabled: boolean
  /** Stock voices exist. */
  readonly presetSupported: boolean
  /** In display order. */
  readonly voiceKeys: readonly string[]
  readonly defaultVoiceKey?: string
  /** Providers that can clone a voice for this language; absent when the service doesn't say. */
  readonly cloneProviders?: readonly string[]
}

/** Fields that both scopes of `/tts/catalog` share. */
export interface TtsCatalogHeader {
  readonly scope: TtsCatalogScope
  readonly schemaVersion: number
  readonly catalogVersion: string
  readonly region: string
  /** Interface locale of the names. */
  readonly locale: string
}

export interface ProductTtsCatalog extends TtsCatalogHeader {
  readonly scope: 'product'
  readonly languages: Readonly<Record<string, TtsCatalogLanguage>>
  readonly voices: Readonly<Record<string, TtsVoice>>
}

export interface SpeechShareTtsTarget extends Omit<TtsCatalogLanguage, 'enabled'> {
  readonly cloneSupported: boolean
  readonly playbackSupported: boolean
}

/** The voices in which the service speaks to an audience. */
export interface SpeechShareTtsCatalog extends TtsCatalogHeader {
  readonly scope: 'speechShare'
  readonly targets: Readonly<Record<string, SpeechShareTtsTarget>>
  readonly voices: Readonly<Record<string, TtsVoice>>
}

export const TTS_CATALOG_MIN_SCHEMA_VERSION = 2

const text = (value: unknown): string => (typeof value === 'string' ? value : '')

const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((entry): entry is string => typeof entry === 'string') : []

const textTable = (value: unknown): Record<string, string> | undefined =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
      )
    : undefined

const GROUPS: readonly string[] = ['mandarin', 'cantonese', 'dialect']

const isGroup = (value: unknown): value is TtsVoiceGroup => GROUPS.includes(text(value))

function parseVoice(key: string, value: unknown): TtsVoice | undefined {
  if (!isRecord(value)) return undefined
  return {
    key: text(value.key) || key,
    voiceId: text(value.voiceId),
    i18nKey: text(value.i18nKey) || undefined,
    displayName: text(value.displayName),
    targetLanguages: texts(value.targetLanguages),
    previewUrls: textTable(value.previewUrls),
    previewPaths: textTable(value.previewPaths),
    group: isGroup(value.group) ? value.group : undefined,
    provider: text(value.provider),
  }
}

function parseLanguage(_: string, value: unknown): TtsCatalogLanguage | undefined {
  if (!isRecord(value)) return undefined
  return {
    enabled: value.enabled === true,
    presetSupported: value.presetSupported === true,
    voiceKeys: texts(value.voiceKeys),
    defaultVoiceKey: text(value.defaultVoiceKey) || undefined,
    cloneProviders: Array.isArray(value.cloneProviders) ? texts(value.cloneProviders) : undefined,
  }
}

function parseTable<T>(
  table: Readonly<Record<string, unknown>>,
  parse: (key: string, value: unknown) => T | undefined,
): Record<string, T> {
  return Object.fromEntries(
    Object.entries(table).flatMap(([key, value]) => {
      const entry = parse(key, value)
      return entry ? [[key, entry]] : []
    }),
  )
}

function parseTarget(code: string, value: unknown): SpeechShareTtsTarget | undefined {
  const language = parseLanguage(code, value)
  const { cloneSupported, playbackSupported } = fieldsOf(value)
  return (
    language && {
      ...language,
      cloneSupported: cloneSupported === true,
      playbackSupported: playbackSupported === true,
    }
  )
}

function parseCommon<Scope extends TtsCatalogScope>(scope: Scope, value: unknown) {
  if (!isRecord(value) || value.scope !== scope) return null
  const { schemaVersion, catalogVersion, voices } = value
  if (typeof schemaVersion !== 'number' || schemaVersion < TTS_CATALOG_MIN_SCHEMA_VERSION) return null
  if (!text(catalogVersion) || !isRecord(voices)) return null
  return {
    scope,
    schemaVersion,
    catalogVersion: text(catalogVersion),
    region: text(value.region),
    locale: text(value.locale),
    voices: parseTable(voices, parseVoice),
  }
}

/** The product catalogue behind a value, or null when it isn't one that this client can read. */
export function parseProductTtsCatalog(value: unknown): ProductTtsCatalog | null {
  const common = parseCommon('product', value)
  const { languages } = fieldsOf(value)
  return common && isRecord(languages) ? { ...common, languages: parseTable(languages, parseLanguage) } : null
}

export function parseSpeechShareTtsCatalog(value: unknown): SpeechShareTtsCatalog | null {
  const common = parseCommon('speechShare', value)
  const { targets } = fieldsOf(value)
  return common && isRecord(targets) ? { ...common, targets: parseTable(targets, parseTarget) } : null
}
