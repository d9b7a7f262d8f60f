/*
 * Mounts the title bar in a real browser against fake desktop shells, and checks what it draws,
 * which buttons it offers and what it asks of the shell. `shellOf` makes a shell that leaves the
 * title bar to the page, and `open` puts a shell on `window`, builds a fresh router and waits for
 * the component to settle. `stage` and `router` are shared, so the helpers speak of the latest
 * `open`. Ports, sources and scopes that a test registers are released through `onTestFinished`.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { effectScope, h, nextTick, ref } from 'vue'
import { createMemoryHistory, createRouter, type Router } from 'vue-router'
import type { DesktopApi } from '@shared/desktopApi'
import { askBeforeLeaving } from '@/core/leaving'
import { meetingPort } from '@/core/meeting'
import { connectPort } from '@/core/port'
import { RouteName } from '@/core/routes'
import { useUiStore } from '@/core/ui'
import { registerViewerPipSource } from '@/features/floating'
import { TOAST_TOP_OFFSET } from '@/kit'
import { toast } from '@/kit/toast'
import { painted, put, type Stage, still } from '@/kit/testing/stage'
import TitleBarOverlay from './TitleBarOverlay.vue'

/**
 * The component also leaves classes and variables outside its own element, here on the root and on
 * the body.
 */
const root = document.documentElement
const blank = { render: () => null }
let stage: Stage | undefined
let router: Router

/**
 * Naming a capability grants it: `desktop_mac_pip` becomes `{ desktop_mac_pip: true }`.
 */
const systemInfo = (platform: string, ...capabilities: string[]) =>
  ({
    platform,
    nativeCapabilities: Object.fromEntries(capabilities.map((name) => [name, true])),
  }) as Awaited<ReturnType<NonNullable<DesktopApi['getSystemInfo']>>>

/**
 * The shell has to be in place before the mount, so that the component finds it when it looks.
 * Leaving `api` out stands for a browser.
 */
async function open(api?: DesktopApi, path = '/global'): Promise<void> {
  window.desktopAPI = api
  router = createRouter({
    history: createMemoryHistory(),
    routes: [
      { path: '/:region', name: 'home', component: blank },
      { path: '/:region/usage', name: 'usage', component: blank },
      { path: '/:region/call/:callCode', name: RouteName.CALL_LINK_GUEST, component: blank },
    ],
  })
  await router.push(path)
  stage = put(() => h(TitleBarOverlay), [router])
  // This class comes with or without a bar, so it can be awaited in every case. Only where the
  // root has its class too must a bar follow.
  await vi.waitFor(() => expect(document.body.classList).toContain('desktop-title-bar-mode'))
  if (root.classList.contains('has-title-bar-overlay')) {
    await vi.waitFor(() => expect(document.querySelector('.title-bar')).not.toBeNull())
  }
}
/**
 * `more` is spread last, so a test can replace either of the two answers.
 */
const shellOf = (platform: string, more: DesktopApi = {}): DesktopApi => ({
  getSystemInfo: async () => systemInfo(platform),
  getFeatureFlags: async () => ({ supportsTitleBarOverlay: true }),
  ...more,
})
/**
 * In document order, by accessible label, or by visible text where a button has no label.
 */
const buttons = (): string[] =>
  [...document.querySelectorAll('.title-bar button')].map(
    (one) => one.getAttribute('aria-label') ?? one.textContent!.trim(),
  )
const button = (name: string): HTMLElement => document.querySelector(`.title-bar [aria-label="${name}"]`)!
const variable = (name: string): string => root.style.getPropertyValue(name)

// Undoes the narrow widths that the caption's test leaves behind.
beforeEach(() => page.viewport(1200, 800))
afterEach(() => {
  stage?.clear()
  stage = undefined
  delete window.desktopAPI
  vi.restoreAllMocks()
})

describe('the title bar is drawn', () => {
  // Toasts start 8 pixels below the bar: 36 gives 44, and 32 gives 40. Without a bar the height is
  // still written, as 0px, while the toast offset stays unset.
  it.each<[string, DesktopApi | undefined, { height: string; toasts: string; bar: number }]>([
    ['on macOS', shellOf('darwin'), { height: '36px', toasts: '44px', bar: 36 }],
    ['on Windows', shellOf('win32'), { height: '32px', toasts: '40px', bar: 32 }],
    ['not in a browser', undefined, { height: '0px', toasts: '', bar: 0 }],
    [
      'not by a shell that has one itself',
      { getSystemInfo: async () => systemInfo('darwin') },
      { height: '0px', toasts: '', bar: 0 },
    ],
    [
      'not without an answer of the shell',
      shellOf('darwin', { getFeatureFlags: async () => Promise.reject(new Error('busy')) }),
      { height: '0px', toasts: '', bar: 0 },
    ],
  ])('%s', async (_where, api, expected) => {
    await open(api)
    expect({
      height: variable('--desktop-title-bar-height'),
      toasts: variable(TOAST_TOP_OFFSET),
      bar: document.querySelector('.title-bar')?.clientHeight ?? 0,
    }).toEqual(expected)
    // Cleared here and not in `afterEach`, to see that the component takes its variables and
    // classes away with it.
    stage!.clear()
    stage = undefined
    expect([
      variable('--desktop-title-bar-height'),
      variable(TOAST_TOP_OFFSET),
      document.body.className,
    ]).toEqual(['', '', ''])
  })
})

// In a drag region the system takes the mouse for moving the window, so a button has to be
// excluded to receive clicks.
it('moves the window, its controls do not', async () => {
  await open(shellOf('darwin'))
  const region = (selector: string): string =>
    getComputedStyle(document.querySelector(selector)!).getPropertyValue('-webkit-app-region')
  expect([region('.title-bar'), region('.title-bar button')]).toEqual(['drag', 'no-drag'])
})

// The home page has no Back button. From `/global/usage` it leads to `/global`, so the region is
// kept.
it('leads back to the home page of the region from every other page', async () => {
  await open(shellOf('darwin'))
  expect(buttons()).toEqual(['Refresh'])
  await router.push('/global/usage')
  await nextTick()
  button('Back').click()
  await vi.waitFor(() => expect(router.currentRoute.value.fullPath).toBe('/global'))
})

it('reloads the page, and shows the pin as the shell answers', async () => {
  // Answers with the wish itself, so the wish for true is confirmed, while the wish for false
  // comes back as false and counts as refused. That is why the pin reads true after both presses,
  // although the shell was asked for true and then for false.
  const setAlwaysOnTop = vi.fn(async (wanted: boolean) => wanted)
  const windowReload = vi.fn(async () => {})
  await open(shellOf('darwin', { getAlwaysOnTop: async () => false, setAlwaysOnTop, windowReload }))
  const pin = button('Toggle always on top')
  const press = async (): Promise<string | null> => {
    pin.click()
    await painted()
    return pin.getAttribute('aria-pressed')
  }
  expect([await press(), await press()]).toEqual(['true', 'true'])
  expect(setAlwaysOnTop.mock.calls).toEqual([[true], [false]])
  button('Refresh').click()
  await vi.waitFor(() => expect(windowReload).toHaveBeenCalledOnce())
})

it('stays on a press on Refresh until the person gives up what would go with the page', async () => {
  const windowReload = vi.fn(async () => {})
  // One answer for each press: the first stays, the second gives up.
  const answers = [false, true]
  // The question is registered within a scope, which is stopped at the end so that it doesn't
  // outlast this test.
  const meeting = effectScope()
  onTestFinished(() => meeting.stop())
  meeting.run(() => askBeforeLeaving(() => answers.shift()!))
  await open(shellOf('darwin', { windowReload }))
  button('Refresh').click()
  await painted()
  expect(windowReload).not.toHaveBeenCalled()
  button('Refresh').click()
  await vi.waitFor(() => expect(windowReload).toHaveBeenCalledOnce())
})

// This shell has no method for installing an update, so the press has to end in the message, with
// the button enabled again.
it('says when a downloaded update could not be installed, and offers it again', async () => {
  const error = vi.spyOn(toast, 'error').mockReturnValue({ close: () => {} })
  await open(shellOf('darwin'))
  useUiStore().showShellUpdateButton = true
  await nextTick()
  const update = document.querySelector<HTMLButtonElement>('.title-bar-update')!
  update.click()
  await vi.waitFor(() => expect(error).toHaveBeenCalledWith('Update failed, please try again later'))
  await painted()
  expect([update.disabled, buttons()[0]]).toEqual([false, 'Update'])
})

// Two things hold the update back: a meeting that the port reports, and the page of a call's
// guest, where the button is missing although the port reports none.
it('offers a downloaded update only when the meeting is over', async () => {
  const isInMeeting = ref(true)
  // `connectPort` returns the function that undoes the connection.
  onTestFinished(connectPort(meetingPort, { isInMeeting: () => isInMeeting.value }))
  await open(shellOf('darwin'))
  useUiStore().showShellUpdateButton = true
  await nextTick()
  expect(buttons()).not.toContain('Update')
  isInMeeting.value = false
  await nextTick()
  expect(buttons()).toContain('Update')
  await router.push('/global/call/abc')
  await nextTick()
  expect(buttons()).not.toContain('Update')
})

describe('the caption on Windows', () => {
  it('goes when the controls come too near, and comes back', async () => {
    await open(shellOf('win32'), '/global/usage')
    const isSeen = async (width: number): Promise<boolean> => {
      await page.viewport(width, 600)
      await painted()
      // The caption is hidden by `visibility` and stays in the document, so it is found at the
      // narrow width too.
      return getComputedStyle(document.querySelector('.title-bar-caption')!).visibility === 'visible'
    }
    // Wide, narrow and wide again: the last step shows that hiding isn't final.
    expect([await isSeen(900), await isSeen(420), await isSeen(900)]).toEqual([true, false, true])
  })
})

describe('the floating window', () => {
  it('is offered only where the shell has one, and opens only while there is something to show', async () => {
    const openMacPipWindow = vi.fn(async () => true)
    const active = ref(false)
    // A source is registered but not active, so the window is offered with nothing to show yet.
    onTestFinished(registerViewerPipSource({ active, entries: [] }))
    const withFloating = shellOf('darwin', {
      getSystemInfo: async () => systemInfo('darwin', 'desktop_mac_pip'),
      openMacPipWindow,
    })
    await open(shellOf('darwin'))
    expect(buttons()).toEqual(['Refresh'])
    // `open` overwrites `stage`, so the first mount must go before, or two title bars would stand
    // on the page.
    stage!.clear()
    await open(withFloating)
    expect(buttons()).toEqual(['PiP Settings', 'PiP', 'Refresh'])

    const hint = document.querySelector<HTMLElement>('.title-bar [role=tooltip]')!
    await userEvent.hover(button('PiP'))
    // The button takes the click but opens nothing; the hint tells why.
    button('PiP').click()
    await still()
    expect([hint.checkVisibility(), hint.textContent, openMacPipWindow.mock.calls.length]).toEqual([
      true,
      'Start translation to enable floating captions',
      0,
    ])
    active.value = true
    await nextTick()
    // The hint goes although the pointer hasn't moved, because there is something to show now.
    expect([hint.checkVisibility(), button('PiP').title]).toEqual([false, 'Open PiP window'])
    button('PiP').click()
    await painted()
    // One call after two clicks, as the first came while the source was inactive.
    expect([openMacPipWindow.mock.calls.length, button('PiP').title]).toEqual([1, 'Close PiP window'])
  })
})
