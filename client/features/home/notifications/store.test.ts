/*
 * Drives the notification store against a faked service and a clock that the tests move by hand.
 * Each test loads notices, dismisses or waits, and loads again, then looks at what is shown, what
 * was asked for and what lies in localStorage. The setup signs a user in and sets a platform,
 * without which the store sends no request.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAuthStore } from '@/core/account'
import { fakeService, ok, tokenOf } from '@/core/http/testing/fakeService'
import { useVersionStore } from '@/core/versions'
import type { ServiceNotice } from '@shared/service/product'
import { createStores } from '../testing/screen'
import { useNotificationStore } from './store'

const KEY = 'rovuze.dismissedNotifications'
const HOUR_MS = 3_600_000

let stores: ReturnType<typeof createStores>
let store: ReturnType<typeof useNotificationStore>

beforeEach(() => {
  localStorage.clear()
  // Only Date is faked, so real timers and promises still run while requests are awaited.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const level of ['log', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  stores = createStores()
  const token = tokenOf({ id: 1, region: 'global' })
  useAuthStore().syncCredentials({ version: 1, token, userId: '1', region: 'global' })
  useVersionStore().platform = 'web'
  store = useNotificationStore()
})
afterEach(() => {
  stores.dispose()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const pass = (ms: number): void => void vi.setSystemTime(Date.now() + ms)

/**
 * Forces the load, so the guard of one minute never swallows it, and returns the ids shown with
 * the query of the first call.
 */
async function load(...notices: ServiceNotice[]) {
  const { calls } = fakeService(ok(notices))
  await store.loadNotifications(true)
  return { shown: store.notifications.map(({ id }) => id), query: calls[0]?.params }
}

it('shows the important first, then the new, and the next after a dismissal', async () => {
  const { shown } = await load(
    { id: 1 },
    { id: 2, priority: 5, createTime: 1 },
    { id: 3, priority: 9 },
    { id: 4, priority: 5, createTime: 2 },
  )
  // Priority decides first: 9, then the two with 5, where the later createTime wins, so 4 comes
  // before 2.
  expect(shown).toEqual([3, 4, 2, 1])
  store.dismiss(store.currentNotification!)
  expect(store.currentNotification?.id).toBe(4)
})

// The columns are the rule at the dismissal, the hours that pass, whether the notice is back, and
// the rule it has by then, if that differs.
it.each<[Partial<ServiceNotice>, number, boolean, Partial<ServiceNotice>?]>([
  [{}, 0, true],
  [{ repeatIntervalHours: 24 }, 23.9, false],
  [{ repeatIntervalHours: 24 }, 24, true],
  [{ repeatIntervalHours: 24 }, 2, true, { repeatIntervalHours: 1 }],
  [{ repeatIntervalHours: 24 }, 2, false, { repeatIntervalHours: 1, displayOnce: true }],
  [{ displayOnce: true }, 180 * 24, false],
  [{ displayOnce: true }, 181 * 24, true],
])('a dismissed %j is back after %d hours: %s', async (rule, hours, isBack, laterRule = rule) => {
  await load({ id: 7, ...rule })
  store.dismiss(store.currentNotification!)
  pass(hours * HOUR_MS)
  expect((await load({ id: 7, ...laterRule })).shown).toEqual(isBack ? [7] : [])
})

it('tells the service what it need not send, for as long as that is remembered', async () => {
  expect((await load({ id: 7, displayOnce: true })).query).toEqual({ platform: 'WEB' })
  store.dismiss(store.currentNotification!)
  // A version code of 0 must reach the query; only a missing one is left out.
  useVersionStore().$patch({ platform: 'mac', appVersionCode: 0 })
  expect((await load()).query).toEqual({ platform: 'MAC', versionCode: 0, excludeIds: '7' })
  // After 181 days the record is past its 180, so the load removes it and the id is no longer
  // excluded.
  pass(181 * 24 * HOUR_MS)
  expect((await load()).query.excludeIds).toBeUndefined()
  expect(localStorage.getItem(KEY)).toBe('{}')
})

it.each(['{broken', 'null', '{"7":null,"8":{"dismissedAt":"x"}}'])(
  'lives with the record %s',
  async (text) => {
    localStorage.setItem(KEY, text)
    expect((await load({ id: 7 }, { id: 8 })).shown).toEqual([7, 8])
    // Reading must not rewrite text that it couldn't parse.
    expect(localStorage.getItem(KEY)).toBe(text)
  },
)

it('asks once at a time, and rests only after a success', async () => {
  await load({ id: 1 })
  const { calls } = fakeService({ status: 500 }, ok('no list'), ok([]))
  // At 30 seconds the reload guard holds, and at 240 the list is not yet stale, so neither call
  // goes out.
  pass(30_000)
  await store.loadNotifications()
  pass(210_000)
  await store.refreshIfStale()
  expect(calls).toHaveLength(0)

  pass(120_000)
  // At 360 seconds the list is stale. The first call sets the loading flag before it waits, so the
  // forced one beside it returns at once.
  await Promise.all([store.refreshIfStale(), store.loadNotifications(true)])
  // The failure left the time of the last success in place, so even an unforced load may try again
  // immediately; the old notice stays until an answer is valid.
  await store.loadNotifications()
  expect([calls.length, store.currentNotification?.id]).toEqual([2, 1])
  await store.loadNotifications()
  expect(store.currentNotification).toBeNull()
})
