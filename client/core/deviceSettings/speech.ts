/** How translations are spoken, to the user, to an audience, and in the user's own cloned voice. */
import type { Ref } from 'vue'
import { getCurrentRegion } from '../region/region'
import { normalizeSpeechShareTtsPlayback, normalizeSpeechShareViewerTtsPlayback } from './allowedValues'
import { catalogPort } from './ports'
import type { SpeechShareTtsPlayback, SpeechShareViewerTtsPlayback, UserConfig } from './types'

const isSame = (a: object | undefined, b: object): boolean => JSON.stringify(a) === JSON.stringify(b)

export function createSpeech(config: Ref<UserConfig>) {
  /** Callers write into the record that they are given, so a good one is left where it is. */
  function ensureSpeechShareTtsPlaybackConfig(): SpeechShareTtsPlayback {
    const { global } = config.value
    const playback = normalizeSpeechShareTtsPlayback(global.speechShareTtsPlayback)
    if (!isSame(global.speechShareTtsPlayback, playback)) global.speechShareTtsPlayback = playback
    return global.speechShareTtsPlayback
  }

  function ensureSpeechShareViewerTtsPlaybackConfig(): SpeechShareViewerTtsPlayback {
    const { global } = config.value
    const playback = normalizeSpeechShareViewerTtsPlayback(global.speechShareViewerTtsPlayback)
    if (!isSame(global.speechShareViewerTtsPlayback, playback)) global.speechShareViewerTtsPlayback = playback
    return global.speechShareViewerTtsPlayback
  }

  /** A cloned voice belongs to the account, unlike everything else here. */
  function clearVoiceCloneState(): void {
    const { global, modeSelections } = config.value
    global.voiceClone = {
      enabled: false,
      provider: catalogPort.getDefaultVoiceCloneProvider(getCurrentRegion()),
      hasClone: false,
      clonedVoiceId: '',
    }
    global.speechShareVoiceCloneEnabled = false
    modeSelections.multiTarget.voiceCloneEnabled = false
  }

  /** Whoever listens through the virtual microphone should not wait. */
  function setPlaybackDelayForVirtualMic(): void {
    for (const panel of Object.values(config.value.panels)) if (panel.tts) panel.tts.playbackDelay = 0
    ensureSpeechShareTtsPlaybackConfig().playbackDelay = 0
  }

  return {
    ensureSpeechShareTtsPlaybackConfig,
    ensureSpeechShareViewerTtsPlaybackConfig,
    clearVoiceCloneState,
    setPlaybackDelayForVirtualMic,
  }
}
