/** Finds pairs and models that go together: which pair a panel may have, and which model serves it. */
import { buildModelPreferenceKey, pickPreferredModel } from '@/core/deviceSettings'
import { getCurrentRegion } from '@/core/region'
import { AUTO_LANGUAGE, reverseLangPair } from '../catalogue/languageCodes'
import { isPairBidirectionalForModel } from '../catalogue/languages'
import {
  getAutomaticModel,
  getFirstModelLanguagePair,
  getModelCandidates,
  getModelLanguagePairs,
  getPairModelCandidates,
  isModelSupportedForPair,
} from '../catalogue/modelChoice'
import { normalizeModelCode } from '../catalogue/modelCodes'
import type { ChannelMode } from './selection'
import type { SavedChoices } from './selectionState'

/** The one model that doesn't serve every pair in both directions, and so binds the second panel. */
export const isOneDirectionalModel = (model: string): boolean => normalizeModelCode(model) === '1.0'

/** Both languages of a usable pair, or null. */
export function parsePanelPair(pair: string | null | undefined): [source: string, target: string] | null {
  const [source, target] = (pair ?? '').split('-')
  return source && target && source !== target ? [source, target] : null
}

export const isPairSupported = (pair: string | null | undefined, model: string): pair is string => {
  const languages = parsePanelPair(pair)
  return languages !== null && isModelSupportedForPair(...languages, model)
}

export const isUsablePair = (pair: string): boolean => {
  const languages = parsePanelPair(pair)
  return languages !== null && getPairModelCandidates(...languages).length > 0
}

/** The model that the user chose for these languages, else the catalogue's choice. Empty for none. */
export function getPreferredAsrModel(
  mode: string,
  source: string,
  targets: readonly string[],
  saved: Pick<SavedChoices, 'config'>,
): string {
  return pickPreferredModel(
    saved.config.meta?.asrModelPreferences,
    buildModelPreferenceKey(getCurrentRegion(), mode, source, targets[0]),
    getModelCandidates(mode, source, targets),
    getAutomaticModel(mode, source, targets),
  )
}

export function getCompatibleModelForLanguagePair(pair: string, saved: SavedChoices): string {
  const languages = parsePanelPair(pair)
  if (!languages) return normalizeModelCode(saved.getDefaultModelConfig())
  return normalizeModelCode(getPreferredAsrModel('pair', languages[0], [languages[1]], saved))
}

/** The first pair that any model serves, else one that the given model or a default one does. */
export function getSanitizedLanguagePair(
  candidates: readonly (string | undefined)[],
  model: string,
  saved: SavedChoices,
): string {
  const usable = candidates.find((pair) => pair && isUsablePair(pair))
  if (usable) return usable
  for (const code of [model, saved.getDefaultModelConfig(), '1.1', '1.0']) {
    const pair = getFirstModelLanguagePair(code)
    if (pair) return pair
  }
  return saved.getDefaultLanguagePairsConfig().channel0
}

/** What the second panel translates beside the first one's pair. */
export function getSecondaryLanguagePairForModel(
  first: string,
  second: string,
  model: string,
  channelMode: ChannelMode,
  saved: SavedChoices,
): string {
  const reverse = reverseLangPair(first)
  if (!isOneDirectionalModel(model)) return reverse
  if (channelMode === 'single' && isPairBidirectionalForModel(first, '1.0')) return reverse
  const candidates = [second, saved.getDefaultLanguagePairsConfig().channel1, reverse]
  return (
    candidates.find((pair) => isPairSupported(pair, '1.0')) ?? getFirstModelLanguagePair('1.0') ?? reverse
  )
}

/** The hidden second panel of a one-way task keeps a pair that the two-way mode can go back to. */
export function getSafeOneWaySecondaryLanguagePair(
  first: string,
  second: string,
  model: string,
  saved: SavedChoices,
): string {
  if (!first.split('-').includes(AUTO_LANGUAGE))
    return getSecondaryLanguagePairForModel(first, second, model, 'single', saved)
  const { channel0, channel1 } = saved.getDefaultLanguagePairsConfig()
  return [second, channel1, channel0].find(isUsablePair) ?? channel1
}

/** The pair that the other panel takes when both have to run on model 1.0. */
export function getFollowingPair(pair: string): string | undefined {
  const reverse = reverseLangPair(pair)
  if (reverse !== pair && isPairSupported(reverse, '1.0')) return reverse
  const pairs = getModelLanguagePairs('1.0')
  return pairs.find((candidate) => candidate !== pair) ?? pairs[0]
}
