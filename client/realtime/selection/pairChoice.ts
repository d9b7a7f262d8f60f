/** Finds pairs and models that go together: which pair a panel may have, and which model serves it. */
import { buildModelPreferenceKey, pickPreferredModel } from '@/core/config'
import { getCurrentRegion } from '@/core/region'
import { reverseLangPair } from '../catalogue/languageCodes'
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
import type { PairChoice } from '../launch/modeSelection'
import type { SelectionConfig, SelectionState } from '../launch/selectionState'

/** The one model that doesn't serve every pair in both directions, and so binds the second panel. */
export const isOneDirectionalModel = (model: string): boolean => normalizeModelCode(model) === '1.0'

/** Both languages of a usable pair, or null. */
export function parsePanelPair(pair: string | null | undefined): [source: string, target: string] | null {
  // A missing pair is read as '', which leaves `target` undefined and ends in null. Parts after a
  // second hyphen are ignored.
  const [source, target] = (pair ?? '').split('-')
  return source && target && source !== target ? [source, target] : null
}

export const isPairSupported = (pair: string | null | undefined, model: string): pair is string => {
  const languages = parsePanelPair(pair)
  return languages !== null && isModelSupportedForPair(...languages, model)
}

export function getPreferredAsrModel(
  userConfig: Pick<SelectionConfig, 'config'>,
  mode: string,
  source: string,
  targets: readonly string[],
): string {
  // The saved preference is looked up by the first target only, while the candidates depend on all
  // of them. The order of `targets` therefore matters.
  return pickPreferredModel(
    userConfig.config.meta?.asrModelPreferences,
    buildModelPreferenceKey(getCurrentRegion(), mode, source, targets[0]),
    getModelCandidates(mode, source, targets),
    getAutomaticModel(mode, source, targets),
  )
}

/**
 * The model and channel mode are read from `state` when a method is called, so one instance keeps
 * up with later changes.
 */
export function createPairChoice(
  state: Pick<SelectionState, 'selectedModel' | 'channelMode'>,
  userConfig: SelectionConfig,
): PairChoice {
  const isUsablePair = (pair: string): boolean => {
    const languages = parsePanelPair(pair)
    return languages !== null && getPairModelCandidates(...languages).length > 0
  }

  function getFallbackPair(): string {
    const models = [state.selectedModel.value, userConfig.getDefaultModelConfig(), '1.1', '1.0']
    // Codes are normalized before the set removes repeats, so two spellings of one model are tried
    // once. The order counts: the chosen model, the default, then 1.1 and 1.0.
    for (const model of new Set(models.map(normalizeModelCode))) {
      const pair = getFirstModelLanguagePair(model)
      if (pair) return pair
    }
    // Reached when none of these models lists a pair. The default is returned without a check.
    return userConfig.getDefaultLanguagePairsConfig().channel0
  }

  return {
    isUsablePair,
    getPreferredAsrModel: (mode, source, targets) => getPreferredAsrModel(userConfig, mode, source, targets),

    getSanitizedLanguagePair: (candidates) =>
      candidates.find((pair) => pair && isUsablePair(pair)) ?? getFallbackPair(),

    getCompatibleModelForLanguagePair(pair, mode = 'pair') {
      const languages = parsePanelPair(pair)
      // Without two different languages there is nothing to look up, so the default model answers.
      if (!languages) return normalizeModelCode(userConfig.getDefaultModelConfig())
      const [source, target] = languages
      return getPreferredAsrModel(userConfig, mode, source, [target])
    },

    getSecondaryLanguagePairForModel(primary, secondary, model) {
      const reverse = reverseLangPair(primary)
      if (!isOneDirectionalModel(model)) return reverse
      // One panel has to show both directions, so the reverse is right here whatever the second
      // panel held.
      if (state.channelMode.value === 'single' && isPairBidirectionalForModel(primary, '1.0')) return reverse
      // The current second pair is preferred, so that it isn't replaced without need. The reverse
      // comes last and, like the others, counts only if model 1.0 serves it.
      const candidates = [secondary, userConfig.getDefaultLanguagePairsConfig().channel1, reverse]
      return (
        candidates.find((pair) => isPairSupported(pair, '1.0')) ?? getFirstModelLanguagePair('1.0') ?? reverse
      )
    },
  }
}

/** The pair that the other panel takes when both have to run on model 1.0. */
export function getFollowingPair(pair: string): string | undefined {
  const reverse = reverseLangPair(pair)
  // A pair that equals its own reverse would put the same pair in both panels, so it goes on to
  // the list.
  if (reverse !== pair && isPairSupported(reverse, '1.0')) return reverse
  const pairs = getModelLanguagePairs('1.0')
  // Prefers a pair other than the given one. If the given one is all there is, both panels share
  // it, and an empty list gives undefined.
  return pairs.find((candidate) => candidate !== pair) ?? pairs[0]
}
