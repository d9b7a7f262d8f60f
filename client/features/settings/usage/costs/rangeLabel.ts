import { formatDate, formatDateRange } from '@/locales'
import { type DayRange, getMonthStart, getTomorrowMidnight } from '../dates'

/** "Dec 2026" for a whole month, or all that there is of this one; else "Dec 1 – 15, 2026". */
export function formatRangeLabel(range: DayRange | null): string {
  if (!range) return '—'
  const [from, to] = range
  const first = new Date(from)
  const monthEnd = Math.min(getMonthStart(first, 1).getTime(), getTomorrowMidnight())
  if (first.getDate() === 1 && to === monthEnd) {
    return formatDate(first, { year: 'numeric', month: 'short' })
  }
  return formatDateRange(from, to - 1, { year: 'numeric', month: 'short', day: 'numeric' })
}
