/** The speech player of a panel, as its settings read and change it. */
import { computed, onMounted, type Ref, watch } from 'vue'
import { checkEchoRiskWarning } from '@/kit'
import { t } from '@/locales'
import {
  fetchTtsProviderAvailability,
  getTtsVoices,
  isTtsAvailableForLanguage,
  refreshProductTtsCatalog,
  ttsProviderAvailability,
} from '@/realtime/speech'
import { useTransRecordStore } from '@/realtime/task'

export type PanelPlayer = ReturnType<typeof usePanelPlayer>

/**
 * The index is a getter and the sound is looked up at each use, so everything returned follows the
 * panel when its index changes. Don't store the result of sound() for longer.
 */
export function usePanelPlayer(index: () => 0 | 1) {
  const task = useTransRecordStore()
  const sound = () => task.getTtsSound(index())
  const options = computed(() => sound().getTtsState.value)
  // The second part of the pair is the target: 'zh-de' gives 'de'. A missing panel or second part
  // gives 'en'.
  const targetLanguage = computed(() => task.channelInfoList[index()]?.langPair.split('-')[1] || 'en')
  const voices = computed(() => getTtsVoices(targetLanguage.value))

  function setEnabled(isOn: boolean): void {
    const before = options.value.enabled
    // The player can only be toggled, so a request for the state it already has must end here, or
    // it would flip to the opposite.
    if (isOn === before) return
    const after = sound().toggleTtsEnabled()
    task.handlePanelTtsEnabledChange(index(), before, after)
    checkEchoRiskWarning(t)
  }

  const setVoice = (voice: string, how: 'manual' | 'default'): void =>
    sound().setTtsOptions({ voice, voiceSelectionSource: how, voiceResolvedFrom: how })

  return {
    index,
    sound,
    options,
    targetLanguage,
    voices,
    setEnabled,
    setVoice,
    // Limited to the range 0 to 1, so 1.4 is stored as 1.
    setVolume: (volume: number): void => sound().setTtsOptions({ volume: Math.min(1, Math.max(0, volume)) }),
    // Negative delays become 0; there is no upper limit here.
    setDelay: (seconds: number): void => sound().setTtsOptions({ playbackDelay: Math.max(0, seconds) }),
  }
}

/** Keeps voice and switch of the player in step with its language and with what the service offers. */
export function useVoiceUpkeep(
  player: PanelPlayer,
  { isActive, isOpen }: Record<'isActive' | 'isOpen', Readonly<Ref<boolean>>>,
): void {
  // Activity is checked at each call, because the player may have become inactive while a request
  // was under way.
  function synchronise(): void {
    if (isActive.value) player.sound().checkLanguageSupport()
  }

  onMounted(async () => {
    if (!isActive.value) return
    synchronise()
    // The first check works with the data at hand and the second with the fresh data. allSettled
    // lets the second run even when one or both requests fail.
    await Promise.allSettled([refreshProductTtsCatalog(true), fetchTtsProviderAvailability(true)])
    synchronise()
  })
  watch(ttsProviderAvailability, synchronise)
  watch(isOpen, (open) => {
    if (!open || !isActive.value) return
    fetchTtsProviderAvailability(true).then(synchronise, (error: unknown) =>
      console.warn('[TTS] provider availability not refreshed:', error),
    )
  })
  // A supported language takes the first voice in its list, marked as a default. The support check
  // comes last, so that it sees the new voice or switch.
  watch(player.targetLanguage, (language) => {
    if (!isActive.value) return
    // Off for this language only: saved, it would stay off when the language changes back.
    if (!isTtsAvailableForLanguage(language))
      player.sound().setTtsOptions({ enabled: false }, { persist: false })
    else player.setVoice(player.voices.value[0]?.key ?? '', 'default')
    synchronise()
  })
}
