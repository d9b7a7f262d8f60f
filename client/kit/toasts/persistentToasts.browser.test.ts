/*
 * Checks in a real page where toasts stand, both those of Element Plus and the persistent ones,
 * since they share one stack. Each test puts up controls, dialogs or texts, waits with `still`
 * until nothing moves, and compares the measured tops. One-line toasts here are 40 px high with a
 * gap of 8 px, so neighbours stand 48 px apart. The last tests cover a persistent toast's button
 * and the loading cover's part in `hasOpenOverlay`.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { h, ref } from 'vue'
import { useUiStore } from '@/core/ui'
import BaseDialog from '../dialog/BaseDialog.vue'
import { painted, put, type Stage, still } from '../testing/stage'
import { hasOpenOverlay } from '../window/overlays'
import GlobalLoading from './GlobalLoading.vue'
import PersistentToastHost from './PersistentToastHost.vue'
import { TOAST_TOP_OFFSET, usePersistentToast } from './persistentToasts'
import { closeToasts, toast } from '../toast'

/**
 * One registry serves the whole module, so whatever a test leaves in it would reach the next one.
 */
const registry = usePersistentToast()
const root = document.documentElement
/**
 * With a duration of 0 the kit never closes a toast by itself, which would shift the stack during
 * a test.
 */
const lasting = { duration: 0 }
let stage: Stage

/** Text, distance from the top and height of every toast, from the top down. */
function stack(): [string, number, number][] {
  // The page's order of elements says nothing about the order on screen, hence the sorting by top.
  return [...document.querySelectorAll('.el-message, .persistent-toast')]
    .map((one): [string, number, number] => {
      const { top, height } = one.getBoundingClientRect()
      return [one.textContent!.trim(), Math.round(top), Math.round(height)]
    })
    .sort((a, b) => a[1] - b[1])
}
/**
 * Keyed by text, so toasts within a test need different texts.
 */
const tops = (): Record<string, number> => Object.fromEntries(stack().map(([text, top]) => [text, top]))

beforeEach(() => {
  stage = put(() => h(PersistentToastHost))
})
afterEach(async () => {
  registry.closeAll()
  closeToasts()
  // Lets the closing toasts finish leaving while their host is still mounted.
  await still()
  stage.clear()
  root.removeAttribute('style')
})

describe('all toasts', () => {
  // The first toast would stand at 20 + 16 = 36, but the upper header reaches down to 140, and the
  // gap makes that 148. There it ends at 188, well above the second header at 300. Under the
  // dialog both headers stop counting.
  it("begin below the page's controls, and at the window's top while a dialog covers those", async () => {
    const page = put(() =>
      ['0 0 auto; height: 140px', '300px 0 auto; height: 40px'].map((place) =>
        h('header', { 'data-above-toasts': '', style: `position: fixed; inset: ${place}` }),
      ),
    )
    root.style.setProperty('--app-safe-top', '20px')
    toast.info({ message: 'first', ...lasting })
    await still()
    const found = [tops()]
    const isOpen = ref(true)
    const dialog = put(() => h(BaseDialog, { modelValue: isOpen.value }, () => 'covers the page'))
    await still()
    found.push(tops())
    isOpen.value = false
    await still()
    found.push(tops())
    dialog.clear()
    page.clear()
    expect(found).toEqual([{ first: 148 }, { first: 36 }, { first: 148 }])
  })

  // The page's head ends at 60 and the dialog's at 80, which with the gap gives 68 and 88. Only
  // the head in front counts.
  it('leave the buttons of a head free, of the page or of the dialog that covers it', async () => {
    const head = (top: number) =>
      h(
        'div',
        { 'data-above-toasts': 'controls', style: `position: fixed; inset: ${top}px 0 auto; height: 40px` },
        [h('button', { style: 'position: absolute; inset: 0' }, 'Close')],
      )
    const page = put(() => head(20))
    toast.info({ message: 'first', ...lasting })
    await still()
    const found = [tops()]
    const dialog = put(() => h(BaseDialog, { modelValue: true, fullscreen: true }, () => head(40)))
    await still()
    found.push(tops())
    dialog.clear()
    page.clear()
    expect(found).toEqual([{ first: 68 }, { first: 88 }])
  })

  // A lone toast finds room below the newest text. Two don't fit there, so the whole stack gives
  // up avoiding the text and begins at the offset again, instead of leaving the window.
  it('stay in the window, even if only the first of them has room beside the newest text', async () => {
    const top = window.innerHeight - 180
    const page = put(() =>
      h('div', { 'data-live-text': '', style: 'position: fixed; inset: auto 0 0; height: 180px' }, [
        h('p', { style: 'margin: 0; height: 70px' }, 'said first'),
        h('p', { style: 'margin: 0' }, 'said just now'),
      ]),
    )
    root.style.setProperty(TOAST_TOP_OFFSET, `${top}px`)
    toast.info({ message: 'first', ...lasting })
    await still()
    const alone = tops()
    toast.info({ message: 'second', ...lasting })
    await still()
    const both = tops()
    page.clear()
    expect(alone.first).toBeGreaterThan(top + 120)
    expect([both.first, both.second! < top + 120]).toEqual([top, true])
  })

  // The buttons leave the middle 30% of the width free. A short toast fits there and keeps its 16;
  // the long one would touch them and goes below, at 60 + 8 = 68.
  it('stand between the buttons of a head with a clock, where they fit', async () => {
    const button = (side: string) =>
      h('button', { style: `position: fixed; ${side}: 0; width: 35%; height: 60px` })
    const page = put(() =>
      h('header', { 'data-above-toasts': 'controls' }, [button('left'), button('right')]),
    )
    registry.show('short', 'short')
    await still()
    const short = tops()
    registry.closeAll()
    const long = 'Playback is behind. '.repeat(12).trim()
    registry.show('long', long)
    await still()
    // Nothing is laid out again before the next line reads the tops, as that takes at least
    // another turn of the event loop or a microtask.
    page.clear()
    expect([short, tops()]).toEqual([{ short: 16 }, { [long]: 68 }])
  })

  // With the header over the whole window no place is free, so the toast falls back to the default
  // top.
  it('stay in a window that has no room beside its controls', async () => {
    const page = put(() => h('header', { 'data-above-toasts': '', style: 'position: fixed; inset: 0' }))
    toast.info({ message: 'first', ...lasting })
    await still()
    page.clear()
    expect(tops()).toEqual({ first: 16 })
  })

  it('let the pointer through, except at their buttons', async () => {
    toast.info({ message: 'first', showClose: true, ...lasting })
    registry.show('lag', 'second', 'Jump', () => undefined)
    await still()
    const takesPointer = (selector: string): boolean => {
      const element = document.querySelector(selector)!
      const { x, y, width, height } = element.getBoundingClientRect()
      // Asks what a press at the element's centre would hit; for a text that lets the pointer
      // through, it is something behind the toast.
      return element.contains(document.elementFromPoint(x + width / 2, y + height / 2))
    }
    const texts = ['.el-message__content', '.persistent-toast span']
    const buttons = ['.el-message__closeBtn', '.persistent-toast__action']
    expect([...texts, ...buttons].map(takesPointer)).toEqual([false, false, true, true])
  })

  it('share one stack in the order in which they came, and move up when one goes', async () => {
    toast.success({ message: 'first', ...lasting })
    // Follows the kit's toast within the same task, when the mutation observer may not have
    // reported that one yet. `show` takes the pending records first, so that `second` doesn't end
    // up above `first`.
    registry.show('lag', 'second')
    const third = toast.error({ message: 'third', ...lasting })
    await still()
    registry.show('other', 'fourth')
    await still()
    expect(tops()).toEqual({ first: 16, second: 64, third: 112, fourth: 160 })
    registry.close('lag')
    await still()
    expect(tops()).toEqual({ first: 16, third: 64, fourth: 112 })
    third.close()
    await still()
    expect(tops()).toEqual({ first: 16, fourth: 64 })
  })

  // The offset and the safe area add up: 44 + 20 = 64, and the next toast follows 48 px lower.
  it('begin below the title bar and the notch', async () => {
    root.style.setProperty(TOAST_TOP_OFFSET, '44px')
    root.style.setProperty('--app-safe-top', '20px')
    toast.info({ message: 'a', ...lasting })
    registry.show('b', 'b')
    await still()
    expect(tops()).toEqual({ a: 64, b: 112 })
  })

  it('make room for a text that grows, and none for what has left the page with its container', async () => {
    const holder = document.body.appendChild(document.createElement('div'))
    toast.info({ message: 'held', appendTo: holder, ...lasting })
    registry.show('long', 'short')
    registry.show('last', 'last')
    await still()
    expect(tops()).toEqual({ held: 16, short: 64, last: 112 })
    const long = 'Playback is behind. '.repeat(12)
    registry.show('long', long)
    await still()
    const [, [, top, height], last] = stack() as [unknown, [string, number, number], [string, number, number]]
    // The long toast keeps its place and pushes the last one down by its measured height, with the
    // gap of 8 px kept.
    expect([top, last[1] - top - height]).toEqual([64, 8])
    // The removed node is the container, not the toast, so the slot has to be found by what the
    // node contains.
    holder.remove()
    await still()
    expect(stack()[0]!.slice(0, 2)).toEqual([long.trim(), 16])
  })

  it('stand above every dialog', async () => {
    root.style.setProperty('--app-dialog-z-index', '15000')
    toast.info({ message: 'a', ...lasting })
    registry.show('b', 'b')
    await still()
    for (const one of document.querySelectorAll('.el-message, .persistent-toast')) {
      expect(Number(getComputedStyle(one).zIndex)).toBeGreaterThan(15_000)
    }
  })

  it('cost nothing while none is up, however much the page changes', async () => {
    const styles = vi.spyOn(window, 'getComputedStyle')
    const boxes = vi.spyOn(Element.prototype, 'getBoundingClientRect')
    const frames = vi.spyOn(window, 'requestAnimationFrame')
    const host = document.body.appendChild(document.createElement('div'))
    for (let at = 0; at < 50; at += 1) {
      host.append(document.createElement('p'))
      // Gives the mutation observer its turn after each paragraph, so that it hears of 50 separate
      // changes rather than one batch.
      await Promise.resolve()
    }
    host.remove()
    await Promise.resolve()
    expect([styles, boxes, frames].map(({ mock }) => mock.calls.length)).toEqual([0, 0, 0])
    vi.restoreAllMocks()
  })
})

describe('a persistent toast', () => {
  const action = (): string | undefined =>
    document.querySelector('.persistent-toast__action')?.textContent?.trim()

  it('has a button only with both a label and something to do', async () => {
    const jump = vi.fn()
    // A label without a callback is not stored, so the callback that comes alone in the next
    // update has no label to join, and there is still no button.
    registry.show('lag', 'behind', 'Jump')
    await painted()
    expect(action()).toBeUndefined()
    registry.update('lag', { onAction: jump })
    await painted()
    expect(action()).toBeUndefined()
    registry.update('lag', { message: 'far behind', actionText: 'Jump', onAction: jump })
    // An unknown id is ignored: the count below stays at 1.
    registry.update('unknown', { message: 'x' })
    await still()
    document.querySelector<HTMLElement>('.persistent-toast__action')!.click()
    expect([action(), jump.mock.calls.length, registry.visibleCount.value]).toEqual(['Jump', 1, 1])
    // A label alone keeps the stored callback, and the message stays untouched.
    registry.update('lag', { actionText: 'Go' })
    await painted()
    expect([action(), registry.toasts[0]?.message]).toEqual(['Go', 'far behind'])
  })
})

it('the loading cover counts as an overlay until it has faded', async () => {
  const cover = put(() => h(GlobalLoading))
  const ui = useUiStore()
  ui.globalLoadingText = 'Signing in...'
  ui.showGlobalLoading = true
  await still()
  const text = document.querySelector('.global-loading-overlay')?.textContent?.trim()
  expect([text, hasOpenOverlay.value]).toEqual(['Signing in...', true])
  ui.showGlobalLoading = false
  // `painted` lets only two frames pass, so the cover is still fading; `still` then brings the
  // fade to its end.
  await painted()
  expect(hasOpenOverlay.value).toBe(true)
  await still()
  expect([document.querySelector('.global-loading-overlay'), hasOpenOverlay.value]).toEqual([null, false])
  cover.clear()
})
