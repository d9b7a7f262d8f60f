/** Which notices were dismissed on this device, by any account, and when they may come back. */
import * as v from 'valibot'
import { readLocalText, writeLocalMark } from '@/core/platform'
import { optional } from '@shared/service/contract'
import type { AppNotification } from '@shared/service/product'

/**
 * The whole map of dismissals lies under this one key as JSON, so each save rewrites every entry.
 */
const STORAGE_KEY = 'rovuze.dismissedNotifications'
const HOUR_MS = 3_600_000
const DISMISSED_DISPLAY_ONCE_RETENTION_DAYS = 180

const dismissal = v.object({
  dismissedAt: v.number(),
  displayOnce: optional(v.boolean(), false),
  repeatIntervalHours: optional(v.number()),
})
/**
 * An id may stand without a record; readStoredDismissals then drops it instead of failing the
 * parse.
 */
const storedDismissals = v.record(v.string(), optional(dismissal))

export type DismissedNotificationRecord = v.InferOutput<typeof dismissal>
export type Dismissals = Record<string, DismissedNotificationRecord>

/**
 * An absent key reads as an empty map. One malformed record fails the whole parse, and then no
 * dismissal counts, not even the sound ones beside it.
 */
function readStoredDismissals(): [string, DismissedNotificationRecord][] {
  try {
    const stored = v.parse(storedDismissals, JSON.parse(readLocalText(STORAGE_KEY) ?? '{}'))
    return Object.entries(stored).flatMap(([id, record]) => (record ? [[id, record]] : []))
  } catch (error) {
    console.warn('[notification] the dismissals could not be read:', error)
    return []
  }
}

/**
 * A repeating notice with 24 hours is held back at an age of 23.9 hours and free at exactly 24. A
 * record with neither rule is out of force at once, so the next read removes it.
 */
function isInForce({ dismissedAt, displayOnce, repeatIntervalHours = 0 }: DismissedNotificationRecord) {
  const age = Date.now() - dismissedAt
  if (displayOnce) return age <= DISMISSED_DISPLAY_ONCE_RETENTION_DAYS * 24 * HOUR_MS
  return repeatIntervalHours > 0 && age < repeatIntervalHours * HOUR_MS
}

function saveDismissedNotifications(dismissals: Dismissals): void {
  if (!writeLocalMark(STORAGE_KEY, JSON.stringify(dismissals))) {
    console.warn('[notification] the dismissals could not be stored')
  }
}

/** Those that have run out are removed from the storage on the way. */
export function readDismissedNotifications(): Dismissals {
  const stored = readStoredDismissals()
  const kept = stored.filter(([, record]) => isInForce(record))
  const dismissals = Object.fromEntries(kept)
  // Text that failed to parse gives 0 kept of 0 stored, so it is not overwritten here; the next
  // dismissal replaces it.
  if (kept.length < stored.length) saveDismissedNotifications(dismissals)
  return dismissals
}

export function recordNotificationDismissal({ id, displayOnce, repeatIntervalHours }: AppNotification): void {
  const record = { dismissedAt: Date.now(), displayOnce, repeatIntervalHours }
  // Going through the read carries over the other records still in force; an older record of the
  // same id is replaced, and its time starts anew.
  saveDismissedNotifications({ ...readDismissedNotifications(), [id]: record })
}

/** The notice's present rule counts before the one that it had when it was dismissed. */
export function isNotificationVisible(notice: AppNotification, dismissals: Dismissals): boolean {
  const record = dismissals[notice.id]
  if (!record) return true
  if (notice.displayOnce || record.displayOnce) return false
  // A notice dismissed with 24 hours that now says 1 is visible again after 2 hours. Zero hours
  // hold nothing back.
  const hours = notice.repeatIntervalHours ?? record.repeatIntervalHours ?? 0
  return hours <= 0 || Date.now() >= record.dismissedAt + hours * HOUR_MS
}

/**
 * Object keys are strings, so the ids are turned back into numbers; a key such as "abc" becomes
 * NaN and is filtered out.
 */
export const getDisplayOnceNotificationIds = (dismissals: Dismissals): number[] =>
  Object.entries(dismissals)
    .filter(([, { displayOnce }]) => displayOnce)
    .map(([id]) => Number(id))
    .filter(Number.isFinite)
