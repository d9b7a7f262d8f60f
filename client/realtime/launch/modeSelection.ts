/**
 * Switches the selection between the four translation modes. Each mode keeps its own languages and
 * model in the user configuration; applying a mode brings them back, made valid for the catalogue.
 */
import type { OneWaySelection } from '@/core/config'
import { AUTO_LANGUAGE } from '../catalogue/languageCodes'
import { getSpeechShareModel } from '../catalogue/modelChoice'
import { normalizeModelCode } from '../catalogue/modelCodes'
import {
  getModelWsEndpoint,
  getSpeechShareTranslationMode,
  resolveTranslationMode,
} from '../catalogue/modelInfo'
import type { SegmentationMode } from '../results/records'
import { splitPanelPair } from './modeFields'
import type { SelectionConfig, SelectionState } from './selectionState'
import {
  fitLanguagesToModel,
  getDefaultMainTarget,
  toModelSource,
  toModelTarget,
} from './speechShareSelection'
import type { SpeechShareSelection } from './speechShareSelection'

/** The two modes that translate into several languages at once and share their fields. */
export type SpeechShareLikeMode = 'speech_share' | 'multi_target'

/** How a panel's pair and its model are made to fit; the panel selection answers. */
export interface PairChoice {
  /**
   * Takes candidates in order of preference; empty and missing ones may be among them.
   */
  getSanitizedLanguagePair(candidates: readonly (string | null | undefined)[]): string
  getCompatibleModelForLanguagePair(pair: string, mode?: string): string
  getSecondaryLanguagePairForModel(primary: string, secondary: string | undefined, model: string): string
  getPreferredAsrModel(mode: string, source: string, targets: readonly string[]): string
  isUsablePair(pair: string): boolean
}

/**
 * The state holds what is on the screen, the user configuration what is remembered for each mode;
 * this controller carries values between the two.
 */
export interface ModeSelectionOptions {
  readonly state: SelectionState
  readonly userConfig: SelectionConfig
  readonly pairs: PairChoice
  /**
   * The normalized languages are read when a presentation or the multi-target selection is saved,
   * so the configuration gets these and not the raw fields.
   */
  readonly speechShare: Pick<
    SpeechShareSelection,
    | 'normalizedSpeechShareSourceLang'
    | 'normalizedSpeechShareMainTargetLang'
    | 'normalizedSpeechShareAudienceTargetLangs'
  >
}

export type ModeSelectionController = ReturnType<typeof createModeSelectionController>

/**
 * Applying a mode goes from the configuration to the state and then writes the corrected result
 * back. Persisting goes the other way and is held off while a mode is being applied.
 */
export function createModeSelectionController({
  state,
  userConfig,
  pairs,
  speechShare,
}: ModeSelectionOptions) {
  // Looked up anew at every use, so a configuration object that was replaced is never written to
  // by mistake.
  const selections = () => userConfig.config.modeSelections
  const panelPair = (index: 0 | 1): string => state.channelInfoList.value[index]?.langPair ?? ''
  /** While a mode is being applied the fields don't belong together yet, so they aren't saved. */
  let applying = 0
  /** The mode that the languages in the shared fields were last chosen for. */
  let languagesOf: SpeechShareLikeMode | null = null

  // A counter and not a flag, so that an apply inside another doesn't lift the block early; the
  // finally releases it even when the change throws.
  function apply(change: () => void): void {
    applying++
    try {
      change()
    } finally {
      applying--
    }
  }

  function setPanelPairs(first: string, second: string): void {
    // The list comes out with exactly two panels. An existing panel keeps its other fields, a
    // missing one starts visible, and the new pair stands last so that it wins over the old.
    state.channelInfoList.value = [first, second].map((langPair, index) => ({
      ...(state.channelInfoList.value[index] ?? { hide: false }),
      langPair,
    }))
  }

  // The active model is passed separately: the pair and one-way modes give null, as no launch has
  // settled it, while the other two name the model itself.
  function setModel(model: string, translationMode: string, active: string | null): void {
    state.selectedModel.value = model
    state.activeModelCode.value = active
    state.translationMode.value = translationMode
    state.resolvedWsEndpoint.value = getModelWsEndpoint(model)
  }

  // Used by the modes that have a single direction; the panel shown is the first one, index 0.
  function showOnePanel(): void {
    state.channelMode.value = 'single'
    userConfig.setSingleChannelIndex(0)
  }

  function applyPairSelection(): void {
    const saved = selections().pair
    const { panels, global } = userConfig.config
    const defaults = userConfig.getDefaultLanguagePairsConfig()
    apply(() => {
      // The first pair decides everything after it: the model is chosen to fit it, and the second
      // pair is then made to fit both.
      const first = pairs.getSanitizedLanguagePair([
        saved.channel0LangPair,
        panels[0].languagePair,
        defaults.channel0,
      ])
      const model = normalizeModelCode(pairs.getCompatibleModelForLanguagePair(first))
      // An empty saved pair counts as none, so the panel's own setting takes its place.
      const second = saved.channel1LangPair || panels[1].languagePair
      const isSingle = saved.channelMode === 'single'
      state.speechShareModeEnabled.value = false
      state.localTranslationMode.value = 'pair'
      state.channelMode.value = isSingle ? 'single' : 'dual'
      // -1 stands for both panels. A single panel is 0 or 1, and any other saved number becomes 0.
      userConfig.setSingleChannelIndex(isSingle ? (saved.singleChannelIndex === 1 ? 1 : 0) : -1)
      setPanelPairs(first, pairs.getSecondaryLanguagePairForModel(first, second, model))
      setModel(model, resolveTranslationMode(model, saved.translationMode || global.translationMode), null)
    })
    // Writes back the pairs and the model as they were corrected, so that the next visit to this
    // mode starts from values that fit.
    savePairModeSelection()
  }

  // Computes a complete selection without writing to the state, which lets the catalogue check
  // below compare it first.
  function toOneWaySelection(wanted: string | undefined): OneWaySelection {
    // A whole pair has two different halves: "en-zh" passes, while "en", "-zh" and "en-en" don't.
    const isWhole = (pair: string | undefined): pair is string => {
      const { source, target } = splitPanelPair(pair ?? '')
      return source !== '' && target !== '' && source !== target
    }
    // The target is rescued from the first panel, then from the default pair. With "ja-ko" on the
    // panel and an unusable wish, the result is a detected source into "ko"; "zh" is the last
    // resort.
    const fallback = [panelPair(0), userConfig.getDefaultLanguagePairsConfig().channel0]
      .map((pair) => splitPanelPair(pair).target)
      .find(Boolean)
    const langPair = isWhole(wanted) ? wanted : `${AUTO_LANGUAGE}-${fallback ?? 'zh'}`
    const { source, target } = splitPanelPair(langPair)
    // Without any candidate the default model stands in, as everywhere an empty code is read.
    const selectedModel = normalizeModelCode(pairs.getPreferredAsrModel('one_way', source, [target]))
    return { langPair, selectedModel, translationMode: getSpeechShareTranslationMode(selectedModel) }
  }

  /** The hidden second panel has to keep a pair that the two-way mode can go back to. */
  function getSafeOneWaySecondaryLanguagePair(pair: string, secondPair: string | undefined): string {
    // Two named languages go through the usual rule for a second pair. A detected source can't be
    // turned round into a pair, so a usable one is looked for instead.
    const { source, target } = splitPanelPair(pair)
    if (source !== AUTO_LANGUAGE && target !== AUTO_LANGUAGE) {
      return pairs.getSecondaryLanguagePairForModel(pair, secondPair, state.selectedModel.value)
    }
    const { channel0, channel1 } = userConfig.getDefaultLanguagePairsConfig()
    // The present second pair comes first, so that it survives the visit to this mode where
    // possible, then the defaults. If none is usable the second default is taken unchecked.
    const usable = [secondPair, channel1, channel0].find(
      (candidate) => candidate && pairs.isUsablePair(candidate),
    )
    return usable ?? channel1
  }

  function applyOneWayModeSelection(wanted?: Partial<OneWaySelection>): void {
    // Computed before anything is written, because its fallback reads the first panel, which is
    // about to be overwritten. A wish given by the caller takes precedence over the saved pair.
    const selection = toOneWaySelection(wanted?.langPair ?? selections().oneWay.langPair)
    apply(() => {
      state.speechShareModeEnabled.value = false
      state.localTranslationMode.value = 'one_way'
      showOnePanel()
      // Has to come before the panel pairs: the search for the second pair reads the selected
      // model from the state and would otherwise fit it to the previous mode's model.
      setModel(selection.selectedModel, selection.translationMode, null)
      setPanelPairs(selection.langPair, getSafeOneWaySecondaryLanguagePair(selection.langPair, panelPair(1)))
    })
    selections().oneWay = selection
  }

  // Both modes run through the same steps with their own saved values. The model comes first, and
  // then the languages are cut to what it can do.
  function applySpeechShareLikeSelection(mode: SpeechShareLikeMode): void {
    const isPresentation = mode === 'speech_share'
    const saved = isPresentation ? selections().speechShare : selections().multiTarget
    // The multi-target mode has no source of its own to restore; it detects the language.
    const savedSource = isPresentation ? selections().speechShare.sourceLang : AUTO_LANGUAGE
    apply(() => {
      const entry = getSpeechShareModel(pairs.getPreferredAsrModel(mode, savedSource, saved.targetLangs))
      const model = entry.publicModelCode
      const source = toModelSource(entry, savedSource) || AUTO_LANGUAGE
      // An unsupported main target gives way to the model's default for this source before the
      // whole set is fitted.
      const languages = fitLanguagesToModel(entry, {
        sourceLang: source,
        mainTargetLang: toModelTarget(entry, saved.mainTargetLang) || getDefaultMainTarget(entry, source),
        targetLangs: saved.targetLangs,
      })
      state.speechShareModeEnabled.value = isPresentation
      // A presentation is marked by the switch alone and leaves the local mode at "pair", so code
      // that tells the modes apart has to look at the switch first.
      state.localTranslationMode.value = isPresentation ? 'pair' : 'multi_target'
      showOnePanel()
      state.speechShareModelCode.value = model
      state.speechShareSourceLang.value = languages.sourceLang
      state.speechShareMainTargetLang.value = languages.mainTargetLang
      state.speechShareTargetLangs.value = languages.targetLangs
      setModel(model, getSpeechShareTranslationMode(model), model)
    })
    // Runs after the block is lifted but doesn't depend on it, as it saves directly; it also notes
    // whose languages the shared fields now hold.
    saveSpeechShareLike(mode)
  }

  function applyLocalModeSelection(mode: SegmentationMode): void {
    if (mode === 'one_way') applyOneWayModeSelection()
    else if (mode === 'multi_target') applySpeechShareLikeSelection(mode)
    else applyPairSelection()
  }

  function savePairModeSelection(): void {
    const defaults = userConfig.getDefaultLanguagePairsConfig()
    // An empty panel is stored as the default pair, so a blank never overwrites a remembered
    // selection.
    const channel0LangPair = panelPair(0) || defaults.channel0
    const channel1LangPair = panelPair(1) || defaults.channel1
    const isSingle = state.channelMode.value === 'single'
    const { config } = userConfig
    selections().pair = {
      channel0LangPair,
      channel1LangPair,
      selectedModel: state.selectedModel.value,
      translationMode: state.translationMode.value,
      channelMode: isSingle ? 'single' : 'dual',
      singleChannelIndex: isSingle ? (config.singleChannelIndex === 1 ? 1 : 0) : -1,
    }
    // The panels' own settings are kept equal to the saved selection, since they are the fallback
    // when the mode is next applied.
    config.panels[0].languagePair = channel0LangPair
    config.panels[1].languagePair = channel1LangPair
    config.panels[1].hide = isSingle
  }

  function saveSpeechShareLike(mode: SpeechShareLikeMode): void {
    // Noted at every save, for the check that tells a presentation being prepared from a real
    // multi-target selection.
    languagesOf = mode
    const languages = {
      modelCode: getSpeechShareModel(state.speechShareModelCode.value).publicModelCode,
      mainTargetLang: speechShare.normalizedSpeechShareMainTargetLang.value,
      targetLangs: [...speechShare.normalizedSpeechShareAudienceTargetLangs.value],
    }
    if (mode === 'speech_share') {
      const sourceLang = speechShare.normalizedSpeechShareSourceLang.value
      selections().speechShare = { sourceLang, ...languages }
      return
    }
    // Taken out before the object is replaced; these two settings aren't part of the shared
    // languages and would be lost otherwise. A missing spoken language becomes the main target, a
    // missing voice setting becomes false.
    const { activeBroadcastTargetLang, voiceCloneEnabled } = selections().multiTarget
    selections().multiTarget = {
      ...languages,
      // An empty language is a choice too: nothing is spoken aloud.
      activeBroadcastTargetLang: activeBroadcastTargetLang ?? languages.mainTargetLang,
      voiceCloneEnabled: voiceCloneEnabled ?? false,
    }
  }

  // Null means the pair or one-way mode, for which the local mode says which of the two it is.
  function currentSpeechShareLikeMode(): SpeechShareLikeMode | null {
    if (state.speechShareModeEnabled.value) return 'speech_share'
    return state.localTranslationMode.value === 'multi_target' ? 'multi_target' : null
  }

  // Saves at once, even while a mode is being applied, and leaves the active mode as it was.
  // Outside the two modes it does nothing unless the caller names one.
  function persistSpeechShareLikeSelection(
    mode: SpeechShareLikeMode | null = currentSpeechShareLikeMode(),
  ): void {
    if (mode) saveSpeechShareLike(mode)
  }

  function persistActiveModeSelection(): void {
    // Saving now would store a mixture, such as the new mode's model with the old mode's
    // languages.
    if (applying > 0) return
    const mode = currentSpeechShareLikeMode() ?? state.localTranslationMode.value
    if (mode === 'speech_share' || mode === 'multi_target') {
      // A presentation is set up before it is switched on, and its languages aren't those of the old mode.
      const isPresentationAhead = mode === 'multi_target' && languagesOf === 'speech_share'
      // Skipping keeps the presentation's languages out of the saved multi-target selection; the
      // active mode is still recorded below.
      if (!isPresentationAhead) saveSpeechShareLike(mode)
    } else if (mode === 'one_way') selections().oneWay = toOneWaySelection(panelPair(0))
    else savePairModeSelection()
    selections().activeMode = mode
  }

  /** Follows the catalogue where the source is detected; true when the model had to change. */
  function reconcileOneWayAutoSelectionWithCatalog(): boolean {
    // Named source languages are left alone further down as well, so this acts on a single case:
    // one-way with a detected source.
    if (state.speechShareModeEnabled.value || state.localTranslationMode.value !== 'one_way') return false
    const pair = panelPair(0)
    if (splitPanelPair(pair).source !== AUTO_LANGUAGE) return false
    // Compares what the catalogue would choose now with what is selected. When they agree nothing
    // is written, so repeated calls settle down.
    if (toOneWaySelection(pair).selectedModel === state.selectedModel.value) return false
    // The pair is handed over explicitly, because the saved one could differ from the one on the
    // screen.
    applyOneWayModeSelection({ langPair: pair })
    return true
  }

  return {
    applyLocalModeSelection,
    applyOneWayModeSelection,
    applySpeechShareLikeSelection,
    getSafeOneWaySecondaryLanguagePair,
    persistActiveModeSelection,
    persistSpeechShareLikeSelection,
    reconcileOneWayAutoSelectionWithCatalog,
    savePairModeSelection,
  }
}
