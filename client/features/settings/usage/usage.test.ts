/*
 * Runs the usage composables against a fake service that leaves each request open until the test
 * answers it, so answers can arrive late, out of order or after a switch of workspace. openPanel
 * mounts the panel with its prefetch and then a page that runs the composable under test; asked
 * lists the open requests, and answer settles the oldest of a given name. The tests share the
 * reactive account and library objects; the account is put back before each test, while the
 * refresh counter only grows.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type App, createApp, h, reactive, ref } from 'vue'
import { fakeService, type FakeAnswer, ok, refused } from '@/core/http/testing/fakeService'
import { useCountUpNumbers } from './calendar/useCountUpNumbers'
import { useUsageCalendar } from './calendar/useUsageCalendar'
import { useUsageCostPager } from './costs/useUsageCostPager'
import { useUsageDataPrefetch } from './data/useUsageDataPrefetch'
import { useUsageHistory } from './history/useUsageHistory'

const context = reactive({ isEnterpriseContext: false, currentEnterpriseAccountId: null as number | null })
const library = reactive({ refreshTrigger: 0 })
// vi.mock is hoisted above the constants, which works because the mocks read `context` and
// `library` only when a store is asked for.
vi.mock('@/core/account', () => ({
  useAuthStore: () => ({ token: 'token', isAuthenticated: true, user: { id: 1 } }),
  useAccountContextStore: () => context,
}))
vi.mock('@/features/records', () => ({ useTransTaskStore: () => library }))

interface Request {
  /** `page 2`, `daily`, `summary`; a page that asks for the total too ends in `+`. */
  name: string
  params: Record<string, unknown>
  workspace: unknown
  answer(answer: FakeAnswer): void
}

const FAILURE = refused(500)
const mobile = ref(false)
let open: Request[]
let app: App | undefined

/**
 * Even with 0 ms this lets pending promises and due timers run, so that watchers and requests can
 * settle.
 */
const wait = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const enterOrganisation = () =>
  Object.assign(context, { isEnterpriseContext: true, currentEnterpriseAccountId: 501 })

async function asked(): Promise<string[]> {
  await wait()
  return open.map(({ name }) => name)
}

/** Answers the oldest open request of that name. */
async function answer(name: string, given: FakeAnswer): Promise<Request> {
  expect(await asked()).toContain(name)
  const request = open.find((one) => one.name === name)!
  open = open.filter((one) => one !== request)
  request.answer(given)
  await wait()
  return request
}

/**
 * Each row carries its page number as deductTime, so a test can tell which answer a row came from.
 * Without a total the page has no summary.
 */
const pageOf = (current: number, ids: number[], totalDeductTime?: number) =>
  ok({
    current,
    pages: 3,
    total: 60,
    records: ids.map((usageId) => ({ usageId, deductTime: current })),
    summary: totalDeductTime && { totalDeductTime },
  })
const daysOf = (...days: object[]) => ok({ days })

/** Opens the settings panel; the answer shows a page in it. */
function openPanel() {
  // The composable runs in the setup of a child, where inject finds what the panel provides. Show
  // one page per panel: Vue would keep the mounted child, and a second promise would never
  // resolve.
  const page = ref<(() => void) | null>(null)
  const Page = { setup: () => (page.value!(), () => null) }
  app = createApp({ setup: () => (useUsageDataPrefetch(ref(true)), () => page.value && h(Page)) })
  app.mount(document.createElement('div'))
  return <State>(use: () => State) => new Promise<State>((resolve) => (page.value = () => resolve(use())))
}

beforeEach(() => {
  // Noon on 20 December 2026, as months count from 0.
  vi.useFakeTimers({ now: new Date(2026, 11, 20, 12) })
  Object.assign(context, { isEnterpriseContext: false, currentEnterpriseAccountId: null })
  mobile.value = false
  open = []
  fakeService((call) => {
    const {
      url = '',
      params,
      accountContextSnapshot: workspace,
    } = call as typeof call & Record<string, unknown>
    const name = params.page
      ? `page ${params.page}${params.includeSummary ? '+' : ''}`
      : url.split('/').at(-1)!
    return new Promise((resolve) => open.push({ name, params, workspace, answer: resolve }))
  })
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  app?.unmount()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('opens the table on what the panel has fetched ahead, and starts again when a record changes', async () => {
  const show = openPanel()
  await wait(400)
  await answer('page 1+', pageOf(1, [1, 2], 90))
  const table = await show(() => useUsageCostPager(mobile))
  expect([table.records.value.length, table.periodTotal.value, await asked()]).toEqual([2, 90, []])

  // The second page is fetched ahead too, without the `+`, as the total is known.
  await wait(400)
  await answer('page 2', pageOf(2, [3]))
  await table.selectPage(2)
  expect([table.page.value, table.periodTotal.value, await asked()]).toEqual([2, 90, []])

  library.refreshTrigger += 1
  await wait(400)
  expect([table.records.value, table.periodTotal.value, await asked()]).toEqual([[], null, ['page 1+']])
})

it('shows a stale page while it is fetched again, and lets the next page take over the total', async () => {
  const show = openPanel()
  await wait(400)
  await answer('page 1+', pageOf(1, [1], 90))
  // After 30 seconds the cached page is still shown, but counts as stale and is asked for again.
  await wait(30_000)
  const table = await show(() => useUsageCostPager(mobile))
  expect([table.records.value.length, table.periodTotal.value, table.loading.value]).toEqual([1, 90, true])

  // Page 1 with its total is still under way, so page 2 asks for one as well. Its 120 stands, and
  // the 100 that arrives later changes nothing.
  void table.selectPage(2)
  await answer('page 2+', pageOf(2, [2], 120))
  await answer('page 1+', pageOf(1, [1], 100))
  expect([table.page.value, table.periodTotal.value, table.summaryLoading.value]).toEqual([2, 120, false])
})

it('grows on a phone without repeats, keeps its rows through a failure, and retries the same page', async () => {
  mobile.value = true
  enterOrganisation()
  const table = await openPanel()(() => useUsageCostPager(mobile))
  // An organisation bypasses the panel's cache. The page brings no total, so a separate request
  // follows, and its failure isn't taken for one of the page.
  expect((await answer('page 1+', pageOf(1, [1, 2]))).workspace).toBe(501)
  await answer('summary', FAILURE)
  expect([table.failed.value, table.summaryFailed.value]).toEqual([false, true])

  void table.loadMore()
  // An answer that names page 1 when page 2 was asked for counts as a failure, after which
  // loadMore sends nothing.
  await answer('page 2+', pageOf(1, [9]))
  void table.loadMore()
  expect([table.failed.value, table.records.value.length, await asked()]).toEqual([true, 2, []])

  // The retry brings row 2 again; the newer copy replaces the one of page 1, leaving three rows.
  void table.loadPage()
  await answer('page 2+', pageOf(2, [2, 3], 70))
  expect(table.records.value.map(({ usageId, deductTime }) => `${usageId} of page ${deductTime}`)).toEqual([
    '1 of page 1',
    '2 of page 2',
    '3 of page 2',
  ])

  mobile.value = false
  expect([await asked(), table.records.value, table.periodTotal.value]).toEqual([['page 1'], [], 70])
})

it('drops the days and totals of the workspace that was left, and keeps those of the next in step', async () => {
  const calendar = await openPanel()(() => useUsageCalendar(mobile))
  await wait()
  enterOrganisation()
  // These three requests are the personal workspace's, older than the organisation's and so
  // answered first.
  await answer('daily', daysOf({ date: '2026-12-20', totalDeductTime: 5, recordCount: 1 }))
  await answer('summary', ok({ totalDeductTime: 5 }))
  await answer('summary', ok({ totalDeductTime: 5 }))
  expect([calendar.loading.value, calendar.days.value.size, calendar.totals.value]).toEqual([true, 0, null])

  await answer('daily', daysOf({ date: '2026-12-20', totalDeductTime: 9, recordCount: 2 }))
  // The lifetime total of an organisation is a summary that starts at 0: the 80 counts, not the
  // 999.
  const { params } = await answer('summary', ok({ totalDeductTime: 80, lifetimeTotal: 999 }))
  await answer('summary', ok({ totalDeductTime: 9 }))
  expect([params.startDate, params.includeLifetimeTotal]).toEqual([0, undefined])
  expect([calendar.selectedDay.value, calendar.totals.value]).toEqual([{ seconds: 9, count: 2 }, [80, 9]])

  library.refreshTrigger += 1
  expect(await asked()).toEqual(['summary', 'summary', 'daily'])
})

it('fails on a malformed day, pages back and forth from its cache, and always finds its way to today', async () => {
  const calendar = await openPanel()(() => useUsageCalendar(mobile))
  await answer('daily', daysOf({ date: '2026-12-20', totalDeductTime: null, recordCount: 1 }))
  expect(calendar.failed.value).toBe(true)
  // Two calls make one request: a second would be the oldest `daily` below, with other dates than
  // November's.
  void calendar.loadRange()
  void calendar.loadRange()
  await answer('daily', daysOf({ date: '2026-12-20', totalDeductTime: 5, recordCount: 1 }))

  mobile.value = true
  calendar.move(-1)
  const { params } = await answer('daily', daysOf())
  expect([params.startDate, params.endDate]).toEqual([+new Date(2026, 10), +new Date(2026, 11)])
  expect(calendar.selected.value).toBe('2026-11-01')

  // Three months on from November lie in the future.
  mobile.value = false
  await answer('daily', daysOf())
  // The step stops at October to December, the months shown first, so their days come from the
  // cache.
  calendar.move(1)
  expect(await asked()).not.toContain('daily')
  expect(calendar.months.value.map((month) => month.getMonth())).toEqual([9, 10, 11])
  expect(calendar.days.value.get('2026-12-20')?.seconds).toBe(5)
})

it('counts on from the numbers on show, and ends exactly', async () => {
  const totals = ref<[number, number] | null>([1000, 100])
  const { displayed, animating } = await openPanel()(() => useCountUpNumbers(totals))
  expect(displayed.value).toEqual([0, 0])
  // A new target halfway must not cause a jump: counting goes on from the number on show.
  await wait(200)
  const midway = displayed.value!
  expect(midway[0]).toBeGreaterThan(500)
  totals.value = [7, 7]
  expect(displayed.value).toEqual(midway)
  await wait(700)
  expect([displayed.value, animating.value]).toEqual([[7, 7], false])
})

it('shows only the history of the range that was picked last', async () => {
  enterOrganisation()
  const history = await openPanel()(useUsageHistory)
  await answer('page 1', pageOf(1, [1]))
  void history.load()
  await wait()
  history.setFilter(10, 20)
  // The late page 2 of the unfiltered list is dropped, and `loading` stays true for the filtered
  // page 1.
  await answer('page 2', pageOf(2, [2]))
  expect([history.rows.value, history.loading.value]).toEqual([[], true])
  expect((await answer('page 1', pageOf(1, [7]))).params).toMatchObject({ startDate: 10, endDate: 20 })
  expect(history.rows.value).toMatchObject([{ usageId: 7 }])
})
