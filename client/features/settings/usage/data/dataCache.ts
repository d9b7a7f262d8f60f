/** Pages and totals of the personal workspace. A stale one may be shown while the service is asked again. */
import type { UsagePage, UsageSummary } from '@shared/service/usage'
import { type Clock, createCacheScope, createExpiringTable, type ExpiringTable } from './cacheParts'
import { checkUsagePage, type CreditUsageApi, quietUsageOptions } from './creditUsageApi'

/**
 * Up to this age an entry is served without a request. Between it and `LIFE_MS` it can be shown,
 * but a fetch asks the service again.
 */
const FRESH_MS = 30_000
const LIFE_MS = 300_000
const MAX_PAGES = 20
const MAX_SUMMARIES = 8

export interface Peeked<Data> {
  data: Data
  fresh: boolean
}

/**
 * Whether a summary was asked for is not part of the key, so a cached page may come without one.
 */
const pageKey = (page: number, size: number, startDate: number, endDate: number): string =>
  `page:${startDate}:${endDate}:${size}:${page}`

/** The total of all time is asked for up to the present moment, which never repeats. */
const summaryKey = (startDate: number, endDate: number, lifetime: boolean): string =>
  `summary:${startDate === 0 ? 'all' : `${startDate}:${endDate}`}:lifetime:${lifetime}`

/**
 * Both tables share one scope, so a change of account empties them together and invalidates what
 * is under way.
 */
export function createUsageDataCache(
  api: Pick<CreditUsageApi, 'getMyUsagePage' | 'getMyUsageSummary'>,
  accountKey: () => string,
  now: Clock = Date.now,
) {
  const pages = createExpiringTable<UsagePage>(MAX_PAGES, now)
  const summaries = createExpiringTable<UsageSummary>(MAX_SUMMARIES, now)
  const scope = createCacheScope(accountKey, [pages, summaries])
  const options = quietUsageOptions(null)

  // Enters the scope before looking, so that entries of a former account are cleared first. It
  // makes no request.
  function peek<Data>(table: ExpiringTable<Data>, key: string): Peeked<Data> | undefined {
    scope.enter()
    const hit = table.get(key)
    return hit && { data: hit.value, fresh: hit.ageMs < FRESH_MS }
  }

  // Answers from a fresh entry or by a request shared among callers of the same key. Either way
  // the promise rejects if the account has changed or the cache was cleared since the call.
  function fetchInto<Data>(table: ExpiringTable<Data>, key: string, ask: () => Promise<Data>): Promise<Data> {
    const isValid = scope.enter()
    function whileValid<Value>(value: Value): Value {
      if (!isValid()) throw new Error('Usage cache invalidated')
      return value
    }
    const hit = peek(table, key)
    // Checked after the promise resolves, because the account may change between the call and the
    // moment the caller gets the data.
    if (hit?.fresh) return Promise.resolve(hit.data).then(whileValid)
    return scope.share(key, async () => {
      // Checks twice: before the request is sent, as `share` starts it a moment later, and after
      // the answer. An outdated answer throws here and so doesn't reach the table.
      const data = whileValid(await whileValid(ask)())
      table.set(key, data, LIFE_MS)
      return data
    })
  }

  return {
    peekPage: (page: number, size: number, startDate: number, endDate: number) =>
      peek(pages, pageKey(page, size, startDate, endDate)),

    // The first page brings the summary unless told otherwise. The page check runs inside the
    // fetch, so a wrong page is not stored.
    page: (page: number, size: number, startDate: number, endDate: number, includeSummary = page === 1) =>
      fetchInto(pages, pageKey(page, size, startDate, endDate), async () =>
        checkUsagePage(
          await api.getMyUsagePage(page, size, startDate, endDate, options, includeSummary),
          page,
        ),
      ),

    peekSummary: (startDate: number, endDate: number, lifetime = false) =>
      peek(summaries, summaryKey(startDate, endDate, lifetime)),

    summary: (startDate: number, endDate: number, lifetime = false) =>
      fetchInto(summaries, summaryKey(startDate, endDate, lifetime), () =>
        api.getMyUsageSummary(startDate, endDate, options, lifetime),
      ),

    clear: scope.clear,
  }
}

export type UsageDataCache = ReturnType<typeof createUsageDataCache>
