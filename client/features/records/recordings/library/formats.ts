/** How the dates, lengths and sizes of recordings are written. */

let dateFormat: Intl.DateTimeFormat | undefined

/** In the system's own format. One formatter serves all rows: making one is what takes the time. */
export function formatRecordedOn(startedAt: number): string {
  const date = new Date(startedAt)
  if (Number.isNaN(date.getTime())) return ''
  dateFormat ??= new Intl.DateTimeFormat(undefined, {
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  })
  return dateFormat.format(date)
}

/** 1:15; the minutes go on beyond an hour. */
export function formatMinutes(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

export const formatFileSize = (bytes = 0): string =>
  bytes >= 1e9 ? `${(bytes / 1e9).toFixed(2)} GB` : `${(bytes / 1e6).toFixed(1)} MB`
