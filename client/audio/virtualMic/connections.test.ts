/*
 * Checks how the Windows relay, the macOS device and the failure reports behave, by comparing the
 * calls that a fake shell recorded and the events that a replaced diagnostics function collected.
 * Failures are queued in the shell as messages before a connection is asked for. Time is faked, so
 * the waits between attempts pass only as a test advances the clock.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { createMacConnection } from './macConnection'
import { createVirtualMicReports } from './reports'
import { type FakeShell, installFakeShell, READY_DRIVER } from './testing/fakeShell'
import { createWindowsRelay } from './windowsRelay'

/**
 * Hoisted because Vitest lifts `vi.mock` above the imports, and the replaced function needs this
 * object.
 */
const monitoring = vi.hoisted(() => ({ isUp: true, events: [] as [string, Record<string, unknown>][] }))
vi.mock(import('@/core/diagnostics'), async (original) => ({
  ...(await original()),
  trackArmsCustomEvent(name, properties) {
    // While monitoring is down the event is dropped and the answer is false, which tells the
    // reporter that it wasn't taken.
    if (monitoring.isUp) monitoring.events.push([name, properties])
    return monitoring.isUp
  },
}))

let shell: FakeShell
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  Object.assign(monitoring, { isUp: true, events: [] })
  // A new Pinia for each test, so a flag switched off in one doesn't reach the next.
  setActivePinia(createPinia())
})
afterEach(() => {
  shell?.remove()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe('the relay of Windows', () => {
  const choice = { virtualMicEnabled: true, virtualMicMode: 'windows-system' as const }
  let ensure: ReturnType<typeof createWindowsRelay>['ensureWindowsSystemVirtualMicRelay']
  beforeEach(() => {
    shell = installFakeShell('win32')
    Object.assign(shell.windows, READY_DRIVER)
    choice.virtualMicEnabled = true
    ensure = createWindowsRelay().ensureWindowsSystemVirtualMicRelay
  })
  // Longer than all waits of one round together: 0 + 1200 + 5000 = 6200 ms.
  const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(10_000)

  // The two who ask at once share one 'read' and 'on'; the third finds the relay running and adds
  // just a 'read'.
  it('starts once for many who ask, and asks the service for its switch once a minute', async () => {
    const refresh = vi.spyOn(useClientFeatureFlagsStore(), 'refreshWindowsVirtualMicSwitch')
    await Promise.all([ensure(choice), ensure(() => choice)])
    await ensure(choice)
    expect(shell.calls).toEqual(['read', 'on', 'read'])
    expect(refresh).toHaveBeenCalledOnce()
  })

  // Two rounds of three failed starts make six 'on' calls, yet one event, since both rounds end
  // with the same error code.
  it('is tried three times, and its failure reported once', async () => {
    for (const _ of [1, 2]) {
      shell.failures.push('start timeout', 'start timeout', 'start timeout')
      void ensure(choice)
      await settle()
    }
    expect(shell.calls.filter((call) => call === 'on')).toHaveLength(6)
    expect(monitoring.events).toEqual([
      ['windows_virtual_mic_relay_failed', expect.objectContaining({ error_code: 'relay_start_timeout' })],
    ])
  })

  it('stays off when the user switches it off while it starts', async () => {
    const { setWindowsVirtualMicEnabled } = shell.api
    // Changes the choice in the middle of the start, after the relay has read it as on. The
    // closing 'off' shows that it's looked at again afterwards.
    shell.api.setWindowsVirtualMicEnabled = async (enabled) => {
      choice.virtualMicEnabled = false
      return await setWindowsVirtualMicEnabled!(enabled)
    }
    await ensure(choice)
    expect(shell.calls).toEqual(['read', 'on', 'off'])
  })

  it('is stopped once when the service takes it out of use, and comes back with it', async () => {
    const flags = useClientFeatureFlagsStore()
    flags.windowsVirtualMicAvailable = false
    await ensure(choice)
    await ensure(choice)
    expect(shell.calls).toEqual(['off'])
    flags.windowsVirtualMicAvailable = true
    await ensure(choice)
    expect(shell.calls).toEqual(['off', 'read', 'on'])
  })
})

describe('the device of macOS', () => {
  const choice = { virtualMicEnabled: true, virtualMicMode: 'macos-system' as const }
  let ensure: ReturnType<typeof createMacConnection>
  beforeEach(() => {
    shell = installFakeShell('darwin')
    ensure = createMacConnection()
  })

  it('is left alone while it stands, but built anew at the start of the client', async () => {
    shell.mac.nativeHelperReady = true
    await ensure(choice)
    expect(shell.calls).toEqual(['read'])
    // Both ask at the same moment, one with a forced restart and one without; the single 'on'
    // shows that they don't build the device twice.
    await Promise.all([ensure(choice), ensure(choice, { forceRestart: true })])
    expect(shell.calls.filter((call) => call === 'on')).toHaveLength(1)
  })

  it('is tried again while the client has made no sound', async () => {
    shell.failures.push('No active Core Audio process object found')
    void ensure(choice)
    // Just enough for the second attempt, which waits 1200 ms; the third would need 5000 more.
    await vi.advanceTimersByTimeAsync(1200)
    expect(shell.calls).toEqual(['read', 'on', 'read', 'on'])
    expect(shell.mac.nativeHelperReady).toBe(true)
  })
})

it('reports each failure once, at most five, and again only what monitoring did not take', () => {
  const { reportWindowsVirtualMicRelayFailure: report } = createVirtualMicReports()
  monitoring.isUp = false
  report(new Error('start timeout'), null)
  monitoring.isUp = true
  // The first 'start timeout' was refused while monitoring was down, so it's still reported here;
  // its repetition is not. That makes four events from five messages.
  for (const message of ['start timeout', 'start timeout', 'exited', 'odd', 'protocol mismatch']) {
    report(new Error(message), null)
  }
  // Two different codes, but only the first still fits: it's the fifth event, and the second would
  // be the sixth.
  for (const number of [1, 2]) report(`failed to open relay interface, win32 error ${number}`, null)
  expect(monitoring.events.map(([, { error_code }]) => error_code)).toEqual([
    'relay_start_timeout',
    'relay_exited',
    'unknown',
    'relay_protocol_mismatch',
    'relay_open_failed_1',
  ])
})
