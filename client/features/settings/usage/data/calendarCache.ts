import type { UsageDay } from '@shared/service/usage'
import { type Clock, createExpiringTable } from './cacheParts'

const LIFE_MS = 60_000
const MAX_RANGES = 4

/** So that paging back and forth through recent months asks the service once. */
export function createUsageCalendarCache(now: Clock = Date.now) {
  const ranges = createExpiringTable<UsageDay[]>(MAX_RANGES, now)
  return {
    get: (key: string): UsageDay[] | undefined => ranges.get(key)?.value,
    set: (key: string, days: UsageDay[]): void => ranges.set(key, days, LIFE_MS),
    clear: ranges.clear,
  }
}
