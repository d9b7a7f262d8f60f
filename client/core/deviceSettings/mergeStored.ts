/** Lays a stored record, of whatever age and state, over the defaults. */
import { fieldsOf, isRecord } from '@shared/util/record'
import {
  clampWidgetOpacity,
  normalizeSpeechShareTtsPlayback,
  normalizeSpeechShareViewerTtsPlayback,
  repairAudioSource,
  TEXT_DISPLAY_MODES,
} from './allowedValues'
import { REALTIME_MODES } from './modelPreferences'
import { catalogPort } from './ports'
import { boundedNumber, layOver, type StoredRecord } from './storedFields'
import type {
  AudioSourceConfig,
  GlobalConfig,
  ModeSelections,
  PanelConfig,
  PanelTtsConfig,
  UserConfig,
  VoiceChoice,
  VoiceCloneConfig,
} from './types'

/**
 * The origins that are accepted from a record, for the voices of the panels and of speech share
 * alike.
 */
const VOICE_ORIGINS = {
  voiceSelectionSource: ['default', 'manual', 'legacy', 'runtime_fallback'],
  voiceResolvedFrom: ['default', 'manual', 'clone', 'persisted', 'provider_availability'],
} as const

function mergeTts(defaults: PanelTtsConfig, stored: unknown): PanelTtsConfig {
  const tts = layOver(defaults, stored, VOICE_ORIGINS)
  // Read from the raw record, because layOver has already filled missing origins with the default.
  // A record with a voice but no origin would otherwise claim 'default'; here it becomes
  // undefined, and normalizeStoredVoices can name it 'legacy'.
  const { voiceSelectionSource, voiceResolvedFrom } = fieldsOf(stored)
  return {
    ...tts,
    volume: boundedNumber(tts.volume, defaults.volume, 0, 1),
    playbackDelay: boundedNumber(tts.playbackDelay, defaults.playbackDelay, 0),
    // Of a voice from times when its origin was not kept, the origin is unknown, not the default.
    voiceSelectionSource: tts.voice && !voiceSelectionSource ? undefined : tts.voiceSelectionSource,
    voiceResolvedFrom: tts.voice && !voiceResolvedFrom ? undefined : tts.voiceResolvedFrom,
  }
}

/**
 * The nested objects are merged one by one after the spread, so that a record with just one font
 * size keeps the default for the other. The index comes from the defaults, whatever the record
 * says, so a panel can't claim the other's place.
 */
function mergePanel(defaults: PanelConfig, stored: unknown): PanelConfig {
  const { fontSize, tts } = fieldsOf(stored)
  return {
    ...layOver(defaults, stored, { textDisplayMode: TEXT_DISPLAY_MODES }),
    index: defaults.index,
    fontSize: layOver(defaults.fontSize, fontSize),
    tts: mergeTts(defaults.tts, tts),
  }
}

function mergeVoiceClone(defaults: VoiceCloneConfig, stored: unknown): VoiceCloneConfig {
  // The provider's rules get the merged values, and their result goes over them. hasClone stands
  // last so that neither source can set it.
  const merged = layOver(defaults, stored)
  // Whether there is a clone is the service's knowledge; it is asked anew.
  return { ...merged, ...catalogPort.normalizeVoiceCloneConfig(merged), hasClone: false }
}

/**
 * Entries that are no records are dropped: a plain string stored for a language disappears instead
 * of becoming a choice.
 */
const voiceEntries = (stored: unknown): [language: string, choice: StoredRecord][] =>
  Object.entries(fieldsOf(stored)).filter((entry): entry is [string, StoredRecord] => isRecord(entry[1]))

/**
 * The order in the result matters: the spread brings in the top level, and the repaired nested
 * objects after it must replace what it took from the record.
 */
function mergeGlobal(defaults: GlobalConfig, stored: unknown): GlobalConfig {
  const global = fieldsOf(stored)
  // The opacity is replaced below by one computed from the raw value, so a missing one gives the
  // 80 of clampWidgetOpacity, the same as the default.
  const pip = layOver(defaults.pip, global.pip, { textDisplayMode: TEXT_DISPLAY_MODES })
  return {
    ...layOver(defaults, stored, { transcriptFontMode: ['default', 'system'] }),
    pip: { ...pip, widgetOpacity: clampWidgetOpacity(fieldsOf(global.pip).widgetOpacity) },
    voiceClone: mergeVoiceClone(defaults.voiceClone, global.voiceClone),
    speechShareTtsVoices: Object.fromEntries(
      voiceEntries(global.speechShareTtsVoices).map(([language, choice]) => [
        language,
        layOver<VoiceChoice>({ voice: '' }, choice, VOICE_ORIGINS),
      ]),
    ),
    speechShareTtsPlayback: normalizeSpeechShareTtsPlayback(global.speechShareTtsPlayback),
    speechShareViewerTtsPlayback: normalizeSpeechShareViewerTtsPlayback(global.speechShareViewerTtsPlayback),
  }
}

/**
 * The processing flag alone decides about the microphone: a record with nativeMacVoiceMicEnabled
 * true but no processing flag loads as off. The setter in createAudioSource writes both for this
 * reason.
 */
function mergeAudioSource(stored: unknown): AudioSourceConfig {
  const audioSource = repairAudioSource(stored)
  return {
    ...audioSource,
    nativeMacVoiceMicEnabled: audioSource.nativeMacVoiceProcessingEnabled === true,
  }
}

/**
 * Keeps the strings of a stored list, so 1, "en" leaves "en". If none is left, or the value is no
 * list, the result is a copy of the standard list, which can be changed without touching the
 * defaults.
 */
const targetList = (stored: unknown, standard: string[]): string[] => {
  const languages = Array.isArray(stored) ? stored.filter((entry) => typeof entry === 'string') : []
  return languages.length > 0 ? languages : [...standard]
}

/**
 * The choices of each mode. Records from before there were modes hold those of the two-panel mode in
 * the panels and in the global settings.
 */
function mergeModeSelections(
  { panels, global, singleChannelIndex }: Pick<UserConfig, 'panels' | 'global' | 'singleChannelIndex'>,
  defaults: ModeSelections,
  stored: StoredRecord,
): ModeSelections {
  // Serves as the base below stored.pair, so each field that is missing there is taken from the
  // panels or the global settings. These are merged by now, so a broken old value doesn't get in.
  // An index of 0 gives 'single', -1 gives 'dual'.
  const older: ModeSelections['pair'] = {
    channel0LangPair: panels[0].languagePair,
    channel1LangPair: panels[1].languagePair,
    selectedModel: global.selectedModel,
    translationMode: global.translationMode,
    channelMode: singleChannelIndex === -1 ? 'dual' : 'single',
    singleChannelIndex,
  }
  // Fills missing fields; the target list gets a second pass below, since its entries need
  // checking too.
  const multiTarget = layOver(defaults.multiTarget, stored.multiTarget)
  const speechShare = layOver(defaults.speechShare, stored.speechShare)
  return {
    activeMode: REALTIME_MODES.find((mode) => mode === stored.activeMode) ?? 'pair',
    pair: layOver(older, stored.pair, { channelMode: ['dual', 'single'], singleChannelIndex: [-1, 0, 1] }),
    oneWay: layOver(defaults.oneWay, stored.oneWay),
    multiTarget: {
      ...multiTarget,
      targetLangs: targetList(multiTarget.targetLangs, defaults.multiTarget.targetLangs),
    },
    speechShare: {
      ...speechShare,
      targetLangs: targetList(speechShare.targetLangs, defaults.speechShare.targetLangs),
    },
  }
}

/**
 * Works in two steps, because the mode selections fall back on the finished panels, global
 * settings and channel index. The meta gets no repair of its own here; loadUserConfig builds it
 * anew.
 */
export function mergeStored(defaults: UserConfig, stored: StoredRecord): UserConfig {
  const panels = fieldsOf(stored.panels)
  // The merged parts must follow the spread, or the stored panels and settings would replace them
  // unrepaired.
  const config: UserConfig = {
    ...layOver(defaults, stored, { singleChannelIndex: [-1, 0, 1] }),
    panels: { 0: mergePanel(defaults.panels[0], panels[0]), 1: mergePanel(defaults.panels[1], panels[1]) },
    global: mergeGlobal(defaults.global, stored.global),
    audioSource: mergeAudioSource(stored.audioSource),
  }
  return {
    ...config,
    modeSelections: mergeModeSelections(config, defaults.modeSelections, fieldsOf(stored.modeSelections)),
  }
}
