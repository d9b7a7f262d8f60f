/*
 * Drives the phone's back button through a faked app plugin and checks where each press goes: to
 * settings, into the browser history, or out of the app. The fake has to be on window.Capacitor
 * before the composable runs, because it looks the plugin up just once. It runs in an effect
 * scope, and stopping that scope must take the listener away.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { FakePlugin } from '../../../../local/phone'
import { toast } from '@/kit/toast'
import { connectPort } from '@/core/port'
import { settingsPort } from '../ports'
import { useBackButton } from './useBackButton'

class FakeApp extends FakePlugin<{ backButton: { canGoBack: boolean } }> {
  exitApp = vi.fn<() => Promise<void>>(async () => {})
}

let app: FakeApp
let page: EffectScope
const back = vi.spyOn(history, 'back').mockImplementation(() => {})
const info = vi.spyOn(toast, 'info').mockReturnValue({ close: () => {} })

beforeEach(() => {
  vi.useFakeTimers()
  app = new FakeApp()
  window.Capacitor = { isNativePlatform: () => true, getPlatform: () => 'android', Plugins: { App: app } }
  page = effectScope()
  page.run(useBackButton)
})
afterEach(() => {
  page.stop()
  delete window.Capacitor
  connectPort(settingsPort, { back: () => false })
  vi.useRealTimers()
})

it('goes back through settings and pages, and leaves the app only by a second press', async () => {
  await vi.advanceTimersByTimeAsync(0)
  const press = (canGoBack = false): void => app.emit('backButton', { canGoBack })
  connectPort(settingsPort, { back: () => true })
  press(true)
  expect(back).not.toHaveBeenCalled()
  connectPort(settingsPort, { back: () => false })
  press(true)
  expect(back).toHaveBeenCalledOnce()

  press()
  // The first press arms the exit for 2000 ms. After 2001 ms the next press counts as a first one
  // again, hence two toasts and no exit.
  vi.advanceTimersByTime(2001)
  press()
  expect([info.mock.calls.length, app.exitApp.mock.calls.length]).toEqual([2, 0])
  press()
  expect(app.exitApp).toHaveBeenCalledOnce()

  page.stop()
  await vi.advanceTimersByTimeAsync(0)
  expect(app.listenerCount()).toBe(0)
})
