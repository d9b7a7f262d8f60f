/*
 * Runs the card of the virtual microphone against a fake desktop shell and checks its label, its
 * action and its guide together. Each test calls show, which installs the shell before the card is
 * created and refreshed. The shell's state and queued failures then steer the steps, while its
 * recorded calls and the collected analytics events show what was done. The card lives in an
 * effect scope that is stopped after the test, which also ends the guide's repeated refresh.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope } from 'vue'
import { toast } from '@/kit/toast'
import { useClientFeatureFlagsStore } from '@/core/flags'
import { type FakeShell, installFakeShell, READY_DRIVER } from '../virtualMic/testing/fakeShell'
import { useVirtualMicCard, type VirtualMicCard } from './useVirtualMicCard'

const analytics = vi.hoisted(() => ({ events: [] as unknown[] }))
vi.mock(import('@/core/analytics'), async (original) => ({
  ...(await original()),
  // push returns the new length, at least 1, so the mock answers true.
  trackAnalyticsEvent: (_name, properties) => analytics.events.push(properties) > 0,
}))

let shell: FakeShell
let scope: EffectScope
let card: VirtualMicCard
const close = vi.fn<() => void>()

async function show(platform: 'darwin' | 'win32'): Promise<void> {
  shell = installFakeShell(platform)
  card = scope.run(() => useVirtualMicCard(close))!
  await card.refresh()
}
const seen = () => [card.actionLabel.value, card.hasAction.value, card.isGuideOpen.value]

beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
  scope = effectScope()
  close.mockClear()
  analytics.events = []
  for (const type of ['success', 'info', 'warning', 'error'] as const) {
    vi.spyOn(toast, type).mockReturnValue({ close() {} })
  }
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  scope.stop()
  shell.remove()
  vi.restoreAllMocks()
})

it('on macOS is switched on by one press, which also shows what comes next', async () => {
  await show('darwin')
  expect(seen()).toEqual(['Active', true, false])
  // The second call starts while the first is still waiting and is dropped by the card's flag,
  // hence one close and one "on" below.
  await Promise.all([card.act(), card.act()])
  expect(seen()).toEqual(['Activated', false, true])
  expect([close.mock.calls.length, shell.calls.filter((call) => call === 'on').length]).toEqual([1, 1])
  await card.confirmGuide()
  expect(card.isGuideOpen.value).toBe(false)
})

it('on macOS the confirmed guide stays until the microphone works', async () => {
  await show('darwin')
  await card.openGuide()
  // One queued failure spoils the first confirmation alone, so the second one succeeds and closes
  // the guide.
  shell.failures.push('The tap was refused')
  await card.confirmGuide()
  expect(seen()).toEqual(['Active', true, true])
  await card.confirmGuide()
  expect(seen()).toEqual(['Activated', false, false])
})

it('on Windows leads from the install to the switch, or to the cable of somebody else', async () => {
  await show('win32')
  expect(seen()).toEqual(['Install', true, false])
  Object.assign(shell.windows, READY_DRIVER)
  await card.refresh()
  expect(seen()).toEqual(['Turn on', true, false])
  await card.press()
  expect(seen()).toEqual(['Turn off', true, false])
  await card.openGuide('manual_entry')
  // Closed by hand, so that an open guide further down can only come from act.
  card.isGuideOpen.value = false

  // Without the flag the Windows section is gone though the shell is still win32: the label turns
  // to "View" and the report's source to legacy_shell.
  useClientFeatureFlagsStore().windowsVirtualMicAvailable = false
  expect(seen()).toEqual(['View', true, false])
  await card.act()
  expect(card.isGuideOpen.value).toBe(true)
  expect(analytics.events).toEqual([
    { platform: 'windows', source: 'manual_entry', fallback_reason: null },
    { platform: 'windows', source: 'legacy_shell', fallback_reason: null },
  ])
})
