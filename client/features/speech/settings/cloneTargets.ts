/** What the cloned voice is switched on for: a panel, the languages of a multilingual task, or an audience. */
import { useUserConfigStore } from '@/core/deviceSettings'
import type { MessageKey } from '@/locales'
import { normalizeVoiceCloneConfig, supportsVoiceCloneProvider } from '@/realtime/speech'
import { useTransRecordStore, type VoiceCloneActionResult } from '@/realtime/task'
import { getSpeechShareTtsTarget, speechShareTargetSupportsClone } from '../serverConfig/speechShareVoices'
import type { PanelPlayer } from './usePanelPlayer'

/**
 * One shape for three modes, so that the same controls can drive each of them. Its members are
 * functions because the state behind them changes while the object lives on.
 */
export interface CloneTarget {
  logTag: string
  texts: { description: MessageKey; unsupported: MessageKey; resetFailed: MessageKey }
  isOn(): boolean
  /** Some language of it can be spoken with a clone. */
  isSupported(): boolean
  canReset(): boolean
  setEnabled(isOn: boolean): VoiceCloneActionResult
  /** Switches its speech on unless it is. */
  startSpeaking(): void
  /** Switches all speech off that the microphone would hear, and answers how to bring it back. */
  silence(): (() => void) | undefined
}

const AUDIENCE_TEXTS = {
  description: 'ttsConfig.speechShareVoiceCloneDescription',
  unsupported: 'ttsConfig.speechShareVoiceCloneNoSupportedLanguage',
} as const

/**
 * Reads the config at each call, so a clone recorded or removed in the meantime is noticed.
 */
export const readCloneConfig = () => normalizeVoiceCloneConfig(useUserConfigStore().config.global.voiceClone)

export function panelCloneTarget(player: PanelPlayer, otherPlayer: PanelPlayer): CloneTarget {
  const task = useTransRecordStore()
  const userConfig = useUserConfigStore()
  const isSupported = (): boolean =>
    supportsVoiceCloneProvider(player.targetLanguage.value, readCloneConfig().provider)
  // A panel has a single target language, so a clone is usable only if its provider speaks that
  // one.
  const isUsable = (): boolean => readCloneConfig().hasClone && isSupported()
  const startSpeaking = (): void => player.setEnabled(true)
  return {
    logTag: '[TtsConfig]',
    texts: {
      description: 'voiceClone.tooltipDescription',
      unsupported: 'voiceClone.unsupported',
      resetFailed: 'voiceClone.disableFailedToast',
    },
    // The saved switch may stay on while the panel's language has no clone support; it then counts
    // as off, and counts again once the language fits.
    isOn: () => userConfig.config.panels[player.index()].tts.voiceCloneEnabled && isUsable(),
    isSupported,
    canReset: isUsable,
    setEnabled: (isOn) => task.setVoiceCloneEnabled(player.index(), isOn),
    startSpeaking,
    silence() {
      // Both panels are silenced, since the microphone would hear either. The list is fixed before
      // anything is switched off, so the returned function brings back just those that were
      // speaking: if only the other panel was on, only that one returns.
      const speaking = [player, otherPlayer].filter(({ options }) => options.value.enabled)
      for (const { setEnabled } of speaking) setEnabled(false)
      return () => {
        for (const { setEnabled } of speaking) setEnabled(true)
      }
    },
  }
}

export function multiTargetCloneTarget(): CloneTarget {
  const task = useTransRecordStore()
  // Leaves a running broadcast alone, so that neither starting nor restoring speech replaces a
  // language chosen in the meantime.
  function broadcastUnlessActive(language: string): void {
    if (!task.localMultiTargetBroadcastActive) task.setLocalMultiTargetBroadcastTargetLang(language)
  }
  return {
    logTag: '[MultiTargetTts]',
    texts: { ...AUDIENCE_TEXTS, resetFailed: 'voiceClone.disableFailedToast' },
    isOn: () => task.localMultiTargetVoiceCloneEnabled,
    // One language with support is enough, even if the rest of the audience hears preset voices.
    isSupported: () =>
      task.normalizedSpeechShareAudienceTargetLangs.some((language) =>
        speechShareTargetSupportsClone(language, readCloneConfig().provider),
      ),
    // A reset is held back while an earlier clone action still awaits its answer.
    canReset: () => readCloneConfig().hasClone && !task.isVoiceCloneActionAwaitingResponse,
    setEnabled: (isOn) => task.setLocalMultiTargetVoiceCloneEnabled(isOn),
    startSpeaking: () => broadcastUnlessActive(task.normalizedSpeechShareMainTargetLang),
    silence() {
      // The language must be remembered before it is cleared, as the store has none to give back
      // afterwards. If nothing was broadcast there is nothing to restore, hence undefined.
      const language = task.normalizedLocalMultiTargetBroadcastTargetLang
      if (!language) return undefined
      task.setLocalMultiTargetBroadcastTargetLang(null)
      return () => broadcastUnlessActive(language)
    },
  }
}

export function hostCloneTarget(): CloneTarget {
  const task = useTransRecordStore()
  return {
    logTag: '[SpeechShareHostTtsControls]',
    texts: { ...AUDIENCE_TEXTS, resetFailed: 'voiceClone.resetFailedToast' },
    isOn: () => task.speechShareVoiceCloneEnabled,
    // Stricter than speechShareTargetSupportsClone: the provider must be listed for a language,
    // and cloneSupported alone is not enough.
    isSupported: () =>
      task.normalizedSpeechShareAudienceTargetLangs.some((language) =>
        getSpeechShareTtsTarget(language)?.cloneProviders?.includes(readCloneConfig().provider),
      ),
    canReset: () => readCloneConfig().hasClone && !task.isVoiceCloneActionAwaitingResponse,
    setEnabled: (isOn) => task.setSpeechShareVoiceCloneEnabled(isOn),
    // Speech for a whole audience is only ever switched on by the presenter's own hand.
    startSpeaking: () => {},
    // Only speech that was on is switched off and later restored. The check inside the returned
    // function avoids switching it on a second time if the presenter already did.
    silence() {
      if (!task.speechShareServerTtsEnabled) return undefined
      task.setSpeechShareServerTtsEnabled(false)
      return () => {
        if (!task.speechShareServerTtsEnabled) task.setSpeechShareServerTtsEnabled(true)
      }
    },
  }
}
