/** Looks up languages and voices in the product catalogue. */
import type { TtsCatalogLanguage, TtsVoice, TtsVoiceGroup } from './catalog'
import { getReadyProductCatalog } from './productCatalog'
import { getLanguageEnglishName, normalizeTtsLanguageCode } from './speechLanguages'

/** A voice as the pickers list it. */
export interface TtsVoiceOption {
  readonly key: string
  /** The provider's id of the voice. */
  readonly id: string
  readonly provider: string
  /** Message key of the name; empty when it has none. */
  readonly i18nKey: string
  readonly displayName: string
  /** English name of the language. */
  readonly language: string
  readonly targetLanguage: string
  readonly targetLanguages: readonly string[]
  readonly previewUrls?: Readonly<Record<string, string>>
  readonly previewPaths: Readonly<Record<string, string>>
  readonly group?: TtsVoiceGroup
}

/**
 * Only the table's own entries count. A plain index with a key such as 'constructor' would return
 * something inherited from Object.prototype instead of undefined.
 */
const own = <T>(table: Readonly<Record<string, T>>, key: string): T | undefined =>
  Object.hasOwn(table, key) ? table[key] : undefined

const sameText = (a: string, b: string): boolean => a.trim().toLowerCase() === b.trim().toLowerCase()

/**
 * Callers may hold either name of a voice, so both are compared, without regard to case or outer
 * spaces.
 */
const isVoice = (voice: TtsVoice, wanted: string): boolean =>
  sameText(voice.key, wanted) || sameText(voice.voiceId, wanted)

/** A voice is saved by its key, and speaks by its provider's id. */
function isSameVoice(one: string, other: string): boolean {
  // Two different texts are one voice if a single catalogue entry answers to both. For an entry
  // with key 'anna' and id 'v-7', 'Anna' and 'v-7' are the same. Without a catalogue the list is
  // empty and only the texts themselves are compared.
  const voices = Object.values(getReadyProductCatalog()?.voices ?? {})
  return sameText(one, other) || voices.some((voice) => isVoice(voice, one) && isVoice(voice, other))
}

interface VoiceChoice {
  readonly voice: string
  readonly voiceCloneEnabled: boolean
}

/**
 * A field left out of next is not a change. Nor is replacing a voice's key by its id, as long as
 * the catalogue is there to link the two.
 */
export function isSpeechVoiceChange(current: VoiceChoice, next: Partial<VoiceChoice>): boolean {
  return (
    (next.voice !== undefined && !isSameVoice(next.voice, current.voice)) ||
    (next.voiceCloneEnabled !== undefined && next.voiceCloneEnabled !== current.voiceCloneEnabled)
  )
}

/**
 * Undefined stands both for a missing catalogue and for a language it doesn't list. Where the
 * difference matters, as in resolveVoiceId, the catalogue is checked separately.
 */
export function getProductTtsLanguage(language: string): TtsCatalogLanguage | undefined {
  const catalog = getReadyProductCatalog()
  return catalog ? own(catalog.languages, normalizeTtsLanguageCode(language)) : undefined
}

export function isTtsLanguageEnabled(language: string): boolean {
  return getProductTtsLanguage(language)?.enabled === true
}

export function isPresetVoiceSupported(language: string): boolean {
  const entry = getProductTtsLanguage(language)
  return entry?.enabled === true && entry.presetSupported
}

export function getPresetVoices(language: string): TtsVoice[] {
  const catalog = getReadyProductCatalog()
  if (!catalog || !isPresetVoiceSupported(language)) return []
  // Keeps the order of voiceKeys, which matters because other functions here fall back to the
  // first voice. A key without a catalogue entry yields an empty array, which flatMap drops. The
  // assertion holds because isPresetVoiceSupported has just found the same entry.
  return getProductTtsLanguage(language)!.voiceKeys.flatMap((key) => own(catalog.voices, key) ?? [])
}

/** The requested voice, else the language's default, else its first. */
export function findProductVoice(language: string, requested?: string | null): TtsVoice | undefined {
  // Only this language's preset voices are candidates, so a requested voice of another language
  // falls through to the default. A blank request skips the first search, and a default key that
  // is not among the presets leads to the first voice. The result is undefined only when the list
  // is empty.
  const voices = getPresetVoices(language)
  const wanted = requested?.trim()
  const defaultKey = getProductTtsLanguage(language)?.defaultVoiceKey
  return (
    (wanted ? voices.find((voice) => isVoice(voice, wanted)) : undefined) ??
    voices.find((voice) => voice.key === defaultKey) ??
    voices[0]
  )
}

export function getCatalogDefaultVoiceId(language: string): string {
  return findProductVoice(language)?.voiceId ?? ''
}

export function getVoiceProvider(voice: string | null | undefined): string | undefined {
  const wanted = voice?.trim()
  const catalog = getReadyProductCatalog()
  if (!wanted || !catalog) return undefined
  // Searches the whole catalogue, whatever the language and whether or not it is enabled, so a
  // saved voice can be traced without knowing its language.
  return Object.values(catalog.voices).find((entry) => isVoice(entry, wanted))?.provider
}

export function supportsVoiceCloneProvider(language: string, provider?: string | null): boolean {
  const entry = getProductTtsLanguage(language)
  // 'qwen3' is refused here whatever the catalogue lists for the language.
  if (!entry?.enabled || !entry.cloneProviders || provider === 'qwen3') return false
  // Without a named provider, one listed provider of any kind is enough; a named one must match
  // exactly, case included.
  return provider ? entry.cloneProviders.includes(provider) : entry.cloneProviders.length > 0
}

/**
 * The language fields describe the language asked for, not the voice, so a voice offered in two
 * languages gives two different options. Missing message keys and preview paths become empty
 * values, which spares the pickers a check.
 */
export function getTtsVoices(language: string): TtsVoiceOption[] {
  return getPresetVoices(language).map((voice) => ({
    key: voice.key,
    id: voice.voiceId,
    provider: voice.provider,
    i18nKey: voice.i18nKey ?? '',
    displayName: voice.displayName,
    language: getLanguageEnglishName(language),
    targetLanguage: normalizeTtsLanguageCode(language),
    targetLanguages: voice.targetLanguages,
    previewUrls: voice.previewUrls,
    previewPaths: voice.previewPaths ?? {},
    group: voice.group,
  }))
}

/**
 * Takes the first voice in list order and doesn't consult defaultVoiceKey, so it can differ from
 * getCatalogDefaultVoiceId.
 */
export function getDefaultVoiceId(language: string): string {
  return getTtsVoices(language)[0]?.id ?? ''
}

/** Without a catalogue the service decides, so every language may be tried. */
export function isTtsAvailableForLanguage(language: string): boolean {
  return !getReadyProductCatalog() || getPresetVoices(language).length > 0
}

export function resolveVoiceId(
  language: string,
  requested?: string | null,
): { voiceId: string; usedRuntimeFallback: boolean } {
  const wanted = requested?.trim()
  // With nothing to check against, the request passes through as it came, untrimmed, and is not
  // reported as a fallback.
  if (!getReadyProductCatalog()) return { voiceId: requested ?? '', usedRuntimeFallback: false }
  const voices = getPresetVoices(language)
  const match = wanted ? voices.find((voice) => isVoice(voice, wanted)) : undefined
  // The flag tells that a wish was not met. If the language has voices A and B, asking for B gives
  // B's id and false, asking for an unknown voice gives A's id and true, and asking for nothing
  // gives A's id and false. With no voices the id is empty.
  return match
    ? { voiceId: match.voiceId, usedRuntimeFallback: false }
    : { voiceId: voices[0]?.voiceId ?? '', usedRuntimeFallback: Boolean(wanted) }
}
