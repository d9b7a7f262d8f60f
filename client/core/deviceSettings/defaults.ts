/** The configuration of a device on which nothing was chosen yet. */
import type {
  AudioSourceConfig,
  LanguagePairs,
  ModeSelections,
  PanelConfig,
  PanelIndex,
  PanelTtsConfig,
  SingleChannelIndex,
  UserConfig,
  VoiceCloneProvider,
} from './types'

/** What the defaults depend on. */
export interface DefaultsContext {
  /**
   * Kept in the configuration's meta. When it differs at a later load, the model is replaced
   * unless the user chose it.
   */
  region: string
  /**
   * Decides between one channel and two at the start.
   */
  isMobile: boolean
  /**
   * Used for the panels and the pair mode; the target of channel0 also becomes the one-way target.
   */
  pairs: LanguagePairs
  model: string
  voiceCloneProvider: VoiceCloneProvider
}

/**
 * Spread into a new array at each use, so that the two modes with target lists don't share one and
 * this constant stays as it is.
 */
const TARGET_LANGUAGES = ['zh', 'en', 'ja']

/**
 * A function and not a constant, so that each panel gets an object of its own and a change of
 * volume in one doesn't reach the other.
 */
export const buildDefaultPanelTts = (): PanelTtsConfig => ({
  enabled: false,
  volume: 0.7,
  voice: '',
  voiceSelectionSource: 'default',
  voiceResolvedFrom: 'default',
  playbackDelay: 1,
  voiceCloneEnabled: false,
})

const buildDefaultPanel = (index: PanelIndex, languagePair: string): PanelConfig => ({
  index,
  languagePair,
  showSource: true,
  textDisplayMode: 'mixed',
  isDirectionFlip: false,
  hide: false,
  diarizationEnabled: false,
  fontSize: { mobile: 20, desktop: 24 },
  tts: buildDefaultPanelTts(),
})

/**
 * The three Windows fields must equal what windowsExcludeSelf(false) gives. The version is written
 * out because allowedValues already imports this module, and importing it back would close a
 * circle.
 */
export const buildDefaultAudioSource = (): AudioSourceConfig => ({
  microphoneDeviceId: null,
  preferredMicrophoneEnabled: true,
  preferredDesktopSystemEnabled: true,
  speakerDeviceId: null,
  virtualMicEnabled: false,
  virtualMicMode: 'device',
  virtualMicOutputDeviceId: null,
  virtualMicKeepLocalPlayback: true,
  nativeMacVoiceMicEnabled: false,
  windowsSystemAudioExcludeSelfEnabled: false,
  windowsSystemAudioExcludeSelfPreferenceVersion: 2,
  windowsSystemAudioCaptureMode: 'desktopCapture',
})

/**
 * The one-way pair takes its target from the first channel: "en-ja" gives "auto-ja", and a pair
 * without a target gives "auto-zh". The index -1 means two channels, so it goes with 'dual', and 0
 * or 1 with 'single'.
 */
export const buildDefaultModeSelections = (
  pairs: LanguagePairs,
  model: string,
  singleChannelIndex: SingleChannelIndex,
): ModeSelections => ({
  activeMode: 'pair',
  pair: {
    channel0LangPair: pairs.channel0,
    channel1LangPair: pairs.channel1,
    selectedModel: model,
    translationMode: 'native',
    channelMode: singleChannelIndex === -1 ? 'dual' : 'single',
    singleChannelIndex,
  },
  oneWay: {
    langPair: `auto-${pairs.channel0.split('-')[1] || 'zh'}`,
    selectedModel: '1.1',
    translationMode: 'native',
  },
  multiTarget: {
    modelCode: '1.1',
    mainTargetLang: 'zh',
    targetLangs: [...TARGET_LANGUAGES],
    activeBroadcastTargetLang: 'zh',
    voiceCloneEnabled: false,
  },
  speechShare: {
    sourceLang: 'auto',
    modelCode: '1.1',
    mainTargetLang: 'en',
    targetLangs: [...TARGET_LANGUAGES],
  },
})

/**
 * Builds new objects on each call, so a caller may change one result and keep another for
 * comparison, as loadUserConfig does when there is no record.
 */
export function buildDefaultUserConfig(context: DefaultsContext): UserConfig {
  const { region, pairs, model } = context
  // A mobile device starts with channel 0 alone, others with both channels.
  const singleChannelIndex = context.isMobile ? 0 : -1
  return {
    panels: { 0: buildDefaultPanel(0, pairs.channel0), 1: buildDefaultPanel(1, pairs.channel1) },
    singleChannelIndex,
    global: {
      selectedModel: model,
      translationMode: 'native',
      transcriptFontMode: 'default',
      autoOpenRecordsAfterTask: true,
      showChinesePinyin: false,
      pip: { autoEnter: true, textDisplayMode: 'mixed', fontSize: 16, widgetOpacity: 80 },
      voiceClone: {
        enabled: false,
        provider: context.voiceCloneProvider,
        hasClone: false,
        clonedVoiceId: '',
      },
      diarizationEnabled: false,
      speechShareVoiceCloneEnabled: false,
      speechShareTtsVoices: {},
      speechShareTtsPlayback: { volume: 0.7, playbackDelay: 1, speed: 1 },
      speechShareViewerTtsPlayback: { volume: 0.7, playbackDelay: 0 },
    },
    meta: { region, userSelectedModel: false },
    modeSelections: buildDefaultModeSelections(pairs, model, singleChannelIndex),
    audioSource: buildDefaultAudioSource(),
  }
}
