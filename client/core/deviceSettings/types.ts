/*
 * Describes the configuration of this device as one tree of plain data, with UserConfig as its
 * root. The tree is kept as JSON text, so its values have to survive being serialised and parsed.
 * Several unions double as the lists of values that a stored record may hold. Panels carry looks
 * and speech, while the mode selections remember languages and models for each way of working.
 */
import type { RealtimeMode } from './modelPreferences'

export type PanelIndex = 0 | 1
/** -1: two panels; 0 or 1: one panel with the display settings of that panel. */
export type SingleChannelIndex = -1 | PanelIndex

export type TextDisplayMode = 'mixed' | 'split' | 'translation-only' | 'original-only'
export type TranscriptFontMode = 'default' | 'system'
export type VoiceSelectionSource = 'default' | 'manual' | 'legacy' | 'runtime_fallback'
export type VoiceResolvedFrom = 'default' | 'manual' | 'clone' | 'persisted' | 'provider_availability'
export type VoiceCloneProvider = 'qwen_audio' | 'qwen3' | 'fish'
export type VirtualMicMode = 'device' | 'macos-system' | 'windows-system'
export type WindowsCaptureMode = 'auto' | 'desktopCapture' | 'loopback' | 'processLoopbackExcludeSelf'

export interface FontSize {
  mobile: number
  desktop: number
}

export interface VoiceChoice {
  /** Voice key or voice id; empty means the language's default voice. */
  voice: string
  /**
   * Voices stored without these two fields come out of loading as 'legacy' and 'persisted'.
   */
  voiceSelectionSource?: VoiceSelectionSource
  voiceResolvedFrom?: VoiceResolvedFrom
}

export interface PanelTtsConfig extends VoiceChoice {
  enabled: boolean
  /** 0 to 1. */
  volume: number
  /** Seconds to wait after the speaker stops; 0 speaks at once. */
  playbackDelay: number
  voiceCloneEnabled: boolean
}

export interface PanelConfig {
  index: PanelIndex
  /**
   * Source and target joined by a hyphen, such as 'en-ja'.
   */
  languagePair: string
  showSource: boolean
  textDisplayMode: TextDisplayMode
  isDirectionFlip: boolean
  hide: boolean
  /**
   * Where a record lacks it, getPanelConfig fills in the global value.
   */
  diarizationEnabled: boolean
  fontSize: FontSize
  tts: PanelTtsConfig
}

export interface PipConfig {
  autoEnter: boolean
  textDisplayMode: TextDisplayMode
  fontSize: number
  /** Percent, 40 to 100. */
  widgetOpacity: number
}

export interface VoiceCloneConfig {
  enabled: boolean
  provider: VoiceCloneProvider
  hasClone: boolean
  clonedVoiceId: string
}

export interface SpeechShareTtsPlayback {
  volume: number
  playbackDelay: number
  speed: number
}

export interface SpeechShareViewerTtsPlayback {
  volume: number
  playbackDelay: number
}

export interface GlobalConfig {
  selectedModel: string
  translationMode: string
  transcriptFontMode: TranscriptFontMode
  autoOpenRecordsAfterTask: boolean
  showChinesePinyin: boolean
  pip: PipConfig
  voiceClone: VoiceCloneConfig
  diarizationEnabled: boolean
  speechShareVoiceCloneEnabled: boolean
  /**
   * Keyed by language code. Loading trims and lowers the keys, so ' DE ' becomes 'de', and drops
   * entries whose voice is empty.
   */
  speechShareTtsVoices: Record<string, VoiceChoice>
  speechShareTtsPlayback: SpeechShareTtsPlayback
  speechShareViewerTtsPlayback: SpeechShareViewerTtsPlayback
}

export interface ConfigMeta {
  /**
   * The region that the record was last used in. When it differs at the start, the model gives way
   * to the new region's, unless `userSelectedModel` is true.
   */
  region: string
  userSelectedModel: boolean
  /** `buildModelPreferenceKey` to the public code of the model that the user chose. */
  asrModelPreferences?: Record<string, string>
}

export interface PairSelection {
  channel0LangPair: string
  channel1LangPair: string
  selectedModel: string
  translationMode: string
  channelMode: 'dual' | 'single'
  singleChannelIndex: SingleChannelIndex
}

export interface OneWaySelection {
  /**
   * The source may be 'auto', as in 'auto-ja'.
   */
  langPair: string
  selectedModel: string
  translationMode: string
}

export interface MultiTargetSelection {
  modelCode: string
  mainTargetLang: string
  /**
   * When two windows' changes are joined, a list counts as one value: the whole list is taken,
   * never single languages.
   */
  targetLangs: string[]
  activeBroadcastTargetLang: string
  voiceCloneEnabled: boolean
}

export interface SpeechShareSelection {
  sourceLang: string
  modelCode: string
  mainTargetLang: string
  targetLangs: string[]
}

export interface ModeSelections {
  activeMode: RealtimeMode
  pair: PairSelection
  oneWay: OneWaySelection
  multiTarget: MultiTargetSelection
  speechShare: SpeechShareSelection
}

export interface AudioSourceConfig {
  microphoneDeviceId: string | null
  preferredMicrophoneEnabled: boolean
  preferredDesktopSystemEnabled: boolean
  speakerDeviceId: string | null
  virtualMicEnabled: boolean
  virtualMicMode: VirtualMicMode
  virtualMicOutputDeviceId: string | null
  virtualMicKeepLocalPlayback: boolean
  nativeMacVoiceMicEnabled: boolean
  /** Written with the field above; at load it alone decides. */
  nativeMacVoiceProcessingEnabled?: boolean
  windowsSystemAudioExcludeSelfEnabled: boolean
  windowsSystemAudioExcludeSelfPreferenceVersion: number
  /**
   * Moves with the exclusion switch: turning that on stores 'auto', turning it off
   * 'desktopCapture'.
   */
  windowsSystemAudioCaptureMode: WindowsCaptureMode
}

/**
 * Every section that is an object must also stand in SECTIONS of saving.ts, or changes deep inside
 * it go unsaved. A plain value such as `singleChannelIndex` is covered by the watcher of the top
 * level.
 */
export interface UserConfig {
  panels: Record<PanelIndex, PanelConfig>
  singleChannelIndex: SingleChannelIndex
  global: GlobalConfig
  meta: ConfigMeta
  modeSelections: ModeSelections
  audioSource: AudioSourceConfig
}

export interface LanguagePairs {
  channel0: string
  channel1: string
}
