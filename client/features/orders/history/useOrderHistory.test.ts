/*
 * Drives the order history against spied calls and a fake account. Each test opens it in a fresh
 * effect scope, which starts the first page load, then steers the answers through the mocks.
 * Toasts and opened links land in one list, so a test can check both what happened and how often.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope, type EffectScope, reactive } from 'vue'
import type { OrderRecord } from '@shared/service/orders'
import { sleep } from '@shared/util/time'
import { timeCreditOrderApi } from './timeCreditOrderApi'
import { useOrderHistory } from './useOrderHistory'

/**
 * Reactive, because the history watches identityKey and must notice when a test changes it.
 */
const auth = reactive({ isAuthenticated: true, identityKey: 'global:ada' })
const effects: string[] = []
vi.mock('@/core/account', () => ({ useAuthStore: () => auth }))
vi.mock('@/core/versions', () => ({ openUrlInOtherBrowser: async (url: string) => effects.push(url) }))
vi.mock('@/kit/toast', () => ({
  toast: { warning: () => effects.push('warning'), error: () => effects.push('error') },
}))

const order = (id: number): OrderRecord => ({
  id,
  orderNo: `no-${id}`,
  orderName: 'Time pack',
  amount: 8,
  orderSource: 'stripe',
  payStatus: 2,
  outerOrderNo: 'outer',
})
const page = (ids: number[], current = 1) => ({ records: ids.map(order), current, pages: 2 })
const getOrderList = vi.spyOn(timeCreditOrderApi, 'getOrderList')
const getLink = vi.spyOn(timeCreditOrderApi, 'getStripeInvoiceUrl')

let scope: EffectScope
beforeEach(() => {
  scope = effectScope()
  effects.length = 0
  // The reset also drops one-time answers left over from an earlier test; by default each call
  // gives page 1 of 2.
  getOrderList.mockReset().mockResolvedValue(page([1, 2]))
})
afterEach(() => scope.stop())

async function open() {
  const history = scope.run(() => useOrderHistory('settings'))!
  // Lets the first page, requested during setup, arrive before the test goes on.
  await sleep(0)
  return { ...history, ids: () => history.orders.value.map(({ id }) => id) }
}

it('asks for a failed page again, and lists an order that two pages name once', async () => {
  const { ids, failed, hasMore, loadMore } = await open()
  // Queued after open, so the first page has used the default answer and these two serve the
  // second and third call.
  getOrderList.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce(page([2, 3], 2))
  await loadMore()
  expect(failed.value).toBe(true)
  await loadMore()
  // Page 2 is asked for twice, since a failure doesn't move on to the next page.
  expect(getOrderList.mock.calls.map(([number]) => number)).toEqual([1, 2, 2])
  expect([ids(), failed.value, hasMore.value]).toEqual([[1, 2, 3], false, false])
})

it('drops the page of a former user', async () => {
  let answerLate!: (answer: ReturnType<typeof page>) => void
  // Only the first request hangs; the one made for the next user gets the default orders 1 and 2.
  getOrderList.mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
  const { ids } = await open()
  auth.identityKey = 'global:grace'
  await sleep(0)
  answerLate(page([9]))
  await sleep(0)
  // Order 9 came for the former user and must not show up.
  expect(ids()).toEqual([1, 2])
})

it.each([
  ['https://pay.example/1', 'https://pay.example/1'],
  ['', 'warning'],
  ['mailto:somebody@example.com', 'error'],
])('answers a double press and the link "%s" with one %s', async (link, effect) => {
  const { viewInvoice } = await open()
  getLink.mockResolvedValue(link)
  // Both presses start before the link arrives, so the second finds the first under way and
  // returns.
  await Promise.all([viewInvoice(order(1)), viewInvoice(order(1))])
  expect(effects).toEqual([effect])
})
