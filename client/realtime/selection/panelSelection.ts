/** The choices of the next task: the panels' languages, the mode and the model. `choose` has the rules. */
import { toValue, watch, type MaybeRefOrGetter } from 'vue'
import { buildModelPreferenceKey } from '@/core/deviceSettings'
import { getCurrentRegion } from '@/core/region'
import type { MessageKey, MessageValues } from '@/locales'
import { getModelCandidates } from '../catalogue/modelChoice'
import { normalizeModelCode } from '../catalogue/modelCodes'
import { toBaseModelCode } from '../catalogue/modelInfo'
import { isSpeechShareReleaseEnabled } from '../catalogue/releaseSwitch'
import { getRealtimeCatalog } from '../catalogue/snapshot'
import { bringBack, choose, hasSeveralTargets, type SpeechShareLikeMode, type Wish } from './choose'
import { createDerivedSelection } from './derivedSelection'
import { getPreferredAsrModel } from './pairs'
import { applyInitialModeSelection, saveModeChoices, persistActiveModeSelection } from './savedSelection'
import type { ChannelMode, Selection } from './selection'
import {
  createSelectionState,
  type ModelSelectionSource,
  type SelectionConfig,
  toLocalMode,
} from './selectionState'
import { createSpeechShareSelection } from './speechShareSelection'
import type { SegmentationMode } from '../results/records'

const MIN_LOCAL_MULTI_TARGET_LANG_COUNT = 3

export interface PanelSelectionOptions {
  readonly userConfig: SelectionConfig
  readonly taskStatus: MaybeRefOrGetter<string>
  showWarning(key: MessageKey, values?: MessageValues): void
  showInfo(key: MessageKey): void
  /** A choice by hand makes the notice about an earlier fallback of the model pointless. */
  clearPendingModelFallbackSwitchNotice?(): void
}

export interface SelectModelOptions {
  readonly translationMode?: string
  /** Remember the model as the user's own choice for these languages; on by default. */
  readonly markUserSelection?: boolean
}

export interface OneWayModeChoice {
  readonly langPair?: string
  readonly selectedModel?: string
  readonly translationMode?: string
  /** Remember the model as the user's own choice for these languages. */
  readonly markUserSelection?: boolean
}

export type PanelSelection = ReturnType<typeof createPanelSelection>

/** Has to be called where watchers may live: in a store's set-up or an effect scope. */
export function createPanelSelection(options: PanelSelectionOptions) {
  const { userConfig, taskStatus } = options
  // The saved choices are made into a selection and written back before the refs exist, so
  // configuration and screen start from the same state.
  const first = applyInitialModeSelection(userConfig)
  persistActiveModeSelection(first, userConfig)
  const state = createSelectionState(first)
  const speechShare = createSpeechShareSelection(state)
  const derived = createDerivedSelection(state, speechShare, taskStatus)
  // A plain variable, not a ref, so no watcher can follow it. It travels through read and apply
  // like the other choices, and setSelectedModel uses it to tell whose languages a model was
  // chosen for.
  let { chosenPanel } = first
  /** The mode to return to after a presentation. */
  let modeBeforePresentation: SegmentationMode = 'pair'
  // Every status other than idle counts as a task that exists, including names this code doesn't
  // know.
  const isIdle = (): boolean => toValue(taskStatus) === 'idle'
  const langPairOf = (panel: 0 | 1): string => state.channelInfoList.value[panel]?.langPair ?? ''

  // Makes a new object on each call but passes the list of targets by reference. That lets apply
  // recognise an unchanged list by identity.
  const read = (): Selection => ({
    mode: state.speechShareModeEnabled.value ? 'speech_share' : state.localTranslationMode.value,
    langPairs: [langPairOf(0), langPairOf(1)],
    chosenPanel,
    channelMode: state.channelMode.value,
    singleChannelIndex: userConfig.config.singleChannelIndex,
    selectedModel: state.selectedModel.value,
    activeModelCode: state.activeModelCode.value,
    translationMode: state.translationMode.value,
    resolvedWsEndpoint: state.resolvedWsEndpoint.value,
    speechShareModelCode: state.speechShareModelCode.value,
    speechShareSourceLang: state.speechShareSourceLang.value,
    speechShareMainTargetLang: state.speechShareMainTargetLang.value,
    speechShareTargetLangs: state.speechShareTargetLangs.value,
  })

  function apply(next: Selection): void {
    chosenPanel = next.chosenPanel
    state.speechShareModeEnabled.value = next.mode === 'speech_share'
    // During a presentation this no longer holds the mode that was on before, since it is derived
    // from next.mode alone. That is why modeBeforePresentation exists.
    state.localTranslationMode.value = toLocalMode(next.mode)
    for (const [panel, channel] of state.channelInfoList.value.entries()) {
      channel.langPair = next.langPairs[panel] ?? channel.langPair
    }
    state.channelMode.value = next.channelMode
    state.selectedModel.value = next.selectedModel
    state.activeModelCode.value = next.activeModelCode
    state.translationMode.value = next.translationMode
    state.resolvedWsEndpoint.value = next.resolvedWsEndpoint
    state.speechShareModelCode.value = next.speechShareModelCode
    state.speechShareSourceLang.value = next.speechShareSourceLang
    state.speechShareMainTargetLang.value = next.speechShareMainTargetLang
    // The list is replaced only when the wish produced another one, so watchers of the ref aren't
    // woken for nothing. The copy keeps the state's list apart from the one in the selection.
    if (next.speechShareTargetLangs !== state.speechShareTargetLangs.value) {
      state.speechShareTargetLangs.value = [...next.speechShareTargetLangs]
    }
  }

  /** Shows and keeps what comes of a wish, which may be for a mode that is only entered later. */
  function carryOut(wish: Wish, mode?: SpeechShareLikeMode): Selection {
    const shown = read()
    // From pair, a choice for speech_share is ahead but not apart: it is applied to the fields,
    // which are free, and saved. From multi_target it is apart as well: it starts from the saved
    // presentation and is saved without touching the screen.
    const isAhead = mode !== undefined && mode !== shown.mode
    // The modes with several targets share their fields, which belong to the one that is on.
    const isApart = isAhead && hasSeveralTargets(shown.mode)
    const now = isApart ? bringBack(shown, mode, userConfig) : shown
    const { selection, info, warning } = choose(now, wish, userConfig)
    if (info) options.showInfo(info)
    if (warning) options.showWarning(...warning)
    // Relies on choose returning the very object it was given when nothing changes. The notices
    // come before this check, because a refused wish changes nothing but still has to be
    // explained.
    if (selection === now) return now
    if (!isApart) apply(selection)
    // The selection still carries the mode that is on, so the mode asked for is put in its place;
    // otherwise the choices would be filed under the wrong one.
    if (isAhead) saveModeChoices({ ...selection, mode }, userConfig)
    // The service may have changed the languages of a running task. They aren't the user's own.
    else if (isIdle() || !hasSeveralTargets(selection.mode)) persistActiveModeSelection(selection, userConfig)
    return selection
  }

  /** Makes the choices fit what the catalogue offers now. Never while a task exists. */
  function reconcileSelectionWithCatalog(): void {
    if (isIdle()) carryOut({ kind: 'fit' })
  }

  // Asking has a side effect, the warning, so a setter should ask once. Languages of the panels,
  // model, channel mode and translation mode are set without asking and can change during a task.
  function isLocked(): boolean {
    if (isIdle()) return false
    options.showWarning('speechShare.modeLockedTip')
    return true
  }

  function setSelectedModel(model: string, how: SelectModelOptions = {}): void {
    const base = toBaseModelCode(model)
    state.lastResolvedLaunchMeta.value = null
    options.clearPendingModelFallbackSwitchNotice?.()
    if (how.markUserSelection !== false) {
      const mode = state.localTranslationMode.value
      // In pair mode the model is remembered for the panel chosen last: with ja-en there, the
      // source is ja and the target en. This comes before carryOut, so choose already finds the
      // preference in the configuration.
      const [source, target] = langPairOf(mode === 'pair' ? chosenPanel : 0).split('-')
      userConfig.markUserSelectedModel(mode, source, target, base)
    }
    carryOut({ kind: 'model', model: base, keepsPanels: !isIdle() })
  }

  function getModelSelectionSource(): ModelSelectionSource {
    const isPresentation = state.speechShareModeEnabled.value
    const [panelSource, target] = langPairOf(0).split('-')
    const key = buildModelPreferenceKey(
      getCurrentRegion(),
      isPresentation ? 'speech_share' : state.localTranslationMode.value,
      isPresentation ? state.speechShareSourceLang.value : panelSource,
      target,
    )
    // Nothing records how the model was set. It counts as manual when the model remembered for
    // this region, mode and languages equals the selected one; without a remembered model it is
    // default.
    const chosen = userConfig.config.meta?.asrModelPreferences?.[key]
    return chosen === state.selectedModel.value ? 'manual' : 'default'
  }

  function setLocalTranslationMode(value: unknown): void {
    if (isLocked()) return
    const mode = toLocalMode(value)
    // read gives speech_share during a presentation, so picking a local mode then differs from it
    // and ends the presentation.
    if (read().mode !== mode) carryOut({ kind: 'mode', mode })
  }

  function setOneWayModeSelection(choice: OneWayModeChoice = {}): boolean {
    if (isLocked()) return false
    const [source = '', target = ''] = (choice.langPair ?? '').split('-')
    const model = choice.selectedModel && normalizeModelCode(choice.selectedModel)
    // A model is remembered only if it is a candidate for these very languages. The wish below
    // carries no model, so this preference is how the choice reaches choose.
    if (
      choice.markUserSelection &&
      model &&
      getModelCandidates('one_way', source, [target]).includes(model)
    ) {
      userConfig.markUserSelectedModel('one_way', source, target, model)
    }
    carryOut({
      kind: 'oneWay',
      langPair: choice.langPair ?? userConfig.config.modeSelections.oneWay.langPair,
    })
    // True means that the wish was carried out, not that the pair was taken as it is: fr-fr also
    // gives true, though the tests expect auto-zh from it.
    return true
  }

  function setSpeechShareModeEnabled(enabled: boolean): void {
    if (isLocked()) return
    const isReleased = isSpeechShareReleaseEnabled()
    if (enabled && !isReleased) options.showWarning('speechShare.releaseDisabled')
    const isOn = state.speechShareModeEnabled.value
    // Without the release, a request to switch on counts as one to switch off, so a presentation
    // that is on ends.
    const isWanted = enabled && isReleased
    if (isWanted === isOn) return
    // Has to come before carryOut, because apply overwrites the local mode.
    if (isWanted) modeBeforePresentation = state.localTranslationMode.value
    carryOut({ kind: 'mode', mode: isWanted ? 'speech_share' : modeBeforePresentation })
    if (!isWanted) modeBeforePresentation = 'pair'
  }

  function setSpeechShareModelCode(
    code: string,
    mode?: SpeechShareLikeMode,
    markUserSelection = false,
  ): void {
    if (isLocked()) return
    const chosen = carryOut({ kind: 'severalTargetsModel', model: code }, mode)
    if (!markUserSelection) return
    // Taken from the result and not from the state, which doesn't hold it when the choice was for
    // a mode that is only entered later. The model remembered is the one that came out, for the
    // source alone, without a target.
    const { speechShareSourceLang: source, speechShareModelCode: model } = chosen
    userConfig.markUserSelectedModel(mode ?? 'speech_share', source, null, model)
  }

  // Screens hand languages and their model over one after the other. What that comes to with the catalogue
  // is looked at once, when both have arrived.
  watch(
    [
      getRealtimeCatalog,
      state.speechShareModeEnabled,
      state.localTranslationMode,
      () => langPairOf(0),
      state.speechShareSourceLang,
    ],
    reconcileSelectionWithCatalog,
  )

  // The methods listed after the spreads win over members of the same name in them.
  return {
    state,
    ...state,
    ...derived,
    ...speechShare,
    getPreferredAsrModel: (mode: string, source: string, targets: readonly string[]): string =>
      getPreferredAsrModel(mode, source, targets, userConfig),
    getModelSelectionSource,
    reconcileSelectionWithCatalog,
    setTransLang(panel: number, langPair: string): void {
      // Other panel numbers are ignored without a notice.
      if (panel === 0 || panel === 1) carryOut({ kind: 'languages', panel, langPair })
    },
    setSelectedModel,
    setTranslationMode(translationMode: string): void {
      carryOut({ kind: 'translationMode', translationMode })
    },
    setChannelMode(channelMode: ChannelMode): void {
      carryOut({ kind: 'channelMode', channelMode })
    },
    setLocalTranslationMode,
    setOneWayModeSelection,
    setSpeechShareModeEnabled,
    setSpeechShareModelCode,
    setSpeechShareSourceLang(language: string, mode?: SpeechShareLikeMode): void {
      if (!isLocked()) carryOut({ kind: 'source', language }, mode)
    },
    setSpeechShareMainTargetLang(language: string, mode?: SpeechShareLikeMode): void {
      if (!isLocked()) carryOut({ kind: 'mainTarget', language }, mode)
    },
    setSpeechShareTargetLangs(languages: readonly string[], mode?: SpeechShareLikeMode): void {
      // The minimum depends on the mode named in the call, not on the one that is on; a call
      // without a mode asks for none.
      const minimum = mode === 'multi_target' ? MIN_LOCAL_MULTI_TARGET_LANG_COUNT : 0
      if (!isLocked()) carryOut({ kind: 'targets', languages, minimum }, mode)
    },
  }
}
