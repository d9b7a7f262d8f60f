/** What a change of options does to the sentences that wait. */
import { watch } from 'vue'
import { clampVolume } from '@/kit/audioElement'
import { isSpeechLanguageChange, isSpeechVoiceChange } from '@/realtime/speech'
import type { TtsOptions } from '@/realtime/task'
import type { PlayerNotices } from '../synthesis/playerNotices'
import type { Playback } from './playback'
import type { PlayerSettings } from './playerSettings'

export function useOptionChanges(settings: PlayerSettings, playback: Playback, notices: PlayerNotices) {
  const { options } = settings

  function setTtsOptions(given: Partial<TtsOptions>, { persist = true } = {}): void {
    const change = given.volume === undefined ? given : { ...given, volume: clampVolume(given.volume) }
    // Both comparisons need the old options, so they stand before the assignment.
    const isNewTarget = isSpeechLanguageChange(options.langPair, change.langPair)
    const isNewVoice = isSpeechVoiceChange(options, change)
    Object.assign(options, change)
    if (persist && isNewVoice) notices.releaseFallback()
    if (persist) settings.save(change)
    // A new target language makes the waiting sentences useless, so they go. A new voice can still
    // speak them, so they are queued afresh. If both change, clearing wins.
    if (isNewTarget) playback.clear()
    else if (isNewVoice) playback.requeue()
    // Last, so that no clip of the old voice or language slips through.
    if (change.playbackDelay !== undefined && settings.delaySeconds.value <= 0) playback.gate.open()
  }

  function toggleTtsEnabled(): boolean {
    setTtsOptions({ enabled: !options.enabled })
    // Needed beside the watcher on isAllowed: while the service speaks, that stays true with the
    // option off, and the watcher wouldn't clear anything.
    if (!options.enabled) playback.clear()
    return options.enabled
  }

  // The value comes from the saved settings, so it isn't written back to them. For a player that
  // doesn't persist it is constantly false and sets nothing off.
  watch(
    () => settings.persists && settings.saved()?.voiceCloneEnabled === true,
    (voiceCloneEnabled) => setTtsOptions({ voiceCloneEnabled }, { persist: false }),
    { flush: 'sync' },
  )

  return { setTtsOptions, toggleTtsEnabled }
}
