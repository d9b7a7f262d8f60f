/** The store's actions that change mode and languages. They work only while no task runs. */
import { nextTick, toValue, type MaybeRefOrGetter } from 'vue'
import type { OneWaySelection, RealtimeMode } from '@/core/config'
import type { MessageKey, MessageValues } from '@/locales'
import { AUTO_LANGUAGE, langMatches } from '../catalogue/languageCodes'
import {
  getDefaultSpeechShareModelCode,
  getModelCandidates,
  getSpeechShareModel,
} from '../catalogue/modelChoice'
import { normalizeModelCode } from '../catalogue/modelCodes'
import {
  getModelWsEndpoint,
  getSpeechShareTranslationMode,
  normalizeTranslationMode,
} from '../catalogue/modelInfo'
import { isSpeechShareReleaseEnabled } from '../catalogue/releaseSwitch'
import type { SegmentationMode } from '../results/records'
import { splitPanelPair } from './modeFields'
import type { ModeSelectionController, SpeechShareLikeMode } from './modeSelection'
import type { SelectionConfig, SelectionState } from './selectionState'
import type { SpeechShareSelection } from './speechShareSelection'

/**
 * Counts the main target too: with main `ja` and one more language chosen the list has two entries
 * and is refused, with two more it has three and passes.
 */
export const MIN_LOCAL_MULTI_TARGET_LANG_COUNT = 3

export interface ModeSettersOptions {
  readonly state: SelectionState
  readonly userConfig: SelectionConfig
  readonly taskStatus: MaybeRefOrGetter<string>
  /** The mode that was saved when the store was created. */
  readonly savedActiveMode: RealtimeMode
  readonly modeSelectionController: ModeSelectionController
  /**
   * Must be built over the same refs as `state`: the setters write a ref and at once read the
   * computed values here, expecting them to follow.
   */
  readonly speechShare: SpeechShareSelection
  reconcileSelectionWithCatalog(): void
  /** Switches the rule off that keeps panels and model consistent. Calls nest. */
  setModelConsistencySyncSuppressed(suppressed: boolean): void
  showWarning(key: MessageKey, values?: MessageValues): void
}

export interface OneWayModeChoice extends Partial<OneWaySelection> {
  /** Remember the model as the user's own choice for these languages. */
  readonly markUserSelection?: boolean
}

/**
 * Total on purpose: anything unknown, `undefined` included, becomes `pair`, so a stray value
 * cannot reach the controller.
 */
const toLocalMode = (mode: unknown): SegmentationMode =>
  mode === 'one_way' || mode === 'multi_target' ? mode : 'pair'

export function createModeSetters(options: ModeSettersOptions) {
  const { state, userConfig, speechShare, modeSelectionController: modes, showWarning } = options
  /** The mode to return to after a presentation. */
  let modeBeforePresentation: SegmentationMode | null = null

  // Asking has a side effect, the warning, so callers ask once, first, and leave at once on true.
  // The status is read anew at each call.
  function isLocked(): boolean {
    if (toValue(options.taskStatus) === 'idle') return false
    showWarning('speechShare.modeLockedTip')
    return true
  }

  /** A change of mode moves pairs and model together; until they have settled no rule may pull at them. */
  function changeMode(change: () => void): void {
    // The selection is persisted twice: first so that the outgoing mode keeps what the user had
    // set, then so that the incoming one is stored as applied. Without the first call, choices of
    // the old mode not yet saved could be overwritten by `change`.
    options.setModelConsistencySyncSuppressed(true)
    try {
      modes.persistActiveModeSelection()
      change()
      modes.persistActiveModeSelection()
    } finally {
      // Released a tick later because Vue runs watchers after the synchronous code; released right
      // here, the consistency rule would still see the change. Standing in `finally`, it also
      // happens when `change` throws, so the suppression count cannot stay raised.
      void nextTick(() => options.setModelConsistencySyncSuppressed(false))
    }
  }

  function applyInitialModeSelection(): void {
    const mode = options.savedActiveMode
    // Startup neither checks the lock nor persists. A saved `pair` mode is only reconciled with
    // the catalogue, while the other modes are applied through the controller.
    if (mode === 'speech_share') modes.applySpeechShareLikeSelection(mode)
    else if (mode === 'pair') options.reconcileSelectionWithCatalog()
    else modes.applyLocalModeSelection(mode)
  }

  function setLocalTranslationMode(value: unknown): void {
    if (isLocked()) return
    const mode = toLocalMode(value)
    // The shortcut holds only outside a presentation. During one, the stored local mode may
    // already equal the chosen one, yet the selection still has to be applied.
    if (!state.speechShareModeEnabled.value && state.localTranslationMode.value === mode) return
    changeMode(() => modes.applyLocalModeSelection(mode))
  }

  // Returns false only when a task blocks the change; true says that the selection was applied,
  // not that the requested model was taken.
  function setOneWayModeSelection(choice: OneWayModeChoice = {}): boolean {
    if (isLocked()) return false
    const { source, target } = splitPanelPair(choice.langPair ?? '')
    const model = choice.selectedModel && normalizeModelCode(choice.selectedModel)
    // The choice is remembered only if the catalogue offers the model for exactly this pair. A
    // model that doesn't fit is not marked, but the mode change below still goes ahead.
    if (
      choice.markUserSelection &&
      model &&
      getModelCandidates('one_way', source, [target]).includes(model)
    ) {
      userConfig.markUserSelectedModel('one_way', source, target, model)
    }
    changeMode(() => modes.applyOneWayModeSelection(choice))
    // Read back after the change, since the model settled on may differ from the requested one.
    // The translation mode follows from that model and is written to the state, the stored one-way
    // selection and the global settings, so that all three agree; `changeMode` has persisted by
    // then, hence the direct writes.
    const selectedModel = state.selectedModel.value
    const translationMode = getSpeechShareTranslationMode(selectedModel)
    state.translationMode.value = translationMode
    userConfig.config.modeSelections.oneWay.translationMode = translationMode
    Object.assign(userConfig.config.global, { selectedModel, translationMode })
    return true
  }

  function setSpeechShareModeEnabled(enabled: boolean): void {
    if (isLocked()) return
    const isOn = state.speechShareModeEnabled.value
    // Only switching on depends on the release switch. If a presentation mode is already on when
    // the release is off, asking for it again leads back to the local mode.
    if (enabled && !isSpeechShareReleaseEnabled()) {
      showWarning('speechShare.releaseDisabled')
      if (isOn) changeMode(returnToLocalMode)
      return
    }
    if (enabled === isOn) return
    changeMode(() => {
      if (!enabled) return returnToLocalMode()
      // Has to be read before the presentation selection is applied. Coming from `one_way`, the
      // variable holds `one_way`, and switching off applies `one_way` again.
      modeBeforePresentation = state.localTranslationMode.value
      modes.applySpeechShareLikeSelection('speech_share')
    })
  }

  function returnToLocalMode(): void {
    // Null when the presentation mode was restored at startup, because nothing was remembered
    // then; `pair` is the fallback.
    modes.applyLocalModeSelection(modeBeforePresentation ?? 'pair')
    modeBeforePresentation = null
  }

  // Fitting comes before saving, because a new source or main target can make other languages of
  // the selection invalid.
  function saveLanguages(mode: SpeechShareLikeMode | undefined): void {
    speechShare.normalizeSpeechShareSelectionsForModel()
    modes.persistSpeechShareLikeSelection(mode)
  }

  // With automatic detection the spoken language is unknown, so no target is ruled out.
  const isSpoken = (language: string): boolean => {
    const source = speechShare.normalizedSpeechShareSourceLang.value
    return source !== AUTO_LANGUAGE && langMatches(language, source)
  }

  function setSpeechShareSourceLang(value: string, mode?: SpeechShareLikeMode): void {
    if (isLocked()) return
    const source = speechShare.normalizeSpeechShareSourceLangValue(value)
    if (!source) return showWarning('speechShare.targetRequired')
    state.speechShareSourceLang.value = source
    // The computed source already reflects the assignment above, so the old main target is
    // compared with the new source. Changing the source to `en` while the main target is `en`
    // replaces the target by a default instead of refusing the change.
    if (isSpoken(state.speechShareMainTargetLang.value)) {
      state.speechShareMainTargetLang.value = speechShare.getDefaultSupportedSpeechShareMainTargetLang(source)
    }
    saveLanguages(mode)
  }

  function setSpeechShareMainTargetLang(value: string, mode?: SpeechShareLikeMode): void {
    if (isLocked()) return
    const target = speechShare.normalizeSpeechShareTargetLang(value)
    if (!target) return showWarning('speechShare.targetRequired')
    // Here the user picked the target itself, so a clash with the source is refused and the state
    // stays as it was.
    if (isSpoken(target)) return showWarning('speechShare.targetCannotBeSource')
    state.speechShareMainTargetLang.value = target
    saveLanguages(mode)
  }

  function setSpeechShareTargetLangs(values: readonly string[], mode?: SpeechShareLikeMode): void {
    if (isLocked()) return
    const maximum = speechShare.maxTargetLangs.value
    const main = speechShare.normalizedSpeechShareMainTargetLang.value
    const usable = values
      .map(speechShare.normalizeSpeechShareTargetLang)
      .filter((language) => language && !isSpoken(language))
    // Duplicates go before the cut, so that they don't use up places.
    const chosen = [...new Set(usable)].slice(0, maximum)
    // The main target cannot be deselected: if missing, it goes to the front. If present, it keeps
    // its place in the stored list.
    const languages = chosen.includes(main) ? chosen : [main, ...chosen]
    if (mode === 'multi_target' && languages.length < MIN_LOCAL_MULTI_TARGET_LANG_COUNT) {
      return showWarning('speechShare.multiTargetMinRequired', { min: MIN_LOCAL_MULTI_TARGET_LANG_COUNT })
    }
    // Adding the main target can exceed the maximum again, hence the second cut. With a maximum of
    // 3, main `ja` and `fr, de, es` chosen, the list grows to four and is stored as `ja, fr, de`.
    state.speechShareTargetLangs.value = languages.slice(0, maximum)
    modes.persistSpeechShareLikeSelection(mode)
  }

  function setSpeechShareModelCode(
    code: string,
    mode?: SpeechShareLikeMode,
    markUserSelection = false,
  ): void {
    if (isLocked()) return
    // An empty code stands for the default model. What is stored is the public code of the
    // catalogue entry found, not the argument.
    const model = getSpeechShareModel(code || getDefaultSpeechShareModelCode()).publicModelCode
    state.speechShareModelCode.value = model
    speechShare.normalizeSpeechShareSelectionsForModel(model)
    // The presentation's model code also serves local multi-target translation. Only when one of
    // the two is in force does the code become the running selection below; otherwise just the
    // stored choice changes.
    const isMultiTarget = state.localTranslationMode.value === 'multi_target' && mode !== 'speech_share'
    if (state.speechShareModeEnabled.value || isMultiTarget) {
      state.selectedModel.value = model
      state.activeModelCode.value = model
      state.resolvedWsEndpoint.value = getModelWsEndpoint(model)
      state.translationMode.value = getSpeechShareTranslationMode(model)
    }
    modes.persistSpeechShareLikeSelection(mode)
    if (markUserSelection) {
      // Marked for the source alone, with no target, as there may be several. The source is read
      // after the fitting above, so it is the one in use with the new model.
      userConfig.markUserSelectedModel(mode ?? 'speech_share', state.speechShareSourceLang.value, null, model)
    }
  }

  function setTranslationMode(mode: string): void {
    // Only this model leaves the translation mode open; for others the argument is ignored and
    // `native` is stored.
    const isChoosable = normalizeModelCode(state.selectedModel.value) === '1.1'
    const translationMode = isChoosable ? normalizeTranslationMode(mode) : 'native'
    state.translationMode.value = translationMode
    userConfig.config.global.translationMode = translationMode
    modes.persistActiveModeSelection()
  }

  return {
    applyInitialModeSelection,
    setLocalTranslationMode,
    setOneWayModeSelection,
    setSpeechShareMainTargetLang,
    setSpeechShareModeEnabled,
    setSpeechShareModelCode,
    setSpeechShareSourceLang,
    setSpeechShareTargetLangs,
    setTranslationMode,
  }
}
