/*
 * Mounts the phone's frame on a simulated iPhone and follows what the diagnostics hold from the
 * first report to the unmounting. Timers are faked, so the debounce of 300 ms can be tested to the
 * millisecond.
 */
import { createPinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { getDiagnosticSuperProperties } from '@/core/diagnostics'
import { NATIVE_FEATURE, versionPort } from '@/core/platform'
import { connectPort } from '@/core/port'
import { createPhone } from '../../../local/phone'
import PhoneFrame from './PhoneFrame.vue'

it('reports the device and the screen once it has settled, and watches the status bar, until it is gone', async () => {
  vi.useFakeTimers()
  const phone = createPhone('ios', [NATIVE_FEATURE.MOBILE_DEVICE_INFO])
  phone.install()
  const running = {
    ...versionPort.running(),
    platform: 'ios',
    nativeCapabilities: phone.rovaraDir.capabilities,
  }
  // The capabilities have to be connected before mounting, since the frame decides by them whether
  // to ask for the device.
  connectPort(versionPort, { running: () => running })
  async function resize(width: number, waitMs: number): Promise<unknown> {
    vi.stubGlobal('innerWidth', width)
    window.dispatchEvent(new Event('resize'))
    await vi.advanceTimersByTimeAsync(waitMs)
    return getDiagnosticSuperProperties().viewport_width
  }

  vi.stubGlobal('innerWidth', 390)
  const app = createApp(PhoneFrame).use(createPinia())
  app.mount(document.createElement('div'))
  // The first report goes out while mounting, before the device has answered, hence the unknown
  // model.
  expect(getDiagnosticSuperProperties()).toMatchObject({
    device_model: 'unknown',
    duo_sidebar_active: 'unknown',
  })
  await vi.advanceTimersByTimeAsync(0)
  // Each resize starts the wait again: 299 ms after 500 and 299 ms after 600 nothing is reported
  // yet and 390 stands. Only the full 300 ms after 844 bring a new width.
  expect([await resize(500, 299), await resize(600, 299), await resize(844, 300)]).toEqual([390, 390, 844])
  expect(getDiagnosticSuperProperties().device_model).toBe('iPhone17,1')
  expect(phone.app.listenerCount()).toBe(1)

  // Unmounts 100 ms into the wait. The width staying at 844 shows that neither this timer nor a
  // later resize still reports.
  await resize(400, 100)
  app.unmount()
  expect([await resize(390, 1000), phone.app.listenerCount()]).toEqual([844, 0])
})
