/** Looks up languages and voices for audiences, in the current catalogue unless another is given. */
import { normalizeTtsLanguageCode, type SpeechShareTtsTarget, type TtsVoiceOption } from '@/realtime/speech'
import { getSpeechShareTtsCatalog } from './speechShareCatalog'

export type SpeechShareVoiceOption = Omit<TtsVoiceOption, 'language' | 'targetLanguages'>

/**
 * Only voices for these two languages keep their group; for others it is left undefined.
 */
const GROUPED_LANGUAGES: ReadonlySet<string> = new Set(['zh', 'zhHant'])

/**
 * Keys come from outside the table, so inherited names such as 'constructor' must not count as
 * entries. A missing table gives undefined as well.
 */
const own = <T>(table: Readonly<Record<string, T>> | undefined, key: string): T | undefined =>
  table && Object.hasOwn(table, key) ? table[key] : undefined

const folded = (text: string | null | undefined): string => text?.trim().toLowerCase() ?? ''

/**
 * The default catalogue is fetched anew at each call. An explicit null is not replaced by it and
 * finds nothing.
 */
export function getSpeechShareTtsTarget(
  language: string,
  catalog = getSpeechShareTtsCatalog(),
): SpeechShareTtsTarget | null {
  return own(catalog?.targets, normalizeTtsLanguageCode(language)) ?? null
}

export function getSpeechShareTtsVoices(
  language: string,
  catalog = getSpeechShareTtsCatalog(),
): SpeechShareVoiceOption[] {
  const targetLanguage = normalizeTtsLanguageCode(language)
  // Keeps the order of the target's voiceKeys, which matters because the first voice is the last
  // resort when resolving. A key without an entry in the voices table is dropped.
  return (getSpeechShareTtsTarget(language, catalog)?.voiceKeys ?? [])
    .flatMap((key) => own(catalog?.voices, key) ?? [])
    .map((voice) => ({
      key: voice.key,
      id: voice.voiceId,
      provider: voice.provider,
      i18nKey: voice.i18nKey ?? '',
      displayName: voice.displayName,
      targetLanguage,
      previewUrls: voice.previewUrls,
      previewPaths: voice.previewPaths ?? {},
      group: GROUPED_LANGUAGES.has(targetLanguage) ? voice.group : undefined,
    }))
}

/** The voice with this key or id, else the language's default, else its first. */
export function resolveSpeechShareTtsVoice(
  language: string,
  requested?: string | null,
  catalog = getSpeechShareTtsCatalog(),
): { voice: SpeechShareVoiceOption; usedRuntimeFallback: boolean } | null {
  const target = getSpeechShareTtsTarget(language, catalog)
  if (!target?.presetSupported) return null
  const voices = getSpeechShareTtsVoices(language, catalog)
  const wanted = folded(requested)
  // Case and outer spaces are ignored, so ' Bob ' finds 'bob'. An empty request never matches,
  // which keeps it from hitting a voice with an empty id.
  const match = wanted && voices.find(({ key, id }) => folded(key) === wanted || folded(id) === wanted)
  if (match) return { voice: match, usedRuntimeFallback: false }
  const voice = voices.find(({ key }) => key === target.defaultVoiceKey) ?? voices[0]
  // The flag means that a request could not be met. Asking for 'nobody' gives the default voice
  // with true; asking for nothing gives the same voice with false.
  return voice ? { voice, usedRuntimeFallback: wanted !== '' } : null
}

export function speechShareTargetSupportsClone(
  language: string,
  provider?: string | null,
  catalog = getSpeechShareTtsCatalog(),
): boolean {
  const target = getSpeechShareTtsTarget(language, catalog)
  // A list of providers, even an empty one, has the last word: with only 'fish' listed,
  // 'qwen_audio' is refused although cloneSupported may be true.
  if (provider && target?.cloneProviders) return target.cloneProviders.includes(provider)
  // Without a list or a provider the general flag decides, except that 'qwen_audio' has to be
  // listed to count.
  return provider !== 'qwen_audio' && target?.cloneSupported === true
}

export function isSpeechShareTargetPlayable(
  language: string,
  withClone = false,
  catalog = getSpeechShareTtsCatalog(),
): boolean {
  const target = getSpeechShareTtsTarget(language, catalog)
  if (!target) return false
  // Support for clones or playback helps only a caller that asks with withClone; otherwise a
  // preset is required.
  return target.presetSupported || (withClone && (target.cloneSupported || target.playbackSupported))
}
