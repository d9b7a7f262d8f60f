/*
 * Lets two senders of the same end compete, one in this page and one in an iframe with its own
 * module instance, joined by `localStorage` and browser locks. `asked` records who called the
 * service and in which order, and `latest` holds the signal of this page's or the frame's last
 * call.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type EffectScope, effectScope, shallowReactive } from 'vue'
import * as here from './unsentEnds'

const END: here.UnsentEnd = { id: 7, accountId: null, identity: 'ada', endedAt: 1 }

let isOnline: boolean
let asked: string[]
let latest: AbortSignal | undefined
let frame: HTMLIFrameElement
let scope: EffectScope
let own: ReturnType<typeof open>
let other: ReturnType<typeof open>

function open(name: string, { createUnsentEnds, unsentEnd }: typeof here) {
  return createUnsentEnds({
    storageKey: 'ends',
    schema: unsentEnd,
    identity: () => 'ada',
    delayed: shallowReactive(new Set<here.UnsentEnd>()),
    async tellService(_end, { signal }) {
      asked.push(name)
      latest = signal as AbortSignal
      if (!isOnline) await new Promise(() => {})
    },
    isOver: () => false,
    onRefused: () => {},
  })
}

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  localStorage.clear()
  isOnline = false
  asked = []
  scope = effectScope()
  own = scope.run(() => open('own', here))!
  // A second window with modules of its own, on the storage and the locks of this one.
  frame = document.body.appendChild(document.createElement('iframe'))
  const { href } = new URL('./unsentEnds.ts', import.meta.url)
  const there = frame.contentWindow as Window & typeof globalThis
  // The test runner rewrites every `import()` into a call of its own, which a bare frame lacks.
  there.eval('globalThis.__vitest_browser_runner__ = { wrapDynamicImport: (load) => load() }')
  other = open('other', await there.eval(`import(${JSON.stringify(href)})`))
})
afterEach(() => {
  frame.remove()
  scope.stop()
  vi.useRealTimers()
})

/** The browser has told this window of what the other has stored. */
const hear = (): Promise<unknown> =>
  new Promise((resolve) => addEventListener('storage', resolve, { once: true }))

it('is sent by one window at a time, and by one that stays in sight once that is closed', async () => {
  const hasHeard = hear()
  // Not awaited: while `isOnline` is false `tellService` never settles, so neither would this.
  void other.send(END)
  await hasHeard
  // Passes the 30 seconds after which this window tries to take over. It then queues for the lock
  // `rovuze-unsent-end-7-1`, which the other still holds, so `asked` gains nothing.
  await vi.advanceTimersByTimeAsync(40_000)
  expect([asked, own.has(7)]).toEqual([['other'], true])
  // Set before the frame goes, because the waiting sender calls the service as soon as the lock is
  // free.
  isOnline = true
  frame.remove()
  await vi.waitFor(() => expect([asked, own.has(7)]).toEqual([['other', 'own'], false]))
})

it('is called off on its way once the person has gone back to the meeting in any window', async () => {
  void own.send(END)
  expect(latest?.aborted).toBe(false)
  // The other window takes the end off the shared list; the `storage` event then makes this one
  // find it missing and abort its own request.
  other.withdraw(7)
  await vi.waitFor(() => expect([latest?.aborted, own.has(7)]).toEqual([true, false]))
})
