/** The days and months of a caller's time zone. */

const HOUR_MS = 3_600_000
/** Every zone's midnight falls on a quarter of an hour. */
const QUARTER_MS = HOUR_MS / 4

export interface Bucket {
  /** YYYY-MM-DD or YYYY-MM. */
  name: string
  from: number
  /** No longer belongs to it. */
  to: number
}

/** The whole days or months that a range touches. Throws a RangeError for a zone that doesn't exist. */
export function bucketsOf(from: number, to: number, unit: 'day' | 'month', timeZone: string): Bucket[] {
  // Swedish writes dates in just that form.
  const dates = new Intl.DateTimeFormat('sv-SE', { timeZone })
  const nameOf = (utcMidnight: number): string => new Date(utcMidnight).toISOString().slice(0, 10)

  /** Searched for, since a clock change may skip midnight or repeat it. */
  function firstMomentOf(utcMidnight: number): number {
    let [early, late] = [utcMidnight - 16 * HOUR_MS, utcMidnight + 16 * HOUR_MS]
    while (late - early > QUARTER_MS) {
      const middle = (early + late) / 2
      if (dates.format(middle) < nameOf(utcMidnight)) early = middle
      else late = middle
    }
    return late
  }

  const date = new Date(dates.format(from))
  if (unit === 'month') date.setUTCDate(1)
  const buckets: Bucket[] = []
  for (let start = firstMomentOf(date.getTime()); start <= to; start = buckets.at(-1)!.to) {
    const name = nameOf(date.getTime()).slice(0, unit === 'day' ? 10 : 7)
    const next =
      unit === 'day' ? date.setUTCDate(date.getUTCDate() + 1) : date.setUTCMonth(date.getUTCMonth() + 1)
    buckets.push({ name, from: start, to: firstMomentOf(next) })
  }
  return buckets
}
