/** Speech for several languages at once: the voice of each, and the volume and delay that they share. */
import { computed } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { t } from '@/locales'
import { useTransRecordStore } from '@/realtime/task'
import { getSpeechShareTtsTarget, getSpeechShareTtsVoices } from '../serverConfig/speechShareVoices'
import { findVoice, voiceLabel } from './voices'

export function describeAudienceVoice(language: string) {
  const isSupported = getSpeechShareTtsTarget(language)?.presetSupported === true
  const voices = getSpeechShareTtsVoices(language)
  // The store answers with the voice in effect, so a saved voice missing from the catalogue shows
  // up here as its fallback.
  const selected = findVoice(voices, useTransRecordStore().getSpeechShareTargetVoiceConfig(language).voice)
  const name = selected ? voiceLabel(selected) : t('ttsConfig.selectVoicePlaceholder')
  return {
    isSupported,
    voices,
    selectedKey: selected?.key ?? '',
    name: isSupported ? name : t('translatePanel.ttsNotSupportedTooltip'),
  }
}

export function useSharedPlayback() {
  const userConfig = useUserConfigStore()
  // Must run first, because the getters below read the saved object without checking that it
  // exists.
  userConfig.ensureSpeechShareTtsPlaybackConfig()
  // Looked up at each access, so the computed values follow the config even if the object is
  // replaced.
  const saved = () => userConfig.config.global.speechShareTtsPlayback
  return {
    volume: computed({
      get: () => saved().volume,
      // Keeps the volume between 0 and 1: 1.4 is stored as 1 and -0.2 as 0.
      set: (volume) => (saved().volume = Math.min(1, Math.max(0, volume))),
    }),
    playbackDelay: computed({
      get: () => saved().playbackDelay,
      // Negative delays become 0; there is no upper limit here.
      set: (seconds) => (saved().playbackDelay = Math.max(0, seconds)),
    }),
  }
}
