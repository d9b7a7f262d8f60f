/** How the dates, lengths and sizes of recordings are written. */
import { formatFileSize } from '@/locales'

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

export const formatRecordingSize = (bytes = 0): string =>
  formatFileSize(bytes, bytes < 1e9 ? 'megabyte' : 'gigabyte')
