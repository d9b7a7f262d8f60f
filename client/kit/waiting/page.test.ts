/*
 * Gives up waiting for the home page after its first load has failed, once signed in and once not,
 * and compares the outcome and the number of loads. Fake timers carry the retries forward.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { RouteName } from '@/core/routes'
import { awaitedPage, awaitPage } from './page'

/**
 * Hoisted because the mock below is moved above the imports. Each case changes this one object.
 */
const auth = vi.hoisted(() => ({ isAuthenticated: true }))
vi.mock('@/core/account', () => ({ useAuthStore: () => auth }))
vi.mock('../watchLine', () => ({ watchLineWhileWaiting: () => () => undefined }))

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['stops fetching a page that somebody has given up', true, 'given up'],
  ['leads home all the same whoever isn’t signed in any more', false, 'there'],
])('%s', async (_, isSignedIn, expected) => {
  auth.isAuthenticated = isSignedIn
  const load = vi.fn(async () => ({ render: () => null }))
  load.mockRejectedValueOnce(new TypeError('Failed to fetch'))
  const routes = [{ name: RouteName.HOME, path: '/', component: load }]
  const outcome = awaitPage(createRouter({ history: createMemoryHistory(), routes }).resolve('/'))
  await vi.advanceTimersByTimeAsync(500)
  awaitedPage.value!.end('given up')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(awaitedPage.value).toBeNull()
  // Signed in, `end` clears `isWanted`, so a later attempt skips `load`. Otherwise it returns
  // early, and the second attempt arrives.
  expect([await outcome, load.mock.calls.length]).toEqual([expected, isSignedIn ? 1 : 2])
})
