import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createApp, defineComponent, h, ref } from 'vue'
import { loadDialog } from './loadLater'

// Vitest lifts this above the imports, so the factory has to import `ref` itself. The service
// counts as reachable throughout, which leaves the file's own failures as the only trouble.
vi.mock('@/core/http', async () => ({
  isServiceLost: (await import('vue')).ref(false),
  watchServiceReturn: () => () => undefined,
}))

const Dialog = defineComponent({
  props: { modelValue: Boolean },
  render() {
    return this.modelValue ? 'open' : 'closed'
  },
})
const isOpen = ref(false)
let place: HTMLElement
let arrive: () => void
let fail: () => void

beforeEach(() => {
  vi.useFakeTimers()
  // Each call replaces `arrive` and `fail`, so they settle the latest attempt and no longer reach
  // earlier ones.
  const load = () =>
    new Promise<typeof Dialog>((resolve, reject) => {
      arrive = () => resolve(Dialog)
      fail = () => reject(new TypeError('Failed to fetch https://rovuze.example/assets/dialog.js'))
    })
  const Late = loadDialog<typeof Dialog>(load)
  const app = createApp(() =>
    h(Late, {
      'model-value': isOpen.value,
      'onUpdate:modelValue': (isNow: boolean) => (isOpen.value = isNow),
    }),
  )
  place = document.body.appendChild(document.createElement('div'))
  app.mount(place)
  onTestFinished(() => app.unmount())
})
afterEach(() => {
  // The ref outlives each test, and a value left at true would open the next dialog as soon as it
  // is mounted.
  isOpen.value = false
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const sign = () => place.querySelector<HTMLDialogElement>('dialog[open]')
/**
 * Asks for the dialog and lets 400 ms pass, enough for the sign to appear if the dialog hasn't
 * arrived.
 */
async function press(): Promise<void> {
  isOpen.value = true
  await vi.advanceTimersByTimeAsync(400)
}

it('opens a dialog for whoever has waited for it, and says meanwhile that it is coming', async () => {
  await press()
  expect(sign()?.textContent).toMatch(/loading/i)
  arrive()
  // No time passes, but pending promises and Vue's rendering get their turn.
  await vi.advanceTimersByTimeAsync(0)
  expect(place.textContent).toBe('open')
})

it('opens nothing by itself once somebody has closed the sign, and all the same at their next press', async () => {
  await press()
  // Browsers send `cancel` when Escape is pressed in a modal dialog. The sign answers by setting
  // `isOpen` to false, so the dialog that arrives next is drawn closed.
  sign()!.dispatchEvent(new Event('cancel'))
  arrive()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(place.textContent).toBe('closed')
  await press()
  expect(place.textContent).toBe('open')
})

// `answer` replaces `fetch` and decides the remedy: a rejection or a 502 may pass, so trying again
// is offered, while a 404 calls for a reload.
it.each([
  ['Retry', 'the line is lost', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['Retry', 'the client’s own server is down', async () => new Response('', { status: 502 })],
  ['Reload', 'a new release has taken the file away', async () => new Response('', { status: 404 })],
])('offers %s after lasting failures when %s', async (remedy, _why, answer) => {
  vi.stubGlobal('fetch', answer)
  await press()
  // Within each 10 seconds the loader has to be called again. Otherwise the next `fail` would
  // reject a promise that is already settled, and nothing would happen.
  for (let attempt = 0; attempt < 3; attempt += 1) {
    fail()
    await vi.advanceTimersByTimeAsync(10_000)
  }
  expect([...sign()!.querySelectorAll('button')].map((button) => button.textContent)).toContain(remedy)
  // Settles the attempt begun after the third failure. The dialog is still wanted, so it opens
  // without another press.
  arrive()
  await vi.advanceTimersByTimeAsync(0)
  expect(place.textContent).toBe('open')
})
