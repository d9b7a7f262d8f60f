/** What is saved of a panel's speech. Speed, provider, buffer size and language pair never are. */
import type { PanelIndex, PanelTtsConfig, UserConfig } from '@/core/deviceSettings'

/**
 * Replaces the panel's whole `tts` object, so a field that is not listed here is dropped even when
 * `saved` or `change` holds it. `??` takes false, 0 and an empty string as real changes; only
 * undefined or null keeps the saved value.
 */
export function savePanelTts(config: UserConfig, panel: PanelIndex, change: Partial<PanelTtsConfig>): void {
  const saved = config.panels[panel].tts
  config.panels[panel].tts = {
    enabled: change.enabled ?? saved.enabled,
    volume: change.volume ?? saved.volume,
    voice: change.voice ?? saved.voice,
    voiceSelectionSource:
      change.voiceSelectionSource ?? saved.voiceSelectionSource ?? (saved.voice ? 'legacy' : 'default'),
    voiceResolvedFrom:
      change.voiceResolvedFrom ?? saved.voiceResolvedFrom ?? (saved.voice ? 'persisted' : 'default'),
    playbackDelay: change.playbackDelay ?? saved.playbackDelay,
    voiceCloneEnabled: change.voiceCloneEnabled ?? saved.voiceCloneEnabled,
  }
}
