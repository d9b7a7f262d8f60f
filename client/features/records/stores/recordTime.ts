/** The times of a record, as the service writes them and as the detail shows them. */
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec']

/** ms since the epoch; null for what is no time. */
export function parseRecordTime(value: unknown): number | null {
  if (typeof value === 'number') return Number.isFinite(value) ? value : null
  if (typeof value !== 'string' || !value.trim()) return null
  return [Number(value), Date.parse(value)].find(Number.isFinite) ?? null
}

export function formatRecordDuration(seconds: number | undefined): string {
  const total = Math.ceil(Math.max(0, Number.isFinite(seconds) ? Number(seconds) : 0) / 60)
  const [hours, minutes] = [Math.floor(total / 60), total % 60]
  if (hours === 0) return `${minutes} min`
  return minutes === 0 ? `${hours} hr` : `${hours} hr ${minutes} min`
}

/** "Mar 5, 2025 · 9:07 AM · 1 hr 2 min", the same in every interface language. */
export function formatRecordDateLine(createTime: unknown, seconds: number | undefined): string {
  const duration = formatRecordDuration(seconds)
  const date = new Date(parseRecordTime(createTime) ?? Number.NaN)
  if (Number.isNaN(date.getTime())) return duration
  const hours = date.getHours()
  const day = `${MONTHS[date.getMonth()]} ${date.getDate()}, ${date.getFullYear()}`
  const clock = `${hours % 12 || 12}:${String(date.getMinutes()).padStart(2, '0')} ${hours < 12 ? 'AM' : 'PM'}`
  return `${day} · ${clock} · ${duration}`
}
