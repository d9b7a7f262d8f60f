/*
 * Checks what becomes of a dialog whose script is still loading when it is asked for: it opens on
 * arrival, or its press is withdrawn and nothing opens by itself. A small host app binds `isOpen`
 * to the late dialog, while `arrive` and `fail` settle the current load by hand. Fake timers move
 * through the delay before the sign of waiting and through the retries.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, defineComponent, h, nextTick, ref } from 'vue'
import { loadDialog } from '../loadLater'
import { toast } from '../toast'
import { beginOpening, isOpeningSlow, takeBackOpening } from './opening'

/**
 * The mock below needs this ref while the imports are still being resolved, so it is made in a
 * hoisted block that fetches Vue for itself.
 */
const line = await vi.hoisted(async () => {
  const { ref: createRef } = await import('vue')
  return { isLost: createRef(false) }
})
vi.mock('@/core/http', () => ({ isServiceLost: line.isLost, watchServiceReturn: () => () => undefined }))

const Dialog = defineComponent({
  props: { modelValue: Boolean },
  render() {
    return this.modelValue ? 'open' : 'closed'
  },
})
const isOpen = ref(false)
const place = document.createElement('div')
let arrive: () => void
let fail: () => void
let leave: () => void

beforeEach(() => {
  vi.useFakeTimers()
  // Each attempt to load replaces `arrive` and `fail`, so they act on the latest attempt only.
  const load = () =>
    new Promise<typeof Dialog>((resolve, reject) => {
      arrive = () => resolve(Dialog)
      fail = () => reject(new TypeError('Failed to fetch'))
    })
  const Late = loadDialog<typeof Dialog>(load)
  const app = createApp(() =>
    h(Late, {
      'model-value': isOpen.value,
      'onUpdate:modelValue': (isNow: boolean) => (isOpen.value = isNow),
    }),
  )
  app.mount(place)
  leave = () => app.unmount()
})
afterEach(() => {
  // Pending openings live in the module and would outlast the test, so they are withdrawn while
  // the app is still mounted.
  takeBackOpening()
  leave()
  isOpen.value = line.isLost.value = false
  vi.useRealTimers()
})

async function press(): Promise<void> {
  isOpen.value = true
  // 400 ms is past the 300 ms after which waiting is shown.
  await vi.advanceTimersByTimeAsync(400)
}

it('opens a dialog for whoever has waited for it, and says meanwhile that it is coming', async () => {
  await press()
  expect(isOpeningSlow.value).toBe(true)
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  expect([place.textContent, isOpeningSlow.value]).toEqual(['open', false])
})

/**
 * Rejects three attempts, with ten seconds after each for the loader to start the next one.
 */
const failThrice = async (): Promise<void> => {
  for (let attempt = 0; attempt < 3; attempt += 1) {
    fail()
    await vi.advanceTimersByTimeAsync(10_000)
  }
}

// The number is how many error messages are expected: none where the user's own action ended the
// wait, one where the loading did.
it.each<[string, number, () => unknown]>([
  ['taken back', 0, takeBackOpening],
  ['overtaken by another dialog', 0, () => beginOpening('dialog', () => undefined)],
  ['told that the line is gone', 1, () => (line.isLost.value = true)],
  ['told that it could not be had', 1, failThrice],
])('opens nothing by itself once its press was %s', async (_what, toasts, end) => {
  const told = vi.spyOn(toast, 'error').mockReturnValue({ close() {} })
  await press()
  await end()
  await nextTick()
  // The script may still arrive after the press was withdrawn, and that must not open the dialog.
  arrive()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(place.textContent).toBe('closed')
  expect(told).toHaveBeenCalledTimes(toasts)
  told.mockRestore()
  // Only the old press is spent; a new one opens the dialog.
  isOpen.value = true
  await nextTick()
  expect(place.textContent).toBe('open')
})

it('opens a dialog together with the page that it was asked for with', async () => {
  await press()
  const leavePage = vi.fn<() => void>()
  const end = beginOpening('page', leavePage)
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  // The dialog is there, but the page is still pending, so the sign of waiting stays until `end`
  // removes the last entry.
  expect([place.textContent, isOpeningSlow.value]).toEqual(['open', true])
  end()
  expect(isOpeningSlow.value).toBe(false)
  expect(leavePage).not.toHaveBeenCalled()
})
