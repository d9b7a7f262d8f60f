/*
 * Tests the page, summary and title caches with a clock and an account name that the tests set by
 * hand, so ages and account switches need no waiting. The service is replaced by mock functions
 * whose calls are counted, which shows when a cache answers by itself. One test uses the real
 * stores instead, to check the account key that keeps the figures apart.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenOf } from '@/core/http/testing/fakeService'
import { createUsageDataCache } from './dataCache'
import { createUsageTitleCache } from './titleCache'
import { useUsageAccount } from './useUsageAccount'

let now: number
let account: string
beforeEach(() => {
  now = 0
  account = 'ada'
})

/**
 * The cache reads `account` and `now` through functions, so a test can change either after
 * building it.
 */
function dataCache() {
  const api = {
    getMyUsagePage: vi.fn(async (current: number) => ({ records: [], current, pages: 30, total: 600 })),
    getMyUsageSummary: vi.fn(async () => ({ totalDeductTime: 60 })),
  }
  const cache = createUsageDataCache(
    api,
    () => account,
    () => now,
  )
  return {
    api,
    cache,
    page: (page: number) => cache.page(page, 20, 1, 2),
    peek: (page: number) => cache.peekPage(page, 20, 1, 2),
  }
}

// Below 30 seconds an entry is fresh. From then on it can still be peeked at but is fetched again,
// and at 300 seconds it is gone.
it.each([
  [29_999, true, 1],
  [30_000, false, 2],
  [300_000, undefined, 2],
])(
  'holds a page of %d ms as fresh: %s, and has asked %d times after the next fetch',
  async (age, fresh, asked) => {
    const { api, page, peek } = dataCache()
    // Two calls at the same time share one request, which is why the first row expects a single
    // call in all.
    await Promise.all([page(1), page(1)])
    now = age
    expect(peek(1)?.fresh).toBe(fresh)
    await page(1)
    expect(api.getMyUsagePage).toHaveBeenCalledTimes(asked)
  },
)

it('gives up the page that was used longest ago for the 21st', async () => {
  const { page, peek } = dataCache()
  for (let number = 1; number <= 20; number++) await page(number)
  // A peek counts as use, so page 1 moves to the back and page 2 becomes the oldest.
  peek(1)
  await page(21)
  expect([1, 2, 3].map((number) => !!peek(number))).toEqual([true, false, true])
})

it('keeps one total of all time, whatever moment it was asked for', async () => {
  const { cache } = dataCache()
  // A start of 0 leaves the end out of the key, so 100 and 200 find the same entry; the lifetime
  // flag remains part of it.
  await cache.summary(0, 100, true)
  expect([cache.peekSummary(0, 200, true)?.fresh, cache.peekSummary(0, 100)]).toEqual([true, undefined])
})

it('hands out and keeps nothing of a former account, nor a page that was not asked for', async () => {
  const { api, page, peek } = dataCache()
  await page(1)
  // Page 1 would be answered from the cache and page 2 by a request. Both check the account in a
  // later microtask, after the switch on the next line.
  const [cached, running] = [page(1), page(2)]
  account = 'bob'
  await expect(cached).rejects.toThrow('Usage cache invalidated')
  await expect(running).rejects.toThrow('Usage cache invalidated')
  expect(peek(1)).toBeUndefined()

  // The service answers page 1 to a request for page 3, which has to be refused and not stored.
  api.getMyUsagePage.mockResolvedValueOnce({ records: [], current: 1, pages: 1, total: 1 })
  await expect(page(3)).rejects.toThrow('Invalid usage page')
  expect(peek(3)).toBeUndefined()
})

it('keeps the figures of each user and each workspace apart', () => {
  setActivePinia(createPinia())
  const [auth, context] = [useAuthStore(), useAccountContextStore()]
  const { key } = useUsageAccount()
  const keys = new Set<string>()
  for (const id of [7, 8]) {
    auth.syncCredentials({ version: 1, token: tokenOf({ id }), userId: String(id), region: 'global' })
    auth.$patch({ user: { id } })
    keys.add(key.value)
    context.$patch({ currentContextType: 'enterprise', currentEnterpriseAccountId: 5 })
    keys.add(key.value)
    context.$patch({ currentContextType: 'personal', currentEnterpriseAccountId: null })
  }
  // Two users with two workspaces each make four keys.
  expect(keys.size).toBe(4)
})

// A custom name is kept for five minutes, the lack of one for 30 seconds, and a failure for five
// seconds before it is tried again.
it.each([
  [{ useCustomName: true, name: 'Budget' }, 'Budget', 300_000],
  [{ useCustomName: false, name: 'Budget' }, '', 30_000],
  [new Error('offline'), undefined, 5000],
])('remembers %o as the title "%s" for %d ms', async (status, title, lifeMs) => {
  const fetchStatus = vi.fn(() =>
    status instanceof Error ? Promise.reject(status) : Promise.resolve(status),
  )
  const titles = createUsageTitleCache(
    fetchStatus,
    () => account,
    () => now,
  )
  expect(await Promise.all([titles.get(7), titles.get(7)])).toEqual([title, title])
  now = lifeMs - 1
  expect(await titles.get(7)).toBe(title)
  expect(fetchStatus).toHaveBeenCalledOnce()

  now = lifeMs
  const late = titles.get(7)
  // Lets the second request go out before the account changes: the call is counted, but its answer
  // is not handed to the new account.
  await Promise.resolve()
  account = 'bob'
  expect([await late, fetchStatus.mock.calls.length]).toEqual([undefined, 2])
})
