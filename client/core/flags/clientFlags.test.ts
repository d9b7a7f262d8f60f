/*
 * Drives the flags store with a fake sign-in, fake timers and a service answered by hand. Each
 * request lands in `calls`, where a test answers or fails it in the order it needs, and `relay`
 * records what the store asks of the virtual microphone port. Results are checked after `settle`,
 * because promises and watchers run later than the answer itself.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import { connectPort } from '@/core/port'
import { type ClientFeatureFlags, useClientFeatureFlagsStore } from './clientFlags'
import { windowsVirtualMicPort } from './ports'

/**
 * Reactive because the store watches both fields; changes to a plain object would not reach its
 * watcher.
 */
const auth = reactive({ isAuthenticated: false, identityKey: 'global:7' })
vi.mock('../account/authStore', async (original) => ({
  ...(await original<object>()),
  useAuthStore: () => auth,
}))
vi.mock('../deviceSettings/userConfigStore', async (original) => ({
  ...(await original<object>()),
  useUserConfigStore: () => ({ config: { audioSource: { virtualMicEnabled: true } } }),
}))

interface Call {
  fresh: boolean
  answer(flags: ClientFeatureFlags): void
  fail(): void
}
let calls: Call[]
vi.mock('../http/callService', async (original) => ({
  ...(await original<object>()),
  callService: (_call: unknown, { query }: { query?: { _: number } }) =>
    new Promise<ClientFeatureFlags>((resolve, reject) => {
      // Only a fresh request carries a query, so its presence tells the two kinds apart.
      calls.push({
        fresh: query !== undefined,
        answer: resolve,
        fail: () => reject(new Error('no network')),
      })
    }),
}))

const BOTH = { speakerDiarizationAvailable: true, windowsVirtualMicAvailable: true }
let relay: string[]

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  auth.isAuthenticated = false
  calls = []
  relay = []
  connectPort(windowsVirtualMicPort, {
    ensureWindowsSystemVirtualMicRelay: (read) => void relay.push(`on ${read().virtualMicEnabled}`),
    stopWindowsSystemVirtualMicRelayForRemoteDisable: () => void relay.push('off'),
  })
})

afterEach(() => vi.useRealTimers())

/** Lets an answer reach the store and its watchers. */
const settle = (): Promise<unknown> => vi.advanceTimersByTimeAsync(0)

test('the flags follow the sign-in, and the relay follows its flag', async () => {
  const store = useClientFeatureFlagsStore()
  auth.isAuthenticated = true
  // The first load is due 100 ms after the sign-in: nothing is asked after 99, and one more
  // millisecond brings the request.
  await vi.advanceTimersByTimeAsync(99)
  expect(calls).toHaveLength(0)
  await vi.advanceTimersByTimeAsync(1)
  calls[0]!.answer(BOTH)
  await settle()
  expect(store).toMatchObject({ isSpeakerDiarizationAvailable: true, flagsLoaded: true })
  expect(relay).toEqual(['on true'])

  // Still open when the sign-out resets the store, so its answer with both flags on has to be
  // dropped.
  void store.refreshWindowsVirtualMicSwitch()
  auth.isAuthenticated = false
  await nextTick()
  calls[1]!.answer(BOTH)
  await settle()
  expect(store).toMatchObject({
    speakerDiarizationAvailable: false,
    windowsVirtualMicAvailable: false,
    flagsLoaded: false,
  })
  expect(relay).toEqual(['on true', 'off'])
  // Signed out, the store returns before it asks, so the count of requests stays at two.
  await store.refreshClientFeatureFlagsForTask()
  expect(calls).toHaveLength(2)
})

test('an older answer never undoes a newer one, and only true switches on', async () => {
  auth.isAuthenticated = true
  const store = useClientFeatureFlagsStore()
  void store.initClientFeatureFlags()
  void store.refreshClientFeatureFlagsForTask()
  expect(calls.map(({ fresh }) => fresh)).toEqual([false, true])
  // Request 2 is answered before request 1. The late answer lacks the virtual microphone flag and
  // would switch it off if its lower number did not rule it out.
  calls[1]!.answer(BOTH)
  await settle()
  calls[0]!.answer({ speakerDiarizationAvailable: true })
  await settle()
  expect(store.windowsVirtualMicAvailable).toBe(true)

  void store.refreshWindowsVirtualMicSwitch()
  // A truthy 'yes' is not `true`, so the switch goes off. Diarization stays on because this
  // refresh applies the switch alone.
  calls[2]!.answer({ windowsVirtualMicAvailable: 'yes' } as unknown as ClientFeatureFlags)
  await settle()
  expect(store).toMatchObject({ windowsVirtualMicAvailable: false, speakerDiarizationAvailable: true })
})

test('a failed first load leaves diarization off, later failures change nothing', async () => {
  auth.isAuthenticated = true
  const store = useClientFeatureFlagsStore()
  void store.refreshClientFeatureFlagsForTask()
  calls[0]!.answer(BOTH)
  await settle()
  void store.refreshClientFeatureFlagsForTask()
  calls[1]!.fail()
  await settle()
  expect(store.speakerDiarizationAvailable).toBe(true)
  // Unlike the refresh above, a failed initial load does change something: diarization goes off
  // and the flags count as loaded.
  void store.initClientFeatureFlags()
  calls[2]!.fail()
  await settle()
  expect(store).toMatchObject({
    speakerDiarizationAvailable: false,
    windowsVirtualMicAvailable: true,
    flagsLoaded: true,
  })
})

test('the flags of one account go when another replaces it', async () => {
  auth.isAuthenticated = true
  const store = useClientFeatureFlagsStore()
  await vi.advanceTimersByTimeAsync(100)
  calls[0]!.answer(BOTH)
  await settle()

  // `isAuthenticated` stays true throughout, so the changed key alone must cause both the reset
  // and the new load.
  auth.identityKey = 'global:8'
  await settle()
  expect([store.speakerDiarizationAvailable, store.flagsLoaded]).toEqual([false, false])
  expect(relay.at(-1)).toBe('off')
  await vi.advanceTimersByTimeAsync(100)
  calls.at(-1)!.answer({ speakerDiarizationAvailable: true })
  await settle()
  expect([store.speakerDiarizationAvailable, store.windowsVirtualMicAvailable]).toEqual([true, false])
})
