import { isRecord } from '@shared/util/record'

/**
 * What another window has stored, with the single fields laid over it that have changed here, from `before` to
 * `now`. All three come from JSON. A list is one value.
 */
export function layChangesOver(stored: unknown, before: unknown, now: unknown): unknown {
  if (!isRecord(stored) || !isRecord(before) || !isRecord(now)) {
    return JSON.stringify(before) === JSON.stringify(now) ? stored : now
  }
  const fields = Object.keys({ ...stored, ...before, ...now })
  // A field that is gone here has no value, and so isn't written.
  return Object.fromEntries(
    fields.map((field) => [field, layChangesOver(stored[field], before[field], now[field])]),
  )
}
