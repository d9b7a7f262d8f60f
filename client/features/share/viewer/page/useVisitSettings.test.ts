/*
 * Changes settings while a small component is mounted, then unmounts it to see which changes are
 * undone and which stay.
 */
import { expect, it } from 'vitest'
import { createApp } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { openStores } from '../../testing/stores'
import { useVisitSettings } from './useVisitSettings'

it('undoes a visit’s settings, but not the small picture’s, another window’s or a former account’s voice', () => {
  openStores()
  const settings = useUserConfigStore()
  settings.config.global.voiceClone.hasClone = true
  // A real component is needed, because the settings are restored in its unmount hook.
  const page = createApp({ setup: () => (useVisitSettings(), () => null) })
  page.mount(document.createElement('div'))
  settings.ensureSpeechShareViewerTtsPlaybackConfig().volume = 0.1
  settings.updatePipConfig({ autoEnter: false })
  // The clone existed when the visit began, so restoring everything would wrongly bring it back.
  settings.clearVoiceCloneState()
  settings.setShowChinesePinyin(true)
  page.unmount()
  expect(settings.config.global).toMatchObject({
    speechShareViewerTtsPlayback: { volume: 0.7 },
    pip: { autoEnter: false },
    voiceClone: { hasClone: false },
    showChinesePinyin: true,
  })
})
