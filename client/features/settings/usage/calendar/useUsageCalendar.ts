/** The months on show with the usage of their days, and the two totals above them. */
import { computed, onScopeDispose, type Ref, ref, shallowRef, watch } from 'vue'
import type { UsageDay, UsageSummary } from '@shared/service/usage'
import { createLatest } from '@shared/util/latest'
import { createUsageCalendarCache } from '../data/calendarCache'
import { creditUsageApi } from '../data/creditUsageApi'
import { type UsageSource, useUsageSource } from '../data/useUsageSource'
import { type DayRange, getMonthSoFar, getMonthStart, getTrailingMonths, toDateKey } from '../dates'

export interface DayUsage {
  seconds: number
  count: number
}

/** Seconds of all time, and of this month. */
export type UsageTotals = readonly [total: number, thisMonth: number]

const NO_USAGE: DayUsage = { seconds: 0, count: 0 }

/**
 * Should a date come twice, its last entry counts.
 */
const byDate = (days: readonly UsageDay[]): ReadonlyMap<string, DayUsage> =>
  new Map(days.map((day) => [day.date, { seconds: day.totalDeductTime, count: day.recordCount }]))

/**
 * Loads the days of the shown range. `running` names the request under way so that it can be
 * joined, and `latest` shuts out answers to a range or account that was left.
 */
function useDailyUsage({ account, forThisAccount }: UsageSource, range: Readonly<Ref<DayRange>>) {
  const days = shallowRef(byDate([]))
  const loading = ref(false)
  const failed = ref(false)
  const cache = createUsageCalendarCache()
  const latest = createLatest()
  let running: { key: string; done: Promise<void> } | null = null

  async function ask(key: string, timeZone: string): Promise<void> {
    const isValid = forThisAccount(latest.hold())
    const answer = await creditUsageApi
      .getMyUsageDaily(...range.value, timeZone, account.options())
      .catch(() => null)
    // Returns before touching `running`, which may already stand for a newer request.
    if (!isValid()) return
    running = null
    loading.value = false
    failed.value = !answer
    if (!answer) return
    days.value = byDate(answer.days)
    // Days of another workspace are not kept, so they are asked for again when their range comes
    // back.
    if (account.isPersonal.value) cache.set(key, answer.days)
  }

  async function loadRange(): Promise<void> {
    // Read each time: a laptop that travels changes its zone while the client runs.
    const { timeZone } = new Intl.DateTimeFormat().resolvedOptions()
    // The zone belongs to the key because it decides where a day begins, and with it what each day
    // adds up to.
    const key = [account.key.value, ...range.value, timeZone].join(':')
    if (running?.key === key) return running.done
    // Comes before the look into the cache: otherwise a late answer for the former range could
    // replace the cached days of this one.
    latest.cancel()
    const cached = cache.get(key)
    days.value = byDate(cached ?? [])
    loading.value = !cached
    failed.value = false
    // `ask` clears `running` after its first await, so this assignment is in place before that can
    // happen.
    running = cached || !account.canLoad.value ? null : { key, done: ask(key, timeZone) }
    return running?.done
  }

  // `loadRange` after this neither finds old days in the cache nor joins an old request.
  function forget(): void {
    latest.cancel()
    cache.clear()
    running = null
  }
  onScopeDispose(forget)

  return { days, loading, failed, loadRange, forget }
}

function useUsageTotals(source: UsageSource) {
  const totals = shallowRef<UsageTotals | null>(null)
  const summaryLoading = ref(false)
  const summaryFailed = ref(false)
  const latest = createLatest()
  onScopeDispose(latest.cancel)

  async function loadSummary(): Promise<void> {
    const isValid = source.forThisAccount(latest.begin())
    // Read once before the requests, so that the answers are interpreted for the same kind of
    // workspace they were asked for.
    const lifetime = source.account.isPersonal.value
    const totalsOf = (all: UsageSummary, month: UsageSummary): UsageTotals => [
      (lifetime ? all.lifetimeTotal : undefined) ?? all.totalDeductTime,
      month.totalDeductTime,
    ]
    // One past the present moment, because the end of a range is not part of it.
    const allTime: DayRange = [0, Date.now() + 1]
    const thisMonth = getMonthSoFar()
    const [all, month] = [source.peekSummary(allTime, true), source.peekSummary(thisMonth)]
    // Shows known totals at once, even stale ones, but not one without the other.
    totals.value = all && month ? totalsOf(all.data, month.data) : null
    summaryFailed.value = false
    summaryLoading.value = !(all?.fresh && month?.fresh)
    // Two fresh totals need no request.
    if (!summaryLoading.value || !source.account.canLoad.value) return

    const asked = [source.summary(allTime, lifetime), source.summary(thisMonth)] as const
    // If either request fails, both count as failed, and the totals already on show stay.
    const answers = await Promise.all(asked).catch(() => null)
    if (!isValid()) return
    summaryLoading.value = false
    summaryFailed.value = !answers
    if (answers) totals.value = totalsOf(...answers)
  }

  return { totals, summaryLoading, summaryFailed, loadSummary }
}

/**
 * Ties the months to the data. `anchor` is the start of the last month on show; the months and the
 * range follow from it, and the watcher below turns a change of account, revision or months into
 * loads.
 */
export function useUsageCalendar(mobile: Readonly<Ref<boolean>>) {
  const source = useUsageSource()
  const anchor = shallowRef(getMonthStart(new Date()))
  const monthCount = computed(() => (mobile.value ? 1 : 3))
  const months = computed(() => getTrailingMonths(anchor.value, monthCount.value))
  // From the start of the first month up to, but without, the start of the month after the last:
  // with May as the anchor and three months, 1 March to 1 June.
  const range = computed((): DayRange => [
    months.value[0]!.getTime(),
    getMonthStart(anchor.value, 1).getTime(),
  ])
  const selected = ref(toDateKey(new Date()))
  const { forget, ...daily } = useDailyUsage(source, range)
  const summary = useUsageTotals(source)

  // Compares the keys as text, which relies on their text order being the order of the dates.
  function isShown(day: string): boolean {
    const [first, next] = range.value.map((time) => toDateKey(new Date(time)))
    return day >= first! && day < next!
  }

  // On the immediate run there are no earlier values, so it counts as another account and
  // everything is loaded.
  watch(
    [source.account.key, source.revision, months],
    ([key, revision], [keyBefore, revisionBefore]) => {
      const isOtherAccount = key !== keyBefore
      if (isOtherAccount || revision !== revisionBefore) {
        // Must come before `loadRange`, which would otherwise find the days of the old revision in
        // the cache.
        forget()
        void summary.loadSummary()
      }
      // A selected day that is still on show is kept while paging; otherwise today is taken if
      // shown, else the first day of the anchor month.
      if (isOtherAccount || !isShown(selected.value)) {
        const today = toDateKey(new Date())
        selected.value = isShown(today) ? today : toDateKey(anchor.value)
      }
      void daily.loadRange()
    },
    { immediate: true },
  )

  /** Stops at the current month: after single steps on a narrow window, a step of three may be too long. */
  function move(step: -1 | 1): void {
    const [wanted, current] = [
      getMonthStart(anchor.value, step * monthCount.value),
      getMonthStart(new Date()),
    ]
    // With three months on show, April as the anchor and May as the current month, a step forward
    // wants July and gets May.
    const next = wanted > current ? current : wanted
    // Compared by time, since two Date objects are never equal by `!==`; setting an equal month
    // would set off the watcher for nothing.
    if (next.getTime() !== anchor.value.getTime()) anchor.value = next
  }

  return {
    ...daily,
    ...summary,
    months,
    selected,
    selectedDay: computed(() => daily.days.value.get(selected.value) ?? NO_USAGE),
    move,
  }
}
