/*
 * Mounts the pause overlay over a mocked task and host store, and checks when it shows and what it
 * says about the automatic end. The ui store is the real one, shared through the active Pinia.
 */
import { getActivePinia } from 'pinia'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { useUiStore } from '@/core/ui'
import { openStores } from '../testing/stores'
import SpeechSharePauseOverlay from './SpeechSharePauseOverlay.vue'

vi.mock('@/realtime/task', () => ({
  useTransRecordStore: () => ({ taskStatus: 'paused', staysPaused: true }),
}))
/**
 * A plain object without reactivity, so a test sets the session before it mounts the overlay.
 */
const host = vi.hoisted(() => ({
  speechShareModeEnabled: true,
  isSpeechLive: true,
  session: null as object | null,
}))
vi.mock('./store', () => ({ useSpeechShareHostStore: () => host }))

/**
 * Needs openStores first, because the app takes the Pinia that is active by then.
 */
function show(): void {
  const app = createApp(SpeechSharePauseOverlay).use(getActivePinia()!)
  app.mount(document.body.appendChild(document.createElement('div')))
  // Otherwise the overlay would stay in the document and the next test's query could find it.
  onTestFinished(() => app.unmount())
}

it('leaves the first word to the notice that says why the task had to pause', async () => {
  openStores()
  const ui = useUiStore()
  ui.showAudioConflictModal = true
  show()
  const isShown = async (): Promise<boolean> => {
    // Vue changes the DOM only after the tick.
    await nextTick()
    return document.querySelector('.pause-overlay') !== null
  }
  expect(await isShown()).toBe(false)
  ui.showAudioConflictModal = false
  expect(await isShown()).toBe(true)
})

it.each([
  ['active', true],
  // Only the presenter's newest share is told with its end.
  ['suspended', false],
])('waits for the end of a share that the service calls %s: %s', async (status, isAwaited) => {
  openStores()
  host.session = { status }
  show()
  await nextTick()
  const text = document.querySelector('.pause-overlay')?.textContent
  expect(text).toContain('Task paused')
  expect(text?.includes('Getting the automatic end time')).toBe(isAwaited)
})
