/*
 * Opens three pages in turn that all want the native bar, and checks who hears its buttons and
 * what the shell shows. The mocked plugin collects each page's listener and notes a bar once it is
 * ready or hidden. Each page runs in its own effect scope, so stopping the scope stands for
 * leaving the page.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope, reactive } from 'vue'
import { useDuoSettingsActions } from './useDuoSettingsActions'

const shell = vi.hoisted(() => ({ shown: [] as string[], listeners: [] as ((event: object) => void)[] }))
vi.mock('../duo/layout', () => ({ duoLayoutActive: { value: true }, duoUnfoldedPortrait: { value: false } }))
vi.mock('@/core/platform', async (original) => ({
  ...(await original<object>()),
  isNativeFeatureSupported: () => true,
  phonePlugin: () => ({
    addListener: async (_event: string, listener: (event: object) => void) => {
      shell.listeners.push(listener)
      return { remove() {} }
    },
    syncDuoSettingsActions: async (bar: { closeTitle: string; visible: boolean; ready: boolean }) => {
      // A visible bar is sent twice, first with `ready` false; noting the second alone gives one
      // entry per page.
      if (bar.ready || !bar.visible) shell.shown.push(bar.visible ? bar.closeTitle : 'hidden')
      return { active: true, supportsBack: false }
    },
  }),
}))
afterEach(() => vi.useRealTimers())

it('gives the bar to the newest page, and leaves its own buttons to a page that needs more', async () => {
  vi.useFakeTimers()
  Object.assign(document, { getAnimations: () => [] })
  const heard: string[] = []
  async function openPage(closeTitle: string, back = false) {
    const config = reactive({ visible: true, back, backTitle: '', scan: false, scanTitle: '', closeTitle })
    const scope = effectScope()
    const bar = scope.run(() => useDuoSettingsActions(config, () => heard.push(closeTitle)))!
    // Lets the promises and the two awaited frames run out before the caller goes on.
    await vi.runAllTimersAsync()
    return { config, scope, ...bar }
  }
  // Every page has its own listener, so a press reaches them all.
  const pressClose = (): void => shell.listeners.forEach((listener) => listener({ action: 'close' }))

  const first = await openPage('first')
  await openPage('second')
  // The first page no longer owns the bar, so this must not hide the second's: no 'hidden' follows
  // 'second' below.
  first.config.visible = false
  await vi.runAllTimersAsync()
  pressClose()
  const third = await openPage('third', true)
  pressClose()
  // The third page wants Back, which this shell doesn't support, so it isn't active and ignores
  // the press. The second doesn't hear it either, as it has lost the bar.
  expect([heard, third.active.value, third.suppressWebClose.value]).toEqual([['second'], false, false])
  third.scope.stop()
  expect(shell.shown).toEqual(['first', 'second', 'third', 'hidden'])
})
