/** What is known of the models where the catalogue says nothing. */
import { hasMessage, type MessageKey, t } from '@/locales'
import { getModelDescription, getVisibleModel } from '@/realtime/catalogue'

/**
 * Doubles as the runtime list: getModelIconKey accepts a catalogue's key only if it is found here,
 * so a new icon must be added before a catalogue can name it.
 */
export const MODEL_ICON_KEYS = ['talun', 'dorvin', 'quessa', 'ombrel', 'sulvane'] as const
export type ModelIconKey = (typeof MODEL_ICON_KEYS)[number]

/** Out of 20; null is not rated. */
export interface ModelScores {
  readonly accuracy: number | null
  readonly speed: number | null
}

interface ModelTier {
  readonly name: string
  readonly accuracy: number
  readonly speed: number
  readonly descriptionKey: MessageKey
  readonly iconKey: ModelIconKey
}

/**
 * The literal union for messages lets the compiler check that the built description key is a real
 * MessageKey.
 */
const tier = (
  name: string,
  accuracy: number,
  speed: number,
  messages: 'v10' | 'v11' | 'v11b2' | 'v11b' | 'v11g' | 'v11d',
  iconKey: ModelIconKey,
): ModelTier => ({
  name,
  accuracy,
  speed,
  descriptionKey: `modelSelector.models.${messages}.description`,
  iconKey,
})

export const BUILT_IN_MODEL_TIERS: Readonly<Record<string, ModelTier>> = {
  '1.0': tier('Talun 2.5', 13, 17, 'v10', 'talun'),
  '1.1': tier('Dorvin 2.5', 16, 16, 'v11', 'dorvin'),
  '1.1B2': tier('Quessa 2.5', 15, 15, 'v11b2', 'quessa'),
  '1.1B3': tier('Quessa 3.0', 16, 16, 'v11b2', 'dorvin'),
  '1.1B': tier('Ombrel 2.0', 16, 13, 'v11b', 'ombrel'),
  '1.1G': tier('Sulvane 2.0', 15, 14, 'v11g', 'sulvane'),
  '1.1D': tier('Pellam 2.0', 17, 6, 'v11d', 'talun'),
}

/**
 * The own-property test keeps a code such as "constructor" from returning something inherited from
 * Object.prototype.
 */
const tierOf = (code: string): ModelTier | undefined =>
  Object.hasOwn(BUILT_IN_MODEL_TIERS, code) ? BUILT_IN_MODEL_TIERS[code] : undefined

export const getBuiltInModelName = (code: string): string | undefined => tierOf(code)?.name

/**
 * A catalogue entry with at least one score defined decides alone: a score it lacks becomes null
 * and is not filled in from the built-in table.
 */
export function getModelScores(code: string, translationMode: string): ModelScores {
  const entry = getVisibleModel(code)
  if (entry && (entry.accuracy !== undefined || entry.speed !== undefined)) {
    const scores = entry.translationModeScores?.[translationMode] ?? {}
    // Testing with "in" keeps a mode's explicit null as not rated, where a plain ?? would fall
    // through to the entry's general score.
    const read = (name: 'accuracy' | 'speed'): number | null =>
      (name in scores ? scores[name] : entry[name]) ?? null
    return { accuracy: read('accuracy'), speed: read('speed') }
  }
  // Has to come before the table lookup, which knows no modes and would give 16 and 16.
  if (code === '1.1' && translationMode === 'post_translate') return { accuracy: 16, speed: 14 }
  const { accuracy = null, speed = null } = tierOf(code) ?? {}
  return { accuracy, speed }
}

/**
 * For a code outside the table the catalogue's answer is returned even when it is empty.
 */
export function describeModel(code: string): string {
  const description = getModelDescription(code)
  const built = tierOf(code)
  if (description || !built) return description
  return hasMessage(built.descriptionKey)
    ? t(built.descriptionKey)
    : `accuracy ${built.accuracy}/20, speed ${built.speed}/20`
}

export function getModelIconKey(code: string): ModelIconKey {
  const key = getVisibleModel(code)?.iconKey
  return MODEL_ICON_KEYS.find((known) => known === key) ?? tierOf(code)?.iconKey ?? 'dorvin'
}
