/** What the user configuration keeps of the choices: each mode's own languages and model. */
import { REALTIME_MODES, type RealtimeMode } from '@/core/deviceSettings'
import { AUTO_LANGUAGE, getDefaultCounterpartLanguage } from '../catalogue/languageCodes'
import { DEFAULT_MULTI_TARGET_LANGS } from '../catalogue/languageLists'
import { getSpeechShareModel } from '../catalogue/modelChoice'
import { DEFAULT_MODEL_CODE } from '../catalogue/modelCodes'
import { getSpeechShareTranslationMode, NATIVE_TRANSLATION_MODE } from '../catalogue/modelInfo'
import { isSpeechShareReleaseEnabled } from '../catalogue/releaseSwitch'
import { choose, languagesOf } from './choose'
import type { Selection } from './selection'
import type { SelectionConfig } from './selectionState'
import { toModelLanguages } from './speechShareSelection'

/**
 * The stored mode is checked twice before use: that it is a known mode, then that it may be
 * entered now.
 */
function readActiveMode({ config }: SelectionConfig): RealtimeMode {
  // Searching the known modes also narrows the type. A stored value that matches none of them, or
  // is missing, becomes 'pair'.
  const mode = REALTIME_MODES.find((known) => known === config.modeSelections.activeMode) ?? 'pair'
  return mode === 'speech_share' && !isSpeechShareReleaseEnabled() ? 'pair' : mode
}

/** The choices of the last mode, made valid for today's catalogue. */
export function applyInitialModeSelection(saved: SelectionConfig): Selection {
  const { panels, singleChannelIndex, modeSelections } = saved.config
  const { channel0LangPair, channel1LangPair } = modeSelections.pair
  // A neutral two-way start for choose to work from, whatever mode was saved. The || lets an empty
  // stored pair, not just a missing one, fall back to the panel's own languages.
  const untouched: Selection = {
    mode: 'pair',
    langPairs: [channel0LangPair || panels[0].languagePair, channel1LangPair || panels[1].languagePair],
    chosenPanel: 0,
    channelMode: 'dual',
    singleChannelIndex,
    selectedModel: DEFAULT_MODEL_CODE,
    activeModelCode: null,
    translationMode: NATIVE_TRANSLATION_MODE,
    resolvedWsEndpoint: '',
    speechShareModelCode: getSpeechShareModel(DEFAULT_MODEL_CODE).publicModelCode,
    speechShareSourceLang: AUTO_LANGUAGE,
    speechShareMainTargetLang: getDefaultCounterpartLanguage(AUTO_LANGUAGE),
    speechShareTargetLangs: DEFAULT_MULTI_TARGET_LANGS,
  }
  // The saved mode is applied like a choice of mode made on top of the neutral start, and just the
  // resulting selection is kept.
  return choose(untouched, { kind: 'mode', mode: readActiveMode(saved) }, saved).selection
}

/** Keeps what a mode comes back with. */
export function saveModeChoices(now: Selection, { config }: SelectionConfig): void {
  const { modeSelections, panels } = config
  const { selectedModel, translationMode, channelMode } = now
  // Each branch writes the entry of its own mode, so what the other modes remember survives a
  // switch.
  if (now.mode === 'pair') {
    const [channel0LangPair, channel1LangPair] = now.langPairs
    // Any index but 1 counts as the first panel. Single with -1 is therefore stored as 0, while
    // dual is stored as -1 whatever the index.
    const shown = now.singleChannelIndex === 1 ? 1 : 0
    modeSelections.pair = {
      channel0LangPair,
      channel1LangPair,
      selectedModel,
      translationMode,
      channelMode,
      singleChannelIndex: channelMode === 'single' ? shown : -1,
    }
    // The panels get the same languages, since they are the fallback at the next start.
    panels[0].languagePair = channel0LangPair
    panels[1].languagePair = channel1LangPair
    return
  }
  if (now.mode === 'one_way') {
    // One-way keeps the first panel's languages alone, and derives the translation mode from the
    // model instead of taking the current one.
    modeSelections.oneWay = {
      langPair: now.langPairs[0],
      selectedModel,
      translationMode: getSpeechShareTranslationMode(selectedModel),
    }
    return
  }
  const model = getSpeechShareModel(now.speechShareModelCode)
  // The languages are made valid but not cut to the model's maximum, so a longer list of targets
  // is stored whole. A source that the model does not take becomes AUTO_LANGUAGE.
  const { sourceLang, mainTargetLang, targetLangs } = toModelLanguages(model, languagesOf(now))
  const languages = { modelCode: model.publicModelCode, mainTargetLang, targetLangs: [...targetLangs] }
  if (now.mode === 'speech_share') {
    modeSelections.speechShare = { sourceLang, ...languages }
    return
  }
  // These two are read first because the whole entry is replaced below and would lose them.
  const { activeBroadcastTargetLang, voiceCloneEnabled } = modeSelections.multiTarget
  modeSelections.multiTarget = {
    ...languages,
    // An empty language is a choice too: nothing is spoken aloud.
    activeBroadcastTargetLang: activeBroadcastTargetLang ?? mainTargetLang,
    voiceCloneEnabled: voiceCloneEnabled ?? false,
  }
}

/** Keeps the choices that the client starts with next time. */
export function persistActiveModeSelection(now: Selection, saved: SelectionConfig): void {
  const { modeSelections, panels, global } = saved.config
  saveModeChoices(now, saved)
  modeSelections.activeMode = now.mode
  saved.setSingleChannelIndex(now.singleChannelIndex)
  panels[1].hide = now.channelMode === 'single'
  global.selectedModel = now.selectedModel
  global.translationMode = now.translationMode
}
