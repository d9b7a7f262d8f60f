/** The models that the user chose, remembered for each region, mode and combination of languages. */

export const REALTIME_MODES = ['pair', 'one_way', 'multi_target', 'speech_share'] as const
export type RealtimeMode = (typeof REALTIME_MODES)[number]

export type ModelPreferences = Record<string, string>

const preferenceLanguage = (language: string | null | undefined): string =>
  (language ?? '').trim().toLowerCase().replaceAll('_', '-')

/** A `pair` choice holds for both directions, a `one_way` choice for one, `speech_share` for a source. */
export function buildModelPreferenceKey(
  region: string,
  mode: string,
  source?: string | null,
  target?: string | null,
): string {
  const from = preferenceLanguage(source)
  const to = preferenceLanguage(target)
  return `${region}:${mode}:${languagesPart(mode, from, to)}`
}

function languagesPart(mode: string, from: string, to: string): string {
  switch (mode) {
    case 'pair':
      return [from, to].sort().join('|')
    case 'one_way':
      return `${from}>${to}`
    case 'speech_share':
      return from
    default:
      return ''
  }
}

/** The remembered model when it is still on offer, else the fallback. */
export function pickPreferredModel(
  preferences: ModelPreferences | null | undefined,
  key: string,
  candidates: readonly string[],
  fallback: string = candidates[0] ?? '',
): string {
  const preferred = preferences?.[key]
  return preferred && candidates.includes(preferred) ? preferred : fallback
}

const LANGUAGES_OF_KEY = /^([^:]*):(pair|one_way|speech_share):(.*)$/

/**
 * Choices made for Chinese in Traditional script also hold for Chinese, unless there is one already.
 * The old keys stay, for clients that still ask for them.
 */
export function migrateModelPreferences(stored: ModelPreferences | null | undefined): ModelPreferences {
  const preferences: ModelPreferences = { ...stored }
  for (const [key, model] of Object.entries(stored ?? {})) {
    const [, region, mode, languages] = LANGUAGES_OF_KEY.exec(key) ?? []
    if (region === undefined || !mode || !languages) continue
    const codes = languages.split(/[|>]/)
    if (!codes.includes('zhhant')) continue
    const [source, target] = codes.map((code) => (code === 'zhhant' ? 'zh' : code))
    preferences[buildModelPreferenceKey(region, mode, source, target)] ??= model
  }
  return preferences
}
