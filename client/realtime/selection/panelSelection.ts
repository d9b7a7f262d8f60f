/**
 * The choices of the next task: the panels' languages, the mode and the model. Whatever changes one of
 * them keeps the others, the catalogue and the saved configuration in step.
 */
import { nextTick, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { buildModelPreferenceKey } from '@/core/config'
import { getCurrentRegion } from '@/core/region'
import type { MessageKey, MessageValues } from '@/locales'
import { reverseLangPair } from '../catalogue/languageCodes'
import { isPairBidirectionalForModel } from '../catalogue/languages'
import { normalizeModelCode } from '../catalogue/modelCodes'
import {
  getModelWsEndpoint,
  normalizeTranslationMode,
  resolveTranslationMode,
  toBaseModelCode,
} from '../catalogue/modelInfo'
import { getRealtimeCatalog } from '../catalogue/snapshot'
import { createModeSelectionController } from '../launch/modeSelection'
import { createModeSetters } from '../launch/modeSetters'
import type { ChannelMode, ModelSelectionSource, SelectionConfig } from '../launch/selectionState'
import { createSpeechShareSelection } from '../launch/speechShareSelection'
import { createDerivedSelection } from './derivedSelection'
import { createPairChoice, isOneDirectionalModel, isPairSupported } from './pairChoice'
import { createPanelRules } from './panelRules'
import { createSelectionState, readSavedActiveMode } from './savedSelection'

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

export type PanelSelection = ReturnType<typeof createPanelSelection>

/** Has to be called where watchers may live: in a store's set-up or an effect scope. */
export function createPanelSelection(options: PanelSelectionOptions) {
  const { userConfig, taskStatus } = options
  const savedActiveMode = readSavedActiveMode(userConfig)
  const state = createSelectionState(userConfig)
  const speechShare = createSpeechShareSelection(state)
  const derived = createDerivedSelection(state, speechShare, taskStatus)
  const pairs = createPairChoice(state, userConfig)
  const controller = createModeSelectionController({ state, userConfig, pairs, speechShare })
  const panelRules = createPanelRules({ ...options, state, controller })
  const isIdle = (): boolean => toValue(taskStatus) === 'idle'
  const panelPair = (index: 0 | 1): string => state.channelInfoList.value[index]?.langPair ?? ''

  /** Above 0 while several fields move together and the second panel must not be pulled along. */
  let suppressions = 0
  const setModelConsistencySyncSuppressed = (suppressed: boolean): void => {
    suppressions += suppressed ? 1 : -1
  }

  const setters = createModeSetters({
    state,
    userConfig,
    taskStatus,
    savedActiveMode,
    modeSelectionController: controller,
    speechShare,
    reconcileSelectionWithCatalog,
    setModelConsistencySyncSuppressed,
    showWarning: options.showWarning,
  })

  /** Makes the choices fit what the catalogue offers now. Never while a task exists. */
  function reconcileSelectionWithCatalog(): void {
    if (!isIdle()) return
    const mode = state.speechShareModeEnabled.value ? 'speech_share' : state.localTranslationMode.value
    if (mode === 'speech_share' || mode === 'multi_target')
      return controller.applySpeechShareLikeSelection(mode)
    if (mode === 'one_way') return controller.applyOneWayModeSelection({ langPair: panelPair(0) })
    reconcilePairs()
  }

  /** Model 1.0 was chosen for the second panel's languages, and serves the first panel's as well. */
  function isHeldBySecondPanel(primary: string): boolean {
    const model = state.selectedModel.value
    return (
      isOneDirectionalModel(model) &&
      isPairSupported(primary, model) &&
      isPairSupported(panelPair(1), model) &&
      pairs.getCompatibleModelForLanguagePair(panelPair(1)) === model
    )
  }

  function reconcilePairs(): void {
    const { config } = userConfig
    const defaults = userConfig.getDefaultLanguagePairsConfig()
    const primary = pairs.getSanitizedLanguagePair([
      panelPair(0),
      defaults.channel0,
      reverseLangPair(defaults.channel1),
    ])
    const model = isHeldBySecondPanel(primary)
      ? state.selectedModel.value
      : normalizeModelCode(pairs.getCompatibleModelForLanguagePair(primary))
    const needsTwoPanels =
      isOneDirectionalModel(model) &&
      state.channelMode.value === 'single' &&
      !isPairBidirectionalForModel(primary, model)
    const secondary = pairs.getSecondaryLanguagePairForModel(primary, panelPair(1), model)

    setModelConsistencySyncSuppressed(true)
    setPanelPairs(primary, secondary)
    if (needsTwoPanels) {
      state.channelMode.value = 'dual'
      userConfig.setSingleChannelIndex(-1)
    }
    config.panels[0].languagePair = primary
    config.panels[1].languagePair = secondary
    config.panels[1].hide = state.channelMode.value === 'single'
    config.global.selectedModel = model
    const translationMode =
      model === '1.1' ? normalizeTranslationMode(config.global.translationMode) : 'native'
    state.translationMode.value = translationMode
    config.global.translationMode = translationMode
    state.selectedModel.value = model
    // The rule that follows the model runs after this turn, and has nothing to do then.
    void nextTick(() => setModelConsistencySyncSuppressed(false))
    controller.savePairModeSelection()
    state.resolvedWsEndpoint.value = getModelWsEndpoint(state.activeModelCode.value ?? model)
  }

  function setPanelPairs(...wanted: string[]): void {
    for (const [index, channel] of state.channelInfoList.value.entries()) {
      const langPair = wanted[index]
      if (langPair && channel.langPair !== langPair) channel.langPair = langPair
    }
  }

  function setSelectedModel(model: string, how: SelectModelOptions = {}): void {
    const base = toBaseModelCode(model)
    const mode = resolveTranslationMode(
      normalizeModelCode(model),
      how.translationMode ?? state.translationMode.value,
    )
    state.activeModelCode.value = null
    state.lastResolvedLaunchMeta.value = null
    options.clearPendingModelFallbackSwitchNotice?.()
    state.resolvedWsEndpoint.value = getModelWsEndpoint(base)
    state.translationMode.value = base === '1.1' ? mode : 'native'
    userConfig.config.global.translationMode = state.translationMode.value
    state.selectedModel.value = base
    if (how.markUserSelection !== false) {
      const [source, target] = panelRules.getChosenPair().split('-')
      userConfig.markUserSelectedModel(state.localTranslationMode.value, source, target, base)
    }
    controller.persistActiveModeSelection()
  }

  function getModelSelectionSource(): ModelSelectionSource {
    const isPresentation = state.speechShareModeEnabled.value
    const [panelSource, target] = panelPair(0).split('-')
    const key = buildModelPreferenceKey(
      getCurrentRegion(),
      isPresentation ? 'speech_share' : state.localTranslationMode.value,
      isPresentation ? state.speechShareSourceLang.value : panelSource,
      target,
    )
    const chosen = userConfig.config.meta?.asrModelPreferences?.[key]
    return chosen === state.selectedModel.value ? 'manual' : 'default'
  }

  /** Also runs for models that others set: a launch, a resumed task, a fallback of the service. */
  function followSelectedModel(model: string): void {
    const normalized = normalizeModelCode(model)
    if (model !== normalized) {
      state.selectedModel.value = normalized
      return
    }
    if (suppressions === 0 && isIdle()) panelRules.followModel()
    const { global } = userConfig.config
    global.selectedModel = model
    if (model !== '1.1') state.translationMode.value = 'native'
    global.translationMode = state.translationMode.value
    if (!state.activeModelCode.value) state.resolvedWsEndpoint.value = getModelWsEndpoint(model)
    controller.persistActiveModeSelection()
  }

  watch(state.selectedModel, followSelectedModel)
  watch(state.channelMode, (mode) => {
    userConfig.config.panels[1].hide = mode === 'single'
    controller.persistActiveModeSelection()
  })
  watch(state.channelInfoList, () => controller.persistActiveModeSelection(), { deep: true })
  watch(
    [
      getRealtimeCatalog,
      state.speechShareModeEnabled,
      state.localTranslationMode,
      () => panelPair(0),
      state.speechShareSourceLang,
    ],
    reconcileSelectionWithCatalog,
    // After the panels have followed a model that was chosen together with their languages.
    { flush: 'post' },
  )

  setters.applyInitialModeSelection()

  return {
    state,
    ...state,
    ...derived,
    ...speechShare,
    ...setters,
    getPreferredAsrModel: pairs.getPreferredAsrModel,
    getModelSelectionSource,
    reconcileSelectionWithCatalog,
    setTransLang: panelRules.setTransLang,
    setSelectedModel,
    setChannelMode(mode: ChannelMode): void {
      state.channelMode.value = mode
    },
  }
}
