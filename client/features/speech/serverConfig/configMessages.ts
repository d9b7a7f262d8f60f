/** What the service is told of how to speak one language pair. */
import type { SentData } from '@shared/service/liveSocket'
import { getClonedVoiceSpeed, getVoiceProvider } from '@/realtime/speech'
import type { TargetVoiceConfig, TtsOptions } from '@/realtime/task'
import type { SpeechShareTtsPlayback } from '@/core/deviceSettings'
import { resolveSpeechShareTtsVoice } from './speechShareVoices'

export type TtsConfigMessage = SentData<'tts_config'>

/**
 * Only the message obeys forcedOff: the panel's options stay as they are, so a later message with
 * forcedOff false reports the user's own switch again.
 */
export function buildPanelMessage(options: TtsOptions, forcedOff: boolean): TtsConfigMessage {
  return {
    langPair: options.langPair,
    enabled: !forcedOff && options.enabled,
    volume: options.volume,
    autoPlay: false,
    timestamp: Date.now(),
    speed: options.speed,
    voiceId: options.voice,
    platform: getVoiceProvider(options.voice),
    voiceSelectionSource: options.voiceSelectionSource ?? 'unknown',
    voiceResolvedFrom: options.voiceResolvedFrom ?? 'unknown',
  }
}

export interface AudienceVoice {
  langPair: string
  target: string
  playback: SpeechShareTtsPlayback
  preset: TargetVoiceConfig
  /** Null when this language isn't spoken in the user's own voice. */
  cloneProvider: string | null
}

/**
 * Whoever calls this has already decided between clone and preset, since a non-null cloneProvider
 * selects the first branch and preset is then not read at all.
 */
export function buildAudienceMessage(audience: AudienceVoice, forcedOff: boolean): TtsConfigMessage {
  const { langPair, target, playback, preset, cloneProvider } = audience
  const common = { langPair, volume: playback.volume, autoPlay: false, timestamp: Date.now() }
  // A clone still carries a preset's id: with no requested voice, the lookup gives the language's
  // default, or an empty id if it has no preset. Speed depends on the provider here, not on the
  // shared playback settings.
  if (cloneProvider) {
    return {
      ...common,
      enabled: !forcedOff,
      speed: getClonedVoiceSpeed(cloneProvider),
      voiceId: resolveSpeechShareTtsVoice(target)?.voice.id ?? '',
      platform: cloneProvider,
      voiceKind: 'clone',
      voiceSelectionSource: 'manual',
      voiceResolvedFrom: 'clone',
    }
  }
  const voice = resolveSpeechShareTtsVoice(target, preset.voice)?.voice
  // A language without a preset voice is reported as off even when forcedOff is false, with an
  // empty voiceId and no platform.
  return {
    ...common,
    enabled: !forcedOff && voice !== undefined,
    speed: playback.speed,
    voiceId: voice?.id ?? '',
    platform: voice?.provider,
    voiceKind: 'preset',
    voiceSelectionSource: preset.voiceSelectionSource,
    voiceResolvedFrom: preset.voiceResolvedFrom,
  }
}
