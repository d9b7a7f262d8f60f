/*
 * Runs watchNetworkStatus against a stubbed navigator with window events, and then against a fake
 * phone plugin placed on window.Capacitor. Both tests compare the exact list of reported changes
 * and check that nothing is reported after the stop. The second also goes through the phone's
 * start and stop sequence, which is asynchronous and can be overtaken by the stop.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { NATIVE_FEATURE } from '@/core/platform'
import type { NetworkChange } from './networkRecovery'
import { watchNetworkStatus } from './networkStatus'

// The tests replace globals and set window.Capacitor by hand; left in place, it could make a later
// test pass for an app.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  delete window.Capacitor
})

it('tells of the network as the browser sees it, until stopped', () => {
  const connection = Object.assign(new EventTarget(), { type: 'wifi' })
  vi.stubGlobal('navigator', { onLine: true, connection, userAgent: '' })
  const changes: NetworkChange[] = []
  const stop = watchNetworkStatus((change) => changes.push(change))
  const changeTo = (type: string): void => {
    connection.type = type
    connection.dispatchEvent(new Event('change'))
  }
  window.dispatchEvent(new Event('offline'))
  window.dispatchEvent(new Event('online'))
  // The first two report nothing: 'wifi' is the type already known and an empty type tells
  // nothing. 'cellular' counts as connected; 'none' does not, although onLine stays true here.
  for (const type of ['wifi', '', 'cellular', 'none']) changeTo(type)
  stop()
  window.dispatchEvent(new Event('online'))
  changeTo('wifi')
  expect(changes).toEqual([
    { connected: false, source: 'browser_offline' },
    { connected: true, source: 'browser_online' },
    { connected: true, source: 'browser_type' },
    { connected: false, source: 'browser_type' },
  ])
})

it('follows the phone, and lets go of it also when stopped while it was getting ready', async () => {
  let say: (status: object) => void = () => undefined
  let isReady: () => void = () => undefined
  const remove = vi.fn()
  const plugin = {
    getNativeCapabilities: async () => ({ [NATIVE_FEATURE.RUNTIME_NETWORK_EVENTS]: true }),
    addListener: vi.fn(async (_name: string, listener: typeof say) => {
      say = listener
      return { remove }
    }),
    startNetworkMonitoring: vi.fn(() => new Promise<void>((resolve) => (isReady = resolve))),
    stopNetworkMonitoring: vi.fn(async () => undefined),
  }
  window.Capacitor = {
    isNativePlatform: () => true,
    getPlatform: () => 'android',
    Plugins: { RovaraDir: plugin },
  }
  const onChange = vi.fn()
  const stop = watchNetworkStatus(onChange)
  // The phone part is loaded by a dynamic import and asks for capabilities first, so the start
  // comes some turns later.
  await vi.waitFor(() => expect(plugin.startNetworkMonitoring).toHaveBeenCalled())
  // Of the three messages one is reported: the first only gives the initial state, and the last
  // comes after the stop.
  say({ connected: true, initial: true })
  say({ connected: false })
  stop()
  say({ connected: true })
  expect(onChange.mock.calls).toEqual([[{ connected: false, source: 'native' }]])
  // The start has not finished, so the monitoring can't be ended yet. Once it has, both the
  // monitoring and the listener must go, once each.
  expect(plugin.stopNetworkMonitoring).not.toHaveBeenCalled()

  isReady()
  await vi.waitFor(() => expect(remove).toHaveBeenCalledOnce())
  expect(plugin.stopNetworkMonitoring).toHaveBeenCalledOnce()
})
