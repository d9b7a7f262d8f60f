/*
 * Plays pages that claim and give up the rail against a made-up phone shell whose answers the
 * tests release by hand. Each page is an effect scope, and its controls reach the plugin only
 * after a subscription has been awaited, so the tests wait for a call before they settle it.
 * Registrations, published actions and layout are module state that outlives a test, which is why
 * leftover scopes are stopped after each one. The second group feeds single reports in and reads
 * what reaches the computed values and the document.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, ref } from 'vue'
import { versionPort } from '@/core/platform'
import { useOverlayCounter } from '../window/overlays'
import {
  type DuoAction,
  dispatchDuoAction,
  duoControlActions,
  useDuoControls,
  useDuoPageClose,
} from './controls'
import {
  type DuoLayoutState,
  duoControlsOnLeft,
  duoLayoutActive,
  duoUnfoldedPortrait,
  duoWebControlsActive,
  horizontalSizeClass,
  keyboardVisibleHeight,
} from './layout'

/** The phone shell: it answers when told to, and reports when it likes. */
function fakeShell() {
  const listeners = new Set<(report: DuoLayoutState) => void>()
  // Settlers of calls still pending, oldest first, so answers go out in the order in which the
  // calls came.
  const answers: ((report: DuoLayoutState | Error) => void)[] = []
  const plugin = {
    syncDuoControls: vi.fn(
      () =>
        new Promise<DuoLayoutState>((resolve, reject) => {
          answers.push((report) => (report instanceof Error ? reject(report) : resolve(report)))
        }),
    ),
    addListener: async (_event: string, listener: (report: DuoLayoutState) => void) => {
      listeners.add(listener)
      return { remove: () => void listeners.delete(listener) }
    },
  }
  return {
    plugin,
    listeners,
    report: (state: DuoLayoutState) => listeners.forEach((listener) => listener(state)),
    async answer(state: DuoLayoutState | Error) {
      // A sync awaits its subscription before it calls the plugin, so right after a change there
      // may be nothing to settle yet.
      await vi.waitFor(() => expect(answers.length).toBeGreaterThan(0))
      answers.shift()!(state)
      await vi.dynamicImportSettled()
    },
  }
}

const plain = versionPort.running
let shell: ReturnType<typeof fakeShell>
let scopes: EffectScope[]

/**
 * The scope takes the part of a component: stopping it runs the `onScopeDispose` of the hook, as
 * unmounting would.
 */
function page<T>(setUp: () => T): { result: T; leave: () => void } {
  const scope = effectScope()
  scopes.push(scope)
  return { result: scope.run(setUp)!, leave: () => scope.stop() }
}
const action = (id: string, rest: Partial<DuoAction> = {}): DuoAction => ({ id, title: id, ...rest })
const shownActions = (): string[] => duoControlActions.value.map(({ id }) => id)

beforeEach(() => {
  shell = fakeShell()
  scopes = []
  window.Capacitor = {
    isNativePlatform: () => true,
    getPlatform: () => 'ios',
    Plugins: { RovaraDir: shell.plugin },
  }
  versionPort.running = () => ({
    ...plain(),
    platform: 'ios',
    nativeCapabilities: { ios_duo_web_controls: true, ios_adaptive_layout: true },
  })
})
afterEach(() => {
  // Goes first, while the plugin can still be found, because a page that leaves last calls it once
  // more. Scopes that a test has already stopped are not disposed twice.
  for (const scope of scopes) scope.stop()
  delete window.Capacitor
  versionPort.running = plain
})

describe('the rail', () => {
  it('belongs to the latest page and returns to the one below with a new answer of the shell', async () => {
    const chosen: string[] = []
    const below = page(() => useDuoControls([action('start')], (id) => chosen.push(`below ${id}`)))
    await shell.answer({ active: true, centerOffset: -42 })
    expect([below.result.value, duoControlsOnLeft.value, shownActions()]).toEqual([true, true, ['start']])

    const above = page(() =>
      useDuoControls([action('close'), action('stop', { enabled: false })], (id) =>
        chosen.push(`above ${id}`),
      ),
    )
    await shell.answer({ active: true })
    expect(shownActions()).toEqual(['close', 'stop'])
    // Only `close` gets through: `stop` is disabled, and `start` belongs to the page below, whose
    // actions are not published now.
    for (const id of ['close', 'stop', 'start']) dispatchDuoAction(id)
    expect(chosen).toEqual(['above close'])

    // Leaving changes the last registration. The watcher of the page below sees that, publishes
    // its actions again and asks the shell anew, hence one more answer to give.
    above.leave()
    await shell.answer({ active: true })
    dispatchDuoAction('start')
    expect([shownActions(), chosen.at(-1), shell.listeners.size]).toEqual([['start'], 'below start', 1])

    below.leave()
    // The listener is removed in a promise callback, after `leave` has returned.
    await vi.waitFor(() => expect(shell.listeners.size).toBe(0))
    expect([duoLayoutActive.value, shownActions(), document.body.className]).toEqual([false, [], ''])
    expect(shell.plugin.syncDuoControls).toHaveBeenLastCalledWith({ visible: false })
  })

  it('believes a report that comes while the answer is out, and no answer for actions of before', async () => {
    const actions = ref([action('start')])
    page(() => useDuoControls(actions, () => {}))
    await vi.waitFor(() => expect(shell.plugin.syncDuoControls).toHaveBeenCalledTimes(1))
    // The report raises the event count from 0 to 1 while the call remembers 0, so its answer
    // `false` is dropped and the layout stays active.
    shell.report({ active: true })
    await shell.answer({ active: false })
    expect(duoLayoutActive.value).toBe(true)

    actions.value = [action('pause')]
    await vi.waitFor(() => expect(shell.plugin.syncDuoControls).toHaveBeenCalledTimes(2))
    // A change inside the array counts too, as the watcher is deep. Calls two and three are now
    // both out: the next answer settles call two, which is outdated and changes nothing, and the
    // error settles call three, which is current and turns the layout off.
    actions.value.push(action('stop'))
    await vi.waitFor(() => expect(shell.plugin.syncDuoControls).toHaveBeenCalledTimes(3))
    await shell.answer({ active: false })
    expect([duoLayoutActive.value, shownActions()]).toEqual([true, ['pause', 'stop']])
    await shell.answer(new Error('gone'))
    expect(duoLayoutActive.value).toBe(false)
  })

  it('offers to close the page only while nothing covers it', async () => {
    const close = vi.fn()
    const isCovered = ref(false)
    page(() => useDuoPageClose(close))
    page(() => useOverlayCounter(isCovered))
    await shell.answer({ active: true })
    isCovered.value = true
    // Pressed in the same tick, before the empty list is published, so `close` is still in the
    // rail and only the check inside the callback holds it back.
    dispatchDuoAction('close')
    expect(close).not.toHaveBeenCalled()
    await shell.answer({ active: true })
    expect(shownActions()).toEqual([])
    isCovered.value = false
    await shell.answer({ active: true })
    dispatchDuoAction('close')
    expect(close).toHaveBeenCalledOnce()
  })
})

describe('a report of the shell', () => {
  const read = () => ({
    rail: duoWebControlsActive.value,
    unfolded: duoUnfoldedPortrait.value,
    sizeClass: horizontalSizeClass.value,
    keyboard: keyboardVisibleHeight.value,
    classes: document.body.className,
    offset: document.documentElement.style.getPropertyValue('--duo-center-offset'),
  })
  // What an inactive report leaves behind. The offset is written as `0px` then, not removed; each
  // case below names only its differences from this.
  const nothing = {
    rail: false,
    unfolded: false,
    sizeClass: null,
    keyboard: null,
    classes: '',
    offset: '0px',
  }

  // An active layout is not unfolded even with an open hinge, and a keyboard height of 0 is kept.
  // When inactive, the offset of -30 is written as 0, a `partial` hinge counts as open, and size
  // class 3 and the heights -1 and NaN become null.
  it.each<[DuoLayoutState, object]>([
    [
      { active: true, centerOffset: -30, horizontalSizeClass: 2, keyboardVisibleHeight: 0, hinge: 'open' },
      { rail: true, sizeClass: 2, keyboard: 0, classes: 'duo-web-controls duo-web-left', offset: '-30px' },
    ],
    [
      {
        active: false,
        centerOffset: -30,
        hinge: 'partial',
        horizontalSizeClass: 3,
        keyboardVisibleHeight: -1,
      },
      { unfolded: true, classes: 'duo-unfolded-portrait' },
    ],
    [{ active: false, keyboardVisibleHeight: Number.NaN, hinge: 'closed' }, {}],
  ])('%j', async (report, expected) => {
    page(() => useDuoControls([], () => {}))
    await shell.answer(report)
    expect(read()).toEqual({ ...nothing, ...expected })
  })

  it('is not asked for where the page draws no rail', () => {
    versionPort.running = plain
    const { result } = page(() => useDuoControls([action('start')], () => {}))
    // Needs no waiting: without the capability the first sync applies the inactive layout before
    // it reaches an `await`.
    expect([result.value, read()]).toEqual([false, nothing])
    expect(shell.plugin.syncDuoControls).not.toHaveBeenCalled()
  })
})
