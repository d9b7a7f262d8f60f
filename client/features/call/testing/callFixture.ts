/** A host and their guests in one page, on a clock that the test turns. */
import { createPinia, disposePinia, setActivePinia } from 'pinia'
import { onTestFinished, vi } from 'vitest'
import { createApp, effectScope } from 'vue'
import { useAuthStore } from '@/core/account'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { toast } from '@/kit/toast'
import { useGuestCall } from '../guest/controller'
import { useCallLinkHostStore } from '../host/store'
import { installFakeCallService } from './fakeCallService'
import { installFakeDevices } from './fakeDevices'

/**
 * The async variant also lets promise callbacks run between timers, which code that awaits several
 * answers in a row needs.
 */
export const pass = (ms: number): Promise<unknown> => vi.advanceTimersByTimeAsync(ms)

/** Each name has one holder, until that lets go or somebody steals it. A shared one is anybody's. */
function fakeLocks() {
  const holders = new Map<string, { isOver: Promise<unknown>; lose: (error: DOMException) => void }>()
  return {
    async request<T>(name: string, { mode, steal }: LockOptions, work: () => Promise<T>): Promise<T> {
      // Stealing rejects the earlier holder's request with an AbortError, but its work runs on.
      // Others wait in a loop, because several may wake from one release and the first of them
      // takes the name again.
      if (steal) holders.get(name)?.lose(new DOMException('', 'AbortError'))
      else if (mode !== 'shared') while (holders.has(name)) await holders.get(name)!.isOver
      const isOver = work()
      return await new Promise<T>((resolve, lose) => {
        const holder = { isOver, lose }
        holders.set(name, holder)
        void isOver.then((answer) => {
          // Work that was stolen from still finishes later. It must not remove the new holder's
          // entry, and its resolve does nothing after the rejection.
          if (holders.get(name) === holder) holders.delete(name)
          resolve(answer)
        })
      })
    },
    query: async () => ({ held: [...holders.keys()].map((name) => ({ name })) }),
  }
}

/** Of a browser, whose tabs lose theirs when they are closed. */
export const freeLocks = (): unknown =>
  Object.defineProperty(navigator, 'locks', { value: fakeLocks(), configurable: true })

/** Answers the token. */
export function signInAs(id: number | null): string | null {
  const token = id === null ? null : tokenOf({ id, region: 'global' })
  // Without an id, token and userId are both null, which signs out.
  useAuthStore().syncCredentials({ version: 1, token, userId: token && String(id), region: 'global' })
  return token
}

export function createCallFixture() {
  // The clock is replaced first, so that timers of the services and stores below are fake ones.
  // The pinia must be active before signInAs and the host's store use it.
  vi.useFakeTimers()
  localStorage.clear()
  sessionStorage.clear()
  const pinia = createPinia()
  createApp({}).use(pinia)
  setActivePinia(pinia)
  fakeService(ok())
  freeLocks()
  const scope = effectScope()
  const toasts: string[] = []
  for (const kind of ['success', 'info', 'warning'] as const) {
    vi.spyOn(toast, kind).mockImplementation((text) => (toasts.push(String(text)), { close() {} }))
  }
  const fixture = { service: installFakeCallService(), devices: installFakeDevices(), toasts, scope }
  // Signed in before the host's store is created, so the store finds an account from the start.
  const token = signInAs(7)
  const host = useCallLinkHostStore()

  onTestFinished(() => {
    // Scopes stop first, while the fake clock, sockets and devices are still in place for their
    // cleanup.
    scope.stop()
    disposePinia(pinia)
    vi.useRealTimers()
    vi.restoreAllMocks()
    vi.unstubAllGlobals()
  })

  /** A tab of the guest's browser, on the link of the latest call. */
  function openTab() {
    // A scope within the fixture's: closing one tab stops its own effects, and the end of the test
    // stops those of all tabs.
    const tab = scope.run(() => effectScope())!
    // Read once, on opening, so a tab stays with its call when a newer one is created.
    const { code: callCode } = fixture.service.call()
    const guest = tab.run(() => useGuestCall({ callCode, region: 'global' }))!
    void guest.start()
    return { ...guest, close: () => tab.stop() }
  }

  async function openLoadedTab() {
    const guest = openTab()
    await pass(100)
    return guest
  }

  async function join(guest: ReturnType<typeof openTab>): Promise<void> {
    void guest.requestJoin()
    await pass(300)
  }

  // Leaves the host with a ringing guest. Requests are started without awaiting them, because
  // their answers arrive only while pass turns the clock.
  async function ring() {
    void host.createCall()
    await pass(200)
    const guest = await openLoadedTab()
    await join(guest)
    await pass(2000)
    return guest
  }

  async function connect() {
    const guest = await ring()
    void host.answer()
    await pass(300)
    return guest
  }

  return { ...fixture, token, host, openTab, openLoadedTab, join, ring, connect }
}

export type CallFixture = ReturnType<typeof createCallFixture>
export type GuestTab = ReturnType<CallFixture['openTab']>
