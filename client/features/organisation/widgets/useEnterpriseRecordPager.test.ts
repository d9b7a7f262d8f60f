/*
 * Drives the pager with a scripted fetchPage, whose calls take the queued answers in turn, and
 * checks it as an endless list and as single numbered pages. Most of it is about order: what a
 * second call, a failure or a reload does to a page that is still on its way.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import type { EnterpriseRecordPage } from '@shared/service/organisation'
import { useEnterpriseRecordPager } from './useEnterpriseRecordPager'

type Page = EnterpriseRecordPage<string>

// The pager logs the failures that these tests cause.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(() => vi.restoreAllMocks())

/** Two rows a page; a row is known by its first letter. */
function pagerOf(append: boolean) {
  const fetchPage = vi.fn<(page: number) => Promise<Page>>()
  const pager = effectScope().run(() => useEnterpriseRecordPager(append, 2, fetchPage, (row) => row[0]))!
  // Reads `more` afresh at each call, and throws when no further page is on offer.
  return { fetchPage, pager, loadMore: () => pager.more.value!.loadMore() }
}

it('appends pages, replaces repeated rows in place, and keeps its rows over a failure', async () => {
  const { fetchPage, pager, loadMore } = pagerOf(true)
  fetchPage
    .mockResolvedValueOnce({ records: ['a', 'b'], total: 5 })
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValueOnce({ records: ['c', 'a2'], total: 5 })
    .mockResolvedValueOnce({ records: [], total: 9 })
  await pager.reload()
  // The second call finds the first still loading and returns without asking, so the pair adds a
  // single 2 to the calls listed below.
  await Promise.all([loadMore(), loadMore()])
  expect([pager.records.value, pager.more.value?.failed, pager.error.value]).toEqual([
    ['a', 'b'],
    true,
    false,
  ])
  await loadMore()
  expect([pager.records.value, pager.secondPageStart.value]).toEqual([['a2', 'b', 'c'], 2])
  // A total of 9 would promise more after page 3, as 3 * 2 = 6, but an empty page ends the list.
  await loadMore()
  expect(pager.more.value).toBeUndefined()
  expect(fetchPage.mock.calls.flat()).toEqual([1, 2, 2, 3])
})

it('drops a further page that a reload has overtaken', async () => {
  const { fetchPage, pager, loadMore } = pagerOf(true)
  let answerLate!: (page: Page) => void
  fetchPage
    .mockResolvedValueOnce({ records: ['a', 'b'], total: 4 })
    .mockReturnValueOnce(new Promise((resolve) => (answerLate = resolve)))
    .mockResolvedValueOnce({ records: ['x'], total: 1 })
  await pager.reload()
  const further = loadMore()
  await pager.reload()
  // The reload has finished by now, so taking this answer would put c and d behind x and set the
  // page to 2.
  answerLate({ records: ['c', 'd'], total: 4 })
  await further
  expect([pager.records.value, pager.page.value, pager.total.value]).toEqual([['x'], 1, 1])
})

it('loads the numbered page that was set, and shows nothing old after a failure', async () => {
  const { fetchPage, pager } = pagerOf(false)
  fetchPage.mockResolvedValueOnce({ records: ['g'], total: 20 }).mockRejectedValueOnce(new Error('offline'))
  pager.page.value = 4
  expect(await pager.reload()).toBe(true)
  // Without `append` there is no `more`, although 4 * 2 = 8 rows are fewer than 20.
  expect([fetchPage.mock.lastCall, pager.more.value]).toEqual([[4], undefined])
  await pager.reload()
  expect([pager.records.value, pager.total.value, pager.error.value]).toEqual([[], 0, true])
})
