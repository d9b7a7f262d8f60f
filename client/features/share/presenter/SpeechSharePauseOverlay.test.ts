import { getActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { useUiStore } from '@/core/ui'
import { openStores } from '../testing/stores'
import SpeechSharePauseOverlay from './SpeechSharePauseOverlay.vue'

vi.mock('@/realtime/task', () => ({
  useTransRecordStore: () => ({ taskStatus: 'paused', staysPaused: true }),
}))
vi.mock('./store', () => ({
  useSpeechShareHostStore: () => ({ speechShareModeEnabled: true, isSpeechLive: true, session: null }),
}))

it('leaves the first word to the notice that says why the task had to pause', async () => {
  openStores()
  const ui = useUiStore()
  ui.showAudioConflictModal = true
  const app = createApp(SpeechSharePauseOverlay).use(getActivePinia()!)
  app.mount(document.body.appendChild(document.createElement('div')))
  onTestFinished(() => app.unmount())
  const isShown = async (): Promise<boolean> => {
    await nextTick()
    return document.querySelector('.pause-overlay') !== null
  }
  expect(await isShown()).toBe(false)
  ui.showAudioConflictModal = false
  expect(await isShown()).toBe(true)
})
