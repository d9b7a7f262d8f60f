import { expect, it } from 'vitest'
import { createApp } from 'vue'
import { useUserConfigStore } from '@/core/deviceSettings'
import { openStores } from '../../testing/stores'
import { useVisitSettings } from './useVisitSettings'

it('undoes a visit’s settings, but brings back neither the small picture’s nor a former account’s voice', () => {
  openStores()
  const settings = useUserConfigStore()
  settings.config.global.voiceClone.hasClone = true
  const page = createApp({ setup: () => (useVisitSettings(), () => null) })
  page.mount(document.createElement('div'))
  settings.ensureSpeechShareViewerTtsPlaybackConfig().volume = 0.1
  settings.updatePipConfig({ autoEnter: false })
  settings.clearVoiceCloneState()
  page.unmount()
  expect(settings.config.global).toMatchObject({
    speechShareViewerTtsPlayback: { volume: 0.7 },
    pip: { autoEnter: false },
    voiceClone: { hasClone: false },
  })
})
