/** What the next task is set up with when the client starts: the choices of the last mode. */
import { ref, shallowRef } from 'vue'
import type { RealtimeMode } from '@/core/config'
import { REALTIME_MODES } from '@/core/config'
import { AUTO_LANGUAGE, getDefaultCounterpartLanguage } from '../catalogue/languageCodes'
import { DEFAULT_MULTI_TARGET_LANGS } from '../catalogue/languageLists'
import { getSpeechShareModel } from '../catalogue/modelChoice'
import { DEFAULT_MODEL_CODE, normalizeModelCode } from '../catalogue/modelCodes'
import {
  getModelWsEndpoint,
  getSpeechShareTranslationMode,
  resolveTranslationMode,
} from '../catalogue/modelInfo'
import { isSpeechShareReleaseEnabled } from '../catalogue/releaseSwitch'
import type {
  ChannelInfo,
  ChannelMode,
  LaunchMeta,
  SelectionConfig,
  SelectionState,
} from '../launch/selectionState'
import type { SegmentationMode } from '../results/records'

export function readSavedActiveMode({ config }: SelectionConfig): RealtimeMode {
  const mode = REALTIME_MODES.find((known) => known === config.modeSelections.activeMode) ?? 'pair'
  return mode === 'speech_share' && !isSpeechShareReleaseEnabled() ? 'pair' : mode
}

/** The model that a mode remembers, normalised. */
export function readModeModel(userConfig: SelectionConfig, mode: RealtimeMode): string {
  const { modeSelections, global } = userConfig.config
  const saved = {
    speech_share: modeSelections.speechShare.modelCode,
    multi_target: modeSelections.multiTarget.modelCode,
    one_way: modeSelections.oneWay.selectedModel,
    pair: modeSelections.pair.selectedModel || global.selectedModel,
  }[mode]
  return normalizeModelCode(saved || userConfig.getDefaultModelConfig())
}

export function createSelectionState(userConfig: SelectionConfig): SelectionState {
  const { modeSelections, panels, global } = userConfig.config
  const mode = readSavedActiveMode(userConfig)
  const model = readModeModel(userConfig, mode)
  const { pair, oneWay } = modeSelections
  const defaults = userConfig.getDefaultLanguagePairsConfig()
  const severalTargets = mode === 'speech_share' ? modeSelections.speechShare : modeSelections.multiTarget
  const savedTargets = mode === 'speech_share' || mode === 'multi_target' ? severalTargets : undefined
  const savedTranslationMode =
    (mode === 'one_way' ? oneWay.translationMode : pair.translationMode) || global.translationMode

  return {
    channelInfoList: ref<ChannelInfo[]>([
      { langPair: pair.channel0LangPair || panels[0].languagePair || defaults.channel0, hide: false },
      { langPair: pair.channel1LangPair || panels[1].languagePair || defaults.channel1, hide: false },
    ]),
    channelMode: ref<ChannelMode>(pair.channelMode || (userConfig.isSingleChannelMode() ? 'single' : 'dual')),
    localTranslationMode: ref<SegmentationMode>(mode === 'speech_share' ? 'pair' : mode),
    selectedModel: ref(model),
    translationMode: ref(
      savedTargets
        ? getSpeechShareTranslationMode(model)
        : resolveTranslationMode(model, savedTranslationMode),
    ),
    speechShareModeEnabled: ref(mode === 'speech_share'),
    speechShareModelCode: ref(
      getSpeechShareModel(savedTargets?.modelCode || DEFAULT_MODEL_CODE).publicModelCode,
    ),
    speechShareSourceLang: ref(
      (mode === 'speech_share' && modeSelections.speechShare.sourceLang) || AUTO_LANGUAGE,
    ),
    speechShareMainTargetLang: ref(
      savedTargets?.mainTargetLang || getDefaultCounterpartLanguage(AUTO_LANGUAGE),
    ),
    speechShareTargetLangs: ref([
      ...(savedTargets?.targetLangs.length ? savedTargets.targetLangs : DEFAULT_MULTI_TARGET_LANGS),
    ]),
    activeModelCode: ref<string | null>(null),
    lastResolvedLaunchMeta: shallowRef<LaunchMeta | null>(null),
    resolvedWsEndpoint: ref(getModelWsEndpoint(model)),
    resolvedWsUrl: ref(''),
  }
}
