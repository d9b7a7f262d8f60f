import { useEventListener } from '@vueuse/core'
import { onUnmounted } from 'vue'
import { pickSharedSettings, type UserConfig, useUserConfigStore } from '@/core/deviceSettings'

/**
 * What a viewer changes on the page lasts for the visit, except the settings of the small picture. What is
 * known of the cloned voice belongs to whoever is signed in by then, and stays too. So does what only another window
 * can have changed.
 */
export function useVisitSettings(): void {
  const userConfig = useUserConfigStore()
  const saved = JSON.stringify(userConfig.config)

  function restore(): void {
    const before = JSON.parse(saved) as UserConfig
    const { global, modeSelections } = userConfig.config
    const { pip, voiceClone, speechShareVoiceCloneEnabled } = global
    Object.assign(
      before.global,
      JSON.parse(JSON.stringify({ pip, voiceClone, speechShareVoiceCloneEnabled })),
      pickSharedSettings(global),
    )
    before.modeSelections.multiTarget.voiceCloneEnabled = modeSelections.multiTarget.voiceCloneEnabled
    userConfig.config = before
  }

  onUnmounted(restore)
  // Most viewers leave by closing the tab.
  useEventListener(window, 'pagehide', restore)
}
