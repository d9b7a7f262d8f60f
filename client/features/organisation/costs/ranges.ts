/** The date ranges of the cost reports: where they begin, and how long they may be. */
import { computed, shallowRef, type WritableComputedRef } from 'vue'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { countDays, type DateRange, endOfDay, startOfDay, startOfMonth } from '../report/calendar'

export const MAX_USAGE_RANGE_DAYS = 180
export const MAX_PERIOD_RANGE_DAYS = 366

export const monthToDate = (now = Date.now()): DateRange => ({
  startDate: startOfMonth(now),
  endDate: endOfDay(now),
})

export const lastDays = (days: number, now = Date.now()): DateRange => ({
  startDate: startOfDay(now, 1 - days),
  endDate: endOfDay(now),
})

const previousMonth = (now = Date.now()): DateRange => ({
  startDate: startOfMonth(now, -1),
  endDate: startOfMonth(now) - 1,
})

/** Each is worked out when it is chosen: the page may have been open since yesterday. */
export const dateShortcuts = () =>
  (
    [
      ['costTable.lastWeek', () => lastDays(7)],
      ['costTable.monthToDate', monthToDate],
      ['costTable.previousMonth', previousMonth],
    ] as const
  ).map(([label, rangeNow]) => ({
    text: t(label),
    value: () => Object.values(rangeNow()).map((time) => new Date(startOfDay(time))),
  }))

export const isRangeWithinDays = (start: number, end: number, limit = MAX_USAGE_RANGE_DAYS): boolean =>
  start <= end && countDays(start, end) <= limit

/** Cleared, it returns to its default; a range that is too long is refused with a warning. */
export function useLimitedRange<Default extends DateRange | null>(
  defaultRange: () => Default,
  days: number,
): WritableComputedRef<DateRange | Default, DateRange | null> {
  const range = shallowRef<DateRange | Default>(defaultRange())
  return computed({
    get: () => range.value,
    set(chosen) {
      if (!chosen || isRangeWithinDays(chosen.startDate, chosen.endDate, days))
        range.value = chosen ?? defaultRange()
      else toast.warning(t('costTable.maxRangeTip', { days }))
    },
  })
}
