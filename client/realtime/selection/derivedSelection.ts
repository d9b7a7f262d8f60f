/** What follows from the choices: the lists that go to the service, and how the panels are shown. */
import { computed, toValue, type MaybeRefOrGetter } from 'vue'
import { AUTO_LANGUAGE, isReversePair } from '../catalogue/languageCodes'
import { isPairBidirectionalForModel } from '../catalogue/languages'
import { getModelId } from '../catalogue/modelCodes'
import type { SelectionState } from './selectionState'
import type { SpeechShareSelection } from './speechShareSelection'
import type { SegmentationMode } from '../results/records'
import { isOneDirectionalModel } from './pairs'

/**
 * Everything here is computed from the given state, so nothing has to be kept in step by hand. The
 * speech share flag outranks `localTranslationMode`, which may still hold another mode while the
 * flag is on.
 */
export function createDerivedSelection(
  state: SelectionState,
  speechShare: SpeechShareSelection,
  taskStatus: MaybeRefOrGetter<string>,
) {
  const audience = speechShare.normalizedSpeechShareAudienceTargetLangs

  const isLocalMultiTargetMode = computed(
    () => !state.speechShareModeEnabled.value && state.localTranslationMode.value === 'multi_target',
  )

  /** Both panels' pairs even where one is shown: the task interprets in both directions. */
  const actualTransLangList = computed(() => {
    const pairs = state.channelInfoList.value.map((channel) => channel.langPair)
    // In the one-way mode the hidden second pair must not be sent, and an empty first pair leaves
    // an empty list. In the other modes the pairs pass unfiltered.
    return state.localTranslationMode.value === 'one_way' ? pairs.slice(0, 1).filter(Boolean) : pairs
  })

  const activeTransLangList = computed(() => {
    if (state.speechShareModeEnabled.value) return speechShare.speechShareTransLangList.value
    if (isLocalMultiTargetMode.value) return speechShare.localMultiTargetTransLangList.value
    return actualTransLangList.value
  })

  // The billing multiplier is one less than the number of audience languages, but at least 1: four
  // languages give 3, while one or none gives 1.
  return {
    isLocalMultiTargetMode,
    actualTransLangList,
    activeTransLangList,

    /** Sent as `transLangList`. A multilingual task names languages, all other modes name pairs. */
    transLangList: computed(() =>
      isLocalMultiTargetMode.value
        ? audience.value.filter((language) => language !== AUTO_LANGUAGE)
        : activeTransLangList.value,
    ),

    localMultiTargetBillingMultiplier: computed(() => Math.max(1, audience.value.length - 1)),

    isSingleChannel: computed(
      () =>
        state.speechShareModeEnabled.value ||
        state.localTranslationMode.value !== 'pair' ||
        state.channelMode.value === 'single',
    ),

    transcriptSegmentationMode: computed<SegmentationMode>(() =>
      state.speechShareModeEnabled.value ? 'pair' : state.localTranslationMode.value,
    ),

    /** The running task's model, else the chosen one. */
    effectiveModelCode: computed(() => state.activeModelCode.value ?? state.selectedModel.value),

    currentModelId: computed(() => getModelId(state.selectedModel.value)),

    canSwitchToSingleChannel: computed(() => {
      const [first, second] = state.channelInfoList.value
      const hasTwoWays = !state.speechShareModeEnabled.value && state.localTranslationMode.value === 'pair'
      if (!hasTwoWays || !first || !second) return false
      // Outside the idle state the pairs are taken as they are, so one panel will do only if they
      // are already each other's reverse.
      if (toValue(taskStatus) !== 'idle') return isReversePair(first.langPair, second.langPair)
      // While idle the pairs can still be changed to match. Just model 1.0 sets a condition: it
      // has to serve both panels' pairs in both directions.
      return (
        !isOneDirectionalModel(state.selectedModel.value) ||
        [first, second].every((channel) => isPairBidirectionalForModel(channel.langPair, '1.0'))
      )
    }),
  }
}
