/** Lends the first panel's player to a multilingual task, and gives it back when the mode ends. */
import { normalizeVoiceCloneConfig, TTS_DEFAULT_SPEED } from '@/realtime/speech'
import type { TargetVoiceConfig, TtsConfigSyncContext } from '@/realtime/task'
import { speechShareTargetSupportsClone } from './speechShareVoices'

/**
 * The loan must not reach the saved panel settings, since giveBack restores the player from them.
 */
const UNSAVED = { persist: false }

export function createMultiTargetPlayer(
  context: TtsConfigSyncContext,
  voiceOf: (target: string) => TargetVoiceConfig,
): () => void {
  const { userConfig } = context
  // The player is picked once, so the list must already hold the first panel's when this is
  // called.
  const [player] = context.ttsSoundList
  let isLent = false

  function broadcast(target: string): void {
    const { volume, playbackDelay, speed } = userConfig.ensureSpeechShareTtsPlaybackConfig()
    const { provider } = normalizeVoiceCloneConfig(userConfig.config.global.voiceClone)
    player.setTtsOptions(
      {
        langPair: context.buildLocalMultiTargetBroadcastLangPair(target),
        enabled: true,
        volume,
        playbackDelay,
        speed,
        ...voiceOf(target),
        voiceCloneEnabled:
          context.localMultiTargetVoiceCloneEnabled.value && speechShareTargetSupportsClone(target, provider),
      },
      UNSAVED,
    )
  }

  // The mode is on but no language is broadcast. The player still counts as lent, so leaving the
  // mode from here gives it back as well.
  function silence(): void {
    player.setTtsOptions({ enabled: false, voiceCloneEnabled: false }, UNSAVED)
    player.pauseTtsAudio()
  }

  function giveBack(): void {
    const langPair = context.channelInfoList.value[0]?.langPair ?? ''
    const saved = userConfig.config.panels[0].tts
    // The overrides come after the saved settings so that they win. The explicit undefined
    // replaces the platform that the broadcast voice brought along.
    player.setTtsOptions({ ...saved, langPair, speed: TTS_DEFAULT_SPEED, platform: undefined }, UNSAVED)
    player.checkLanguageSupport()
  }

  return function applyLocalMultiTargetTtsOptions() {
    // Comparing with the previous state makes the return happen once. Leaving the mode calls
    // giveBack; a further call outside the mode finds wasLent false and leaves the panel's player
    // alone.
    const wasLent = isLent
    isLent = context.isLocalMultiTargetMode.value
    const target = context.normalizedLocalMultiTargetBroadcastTargetLang.value
    if (isLent && target) broadcast(target)
    else if (isLent) silence()
    else if (wasLent) giveBack()
  }
}
