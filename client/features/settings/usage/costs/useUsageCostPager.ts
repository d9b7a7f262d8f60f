/** The usage records of a range of days, a page at a time, and the total of that range. */
import { computed, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import type { UsagePage, UsageRecord } from '@shared/service/usage'
import { createLatest, type IsCurrent } from '@shared/util/latest'
import { PREFETCH_DELAY_MS } from '../data/useUsageDataPrefetch'
import { type UsageSource, useUsageSource } from '../data/useUsageSource'
import { type DayRange, getDayStart, getMonthStart, getUsageDayRange } from '../dates'

type Range = Readonly<Ref<DayRange | null>>

/** A record that comes again keeps its place and takes the newer content. */
const withoutRepeats = (records: readonly UsageRecord[]): UsageRecord[] => [
  ...new Map(records.map((record) => [record.usageId, record])).values(),
]

/**
 * The total can come by its own request or along with a page. Both ways start with `begin` on the
 * same `latest`, so the one started last decides.
 */
function createPeriodTotal(source: UsageSource, range: Range) {
  const periodTotal = ref<number | null>(null)
  const summaryLoading = ref(false)
  const summaryFailed = ref(false)
  const latest = createLatest()

  function begin(): IsCurrent {
    summaryLoading.value = true
    summaryFailed.value = false
    return source.forThisAccount(latest.begin())
  }

  /** Without an answer it has failed, and a total that is known stays. */
  function settle(answer: { totalDeductTime: number } | null): void {
    summaryLoading.value = false
    summaryFailed.value = !answer
    if (answer) periodTotal.value = answer.totalDeductTime
  }

  async function loadSummary(): Promise<void> {
    if (!range.value || !source.account.canLoad.value) return
    const isValid = begin()
    const cached = source.peekSummary(range.value)
    // Settles at once, which also ends the loading state that `begin` has just set.
    if (cached?.fresh) return settle(cached.data)
    // A stale total stays on show while the service is asked again.
    if (cached) periodTotal.value = cached.data.totalDeductTime
    const answer = await source.summary(range.value).catch(() => null)
    if (isValid()) settle(answer)
  }

  /** Hands the total to a page load, which passes on its answer, or null for a failure. */
  function expectWithPage(days: DayRange, cached?: UsagePage): (answer: UsagePage | null) => void {
    const isValid = begin()
    if (cached)
      periodTotal.value = (cached.summary ?? source.peekSummary(days)?.data)?.totalDeductTime ?? null
    return (answer) => {
      if (!isValid()) return
      // A page can come without a summary, for instance from the cache after it was fetched
      // without one. The total is then asked for by itself.
      if (answer && !answer.summary) void loadSummary()
      else settle(answer?.summary ?? null)
    }
  }

  function cancel(): void {
    latest.cancel()
    summaryLoading.value = false
  }

  return { exposed: { periodTotal, summaryLoading, summaryFailed, loadSummary }, expectWithPage, cancel }
}

export function useUsageCostPager(mobile: Readonly<Ref<boolean>>) {
  const source = useUsageSource()
  const startDate = ref<string | null>(String(getMonthStart(new Date()).getTime()))
  const endDate = ref<string | null>(String(getDayStart(new Date()).getTime()))
  const range = computed(() => getUsageDayRange(startDate.value, endDate.value))
  const total = createPeriodTotal(source, range)
  const { periodTotal, summaryLoading, summaryFailed } = total.exposed

  const records = shallowRef<readonly UsageRecord[]>([])
  const page = ref(1)
  const pageCount = ref(0)
  const totalCount = ref(0)
  const loading = ref(false)
  const failed = ref(false)
  const hasMore = computed(() => page.value < pageCount.value)
  const latest = createLatest()
  let requestedPage = 1
  let prefetchTimer: ReturnType<typeof setTimeout> | undefined

  // On mobile a page after the first is added to the rows on show; otherwise it replaces them.
  // Page 2 may be shown twice, from the cache and then from the answer: its rows are merged by
  // `usageId` instead of doubled.
  function show(answer: UsagePage): void {
    const earlier = mobile.value && answer.current > 1 ? records.value : []
    records.value = withoutRepeats([...earlier, ...answer.records])
    page.value = answer.current
    pageCount.value = answer.pages
    totalCount.value = answer.total
  }

  /** A load that is given up would have brought the total: the one that replaces it takes that over. */
  const needsTotal = (wanted: number): boolean =>
    (periodTotal.value === null && (wanted === 1 || !summaryLoading.value)) ||
    (loading.value && summaryLoading.value)

  // Without an argument it repeats the page last asked for, which serves as a retry after a
  // failure.
  async function loadPage(wanted = requestedPage): Promise<void> {
    const days = range.value
    // A second request for the page already loading is ignored, while one for another page takes
    // its place.
    if (!days || !source.account.canLoad.value || (loading.value && wanted === requestedPage)) return
    clearTimeout(prefetchTimer)
    const isValid = source.forThisAccount(latest.begin())
    const cached = source.peekPage(wanted, days)
    // Must be decided before `loading` is set below, because `needsTotal` reads from it whether an
    // earlier load is being given up.
    const takeTotal = needsTotal(wanted) ? total.expectWithPage(days, cached?.data) : null
    requestedPage = wanted
    failed.value = false
    loading.value = true
    // Shows a cached page even if stale; should the request fail, its rows stay beside the
    // failure.
    if (cached) show(cached.data)

    const answer = cached?.fresh
      ? cached.data
      : await source.page(wanted, days, !!takeTotal).catch(() => null)
    if (!isValid()) return
    loading.value = false
    failed.value = !answer
    // Called with null as well, so that a failed page also ends the loading of the total.
    takeTotal?.(answer)
    if (!answer) return
    show(answer)
    if (!hasMore.value) return
    // Fetches the next page ahead, unless another load or a cancel has come in the meantime.
    prefetchTimer = setTimeout(() => isValid() && source.prefetchPage(wanted + 1, days), PREFETCH_DELAY_MS)
  }

  function cancel(): void {
    clearTimeout(prefetchTimer)
    latest.cancel()
    total.cancel()
    loading.value = false
  }

  // Joined to a text, so that a range computed anew with the same bounds isn't taken for a new
  // list.
  const listKey = computed(() => [source.account.key.value, source.revision.value, range.value].join())
  watch(
    [listKey, mobile],
    ([key], [keyBefore]) => {
      cancel()
      // Rows are dropped on a change of `mobile` too, because pages are stacked in one layout and
      // replaced in the other.
      records.value = []
      page.value = requestedPage = 1
      // A mere change of layout keeps the counts and the total, which are still true of the same
      // list.
      if (key !== keyBefore) {
        pageCount.value = totalCount.value = 0
        periodTotal.value = null
        failed.value = summaryFailed.value = false
      }
      void loadPage(1)
    },
    { immediate: true },
  )
  onScopeDispose(cancel)

  async function selectPage(wanted: number): Promise<void> {
    // With no pages known yet, `pageCount` is 0 and every choice is ignored.
    if (wanted >= 1 && wanted <= pageCount.value && wanted !== page.value) await loadPage(wanted)
  }

  async function loadMore(): Promise<void> {
    // Stops after a failure, so that scrolling at the end of the list doesn't repeat a failing
    // request; `loadPage` is the way to try again.
    if (mobile.value && hasMore.value && !failed.value) await loadPage(page.value + 1)
  }

  return {
    ...total.exposed,
    startDate,
    endDate,
    range,
    records,
    page,
    totalCount,
    loading,
    failed,
    hasMore,
    selectPage,
    loadMore,
    loadPage,
  }
}
