/** Whose use of the client is recorded: a small sample, decided once a day. */

const ALWAYS_RECORDED_ROLE = 'ph_sr'
/**
 * Age in milliseconds up to which an account still counts as new: one day.
 */
const NEW_ACCOUNT_MS = 24 * 60 * 60_000
const DAILY_CHANCE = 0.001
const DECISION_KEY = 'posthog_session_recording_date_'

export interface RecordedUser {
  id?: string | number | null
  roles?: string | readonly string[] | null
  createTime?: string | number | null
}

/**
 * The date is in UTC, so a new day's decision falls due at midnight UTC, not at the user's own
 * midnight.
 */
export const today = (nowMs: number = Date.now()): string => new Date(nowMs).toISOString().slice(0, 10)

export const recordingStartedKey = (userId: string | number): string => `${DECISION_KEY}${userId}_started`

function isNewAccount(createTime: RecordedUser['createTime']): boolean {
  // Without a creation time this is NaN, the comparison below is false, and the account counts as
  // an old one.
  const created = createTime ? new Date(createTime).getTime() : Number.NaN
  return Date.now() - created <= NEW_ACCOUNT_MS
}

export function shouldRecordSession(user: RecordedUser, random: () => number = Math.random): boolean {
  const { id, roles, createTime } = user
  if (!id) return false
  if (roles?.includes(ALWAYS_RECORDED_ROLE)) return true
  // Decided by the id alone, with nothing stored: 1200 leaves 0 and is recorded, 1234 leaves 34
  // and isn't.
  if (isNewAccount(createTime)) return Number(id) % 100 < 1

  const key = `${DECISION_KEY}${id}`
  const decided = localStorage.getItem(key)
  if (decided?.startsWith(today())) return decided.endsWith('1')
  const recorded = random() < DAILY_CHANCE
  localStorage.setItem(key, `${today()}_${recorded ? '1' : '0'}`)
  return recorded
}
