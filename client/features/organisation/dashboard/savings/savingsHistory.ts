/** Fetches the six months that the savings are worked out from. */
import type { EnterpriseUsageRecord } from '@shared/service/organisationCosts'
import { countDays, type DateRange, endOfDay, startOfDay, startOfMonth } from '../../report/calendar'
import { costsApi } from '../../report/costsApi'
import { isFigure } from '../../report/figures'
import { buildSavingsSummary, getUsageRecordTime, type SavingsRates, type SavingsSummary } from './savings'

const MONTHS = 6
/** The service answers for a month or so at once. */
const CHUNKS = 6
/**
 * Shared by both uses of inBatches, which nest: three chunks run side by side, each with up to
 * three pages under way, so at most nine page requests are open together.
 */
const AT_ONCE = 3
const RECORDS_PAGE_SIZE = 200
const PROBE_PAGE_SIZE = 100

/** From the same day six months ago, or from that month's last day when it is shorter. */
export function savingsRange(now: number): DateRange {
  // The day offset counts from the first of the month and can run past a short month. On 31
  // August, 30 days after 1 February is already in March. `lastDay` is the day before 1 March, and
  // the smaller of the two wins.
  const sameDay = startOfDay(startOfMonth(now, -MONTHS), new Date(now).getDate() - 1)
  const lastDay = startOfDay(startOfMonth(now, 1 - MONTHS), -1)
  return { startDate: Math.min(sameDay, lastDay), endDate: endOfDay(now) }
}

/**
 * Cuts at whole days, rounded down: 184 days start their chunks at day 0, 30, 61, 92, 122 and 153.
 * Each chunk ends a millisecond before the next begins, so no moment is counted twice or left out.
 */
export function splitSavingsRange({ startDate, endDate }: DateRange): DateRange[] {
  const startOf = (chunk: number): number =>
    startOfDay(startDate, Math.floor((countDays(startDate, endDate) * chunk) / CHUNKS))
  return Array.from({ length: CHUNKS }, (_, chunk) => ({
    startDate: startOf(chunk),
    endDate: startOf(chunk + 1) - 1,
  }))
}

/**
 * Results keep the order of the items. A batch starts only when the one before it is complete, and
 * one failure rejects the whole, so later batches are never asked for.
 */
async function inBatches<Item, Result>(
  items: Item[],
  fetchOne: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = []
  for (let at = 0; at < items.length; at += AT_ONCE) {
    results.push(...(await Promise.all(items.slice(at, at + AT_ONCE).map(fetchOne))))
  }
  return results
}

async function fetchRecords(chunk: DateRange, signal: AbortSignal): Promise<EnterpriseUsageRecord[]> {
  const fetchPage = (pageNum: number) =>
    costsApi.getMemberUsage({ ...chunk, pageNum, pageSize: RECORDS_PAGE_SIZE }, { signal })
  const first = await fetchPage(1)
  const total = first.total ?? first.records.length
  // Goes by the page size that the service reports, which may differ from the one asked for: 450
  // records make three pages of 200, but five of 100. With no records the list of further pages is
  // empty.
  const pageCount = Math.ceil(total / (first.pageSize || RECORDS_PAGE_SIZE))
  const others = await inBatches(
    Array.from({ length: pageCount - 1 }, (_, at) => at + 2),
    fetchPage,
  )
  // Records can shift between pages while these are fetched. One that came twice counts once, and
  // one that slipped through leaves the map short of `total`, which fails the load instead of
  // understating the usage.
  const byId = new Map(
    [first, ...others].flatMap(({ records }) => records).map((record) => [record.id, record]),
  )
  if (byId.size < total) throw new Error('Enterprise usage records are incomplete')
  return [...byId.values()]
}

/** Null when the service cannot tell. */
async function probeEarlierUsage(start: number, signal: AbortSignal): Promise<boolean | null> {
  // A record without a time is taken to lie at `start`, so it proves nothing.
  const isEarlier = (record: EnterpriseUsageRecord): boolean =>
    (record.rawDuration ?? 0) > 0 && (getUsageRecordTime(record) ?? start) < start
  try {
    for (let pageNum = 1; ; pageNum += 1) {
      const query = { startDate: 0, endDate: start - 1, pageNum, pageSize: PROBE_PAGE_SIZE }
      const { records, total, pageSize } = await costsApi.getMemberUsage(query, { signal })
      if (records.some(isEarlier)) return true
      // With 250 records in pages of 100, the third page is the last, as 300 covers them.
      if (records.length === 0 || pageNum * (pageSize || PROBE_PAGE_SIZE) >= (total ?? records.length))
        return false
    }
  } catch (error) {
    if (!signal.aborted) console.error('Unable to confirm translation usage before the savings range:', error)
    return null
  }
}

export async function loadSavingsSummary(
  range: DateRange,
  rates: SavingsRates,
  signal: AbortSignal,
): Promise<SavingsSummary> {
  const chunks = splitSavingsRange(range)
  const overviews = await Promise.all(
    chunks.map((chunk, at) =>
      costsApi.getUsageOverview(
        { ...chunk, granularity: 'day', includeUsageBeforeStart: at === 0 || undefined },
        { signal },
      ),
    ),
  )
  // Records are costly to page through, so they are fetched only if some day of a trend lacks its
  // duration. An overview without a trend doesn't ask for them.
  const hasDurations = overviews.every((overview) =>
    (overview?.trend ?? []).every(({ rawUsageTime }) => isFigure(rawUsageTime)),
  )
  const records = hasDurations
    ? null
    : (await inBatches(chunks, (chunk) => fetchRecords(chunk, signal))).flat()
  const summary = buildSavingsSummary(records, overviews, range.startDate, range.endDate, rates)

  // Six empty months may also be a history that the service has lost. Only then does it matter what came before.
  if (summary.durationSeconds === 0 && overviews.every((overview) => overview?.totalCost === 0)) {
    const hadUsage = overviews[0]?.hasUsageBeforeStart ?? (await probeEarlierUsage(range.startDate, signal))
    if (hadUsage === null) throw new Error('Enterprise savings history is unavailable')
  }
  return summary
}
