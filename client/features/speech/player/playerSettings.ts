/** A player's options, what is saved of them, and the voice that they come to. */
import { computed, reactive, type Ref } from 'vue'
import { type PanelIndex, useUserConfigStore, type VoiceChoice } from '@/core/deviceSettings'
import { clampVolume } from '@/kit/audioElement'
import {
  isTtsAvailableForLanguage,
  productTtsCatalogStatus,
  savePanelTts,
  TTS_BUFFER_SIZE,
  TTS_DEFAULT_SPEED,
} from '@/realtime/speech'
import type { TtsOptions, TtsPlaybackConfig } from '@/realtime/task'
import { resolvePanelVoice } from '../synthesis/voiceResolution'

export interface PlayerSettingsOptions {
  langPair: string
  defaultEnabled: boolean
  panel: PanelIndex
  playbackConfig?: Readonly<Ref<TtsPlaybackConfig | null>>
  persists: boolean
}

/**
 * The part after the first hyphen: zh-en gives en. Without a hyphen the whole text is the target.
 */
export const targetOf = (langPair: string): string => (langPair.split('-')[1] ?? langPair).trim()

/**
 * Undefined, NaN and infinities fall back, but 0 counts: a delay of 0 is a setting, not a gap.
 */
const finiteOr = (value: number | undefined, fallback: number): number =>
  value !== undefined && Number.isFinite(value) ? value : fallback

export function createPlayerSettings(given: PlayerSettingsOptions) {
  const { langPair, panel, playbackConfig, persists } = given
  const userConfig = useUserConfigStore()
  // Read anew at each call, so that a changed configuration or channel mode counts.
  const saved = () => userConfig.getPanelConfig(panel, userConfig.isSingleChannelMode())?.tts
  const isSavedOn = (): boolean => saved()?.enabled ?? given.defaultEnabled

  // A player that doesn't persist ignores the saved voice, though it still starts with the saved
  // volume and delay.
  const resolveVoice = (target: string, requested?: VoiceChoice) =>
    resolvePanelVoice(target, persists ? saved() : undefined, requested)

  const options = reactive<TtsOptions>({
    langPair,
    enabled: isSavedOn() && isTtsAvailableForLanguage(targetOf(langPair)),
    volume: saved()?.volume ?? 0.8,
    autoPlay: false,
    speed: TTS_DEFAULT_SPEED,
    ...resolveVoice(targetOf(langPair)),
    voiceCloneEnabled: saved()?.voiceCloneEnabled ?? false,
    bufferSize: TTS_BUFFER_SIZE,
    playbackDelay: saved()?.playbackDelay ?? 1,
  })

  function checkLanguageSupport(): void {
    // Until the catalogue is ready a missing voice proves nothing, so the options stay.
    if (productTtsCatalogStatus.value !== 'ready') return
    const target = targetOf(options.langPair)
    // Just the running option goes off. The saved switch stays, so a later check can turn the
    // player on again once the target has a voice.
    if (!isTtsAvailableForLanguage(target)) return void (options.enabled = false)
    const choice = resolveVoice(target)
    // A choice without a voice keeps the one at hand.
    const voice = choice.voice || options.voice
    Object.assign(options, choice, { voice, enabled: isSavedOn(), platform: undefined })
  }

  // A finite value from playbackConfig goes before the player's own option; the volume is clamped
  // as well.
  return {
    options,
    persists,
    saved,
    isSavedOn,
    resolveVoice,
    checkLanguageSupport,
    save: (change: Partial<TtsOptions>): void =>
      void (persists && savePanelTts(userConfig.config, panel, change)),
    volume: computed(() => clampVolume(finiteOr(playbackConfig?.value?.volume, options.volume))),
    delaySeconds: computed(() => finiteOr(playbackConfig?.value?.playbackDelay, options.playbackDelay)),
  }
}

export type PlayerSettings = ReturnType<typeof createPlayerSettings>
