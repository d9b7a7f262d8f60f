/** How times and durations are written, the same in every language. */

type Moment = Date | number | string | null | undefined

const HOUR_MS = 3_600_000

const two = (value: number): string => String(value).padStart(2, '0')

const wholeSeconds = (seconds: number | null | undefined): number => Math.max(0, Math.floor(seconds || 0))

/** Seconds as 01:02:05; the hours go on beyond a day. */
export function formatDurationClock(seconds?: number | null): string {
  const total = wholeSeconds(seconds)
  return [Math.floor(total / 3600), Math.floor(total / 60) % 60, total % 60].map(two).join(':')
}

/** Seconds as hours with at most one decimal: 1.5, 2. */
export const formatHours = (seconds?: number | null): string =>
  ((seconds || 0) / 3600).toFixed(1).replace(/\.0$/, '')

/** Milliseconds as 03:07, from an hour on as 1:02:03. */
export function formatPlaybackTime(milliseconds: number): string {
  const total = wholeSeconds(milliseconds / 1000)
  const hours = Math.floor(total / 3600)
  const rest = `${two(Math.floor(total / 60) % 60)}:${two(total % 60)}`
  return hours > 0 ? `${hours}:${rest}` : rest
}

function toDate(moment: Moment): Date | null {
  if (!moment) return null
  const date = new Date(moment)
  return Number.isNaN(date.getTime()) ? null : date
}

/** Local time by a pattern of YYYY, MM, DD, HH, mm and ss; no moment gives an empty text. */
export function formatDateTime(moment: Moment, pattern = 'YYYY.MM.DD HH:mm:ss'): string {
  const date = toDate(moment)
  if (!date) return ''
  const parts: Record<string, string> = {
    YYYY: String(date.getFullYear()).padStart(4, '0'),
    MM: two(date.getMonth() + 1),
    DD: two(date.getDate()),
    HH: two(date.getHours()),
    mm: two(date.getMinutes()),
    ss: two(date.getSeconds()),
  }
  return pattern.replace(/YYYY|MM|DD|HH|mm|ss/g, (token) => parts[token] ?? token)
}

/** The same for the next full hour, unless the moment is one. */
export function formatDateTimeCeilHour(moment: Moment, pattern = 'YYYY.MM.DD HH:00'): string {
  const date = toDate(moment)
  if (!date) return ''
  const intoHourMs = (date.getMinutes() * 60 + date.getSeconds()) * 1000 + date.getMilliseconds()
  return formatDateTime(date.getTime() + (intoHourMs > 0 ? HOUR_MS - intoHourMs : 0), pattern)
}
