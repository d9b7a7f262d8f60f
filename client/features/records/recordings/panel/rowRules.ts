/*
 * Decides from the window width how the list is laid out, and from a row's flags whether it can be
 * played and which message it shows.
 */
import type { RecordingListRow } from '@shared/desktop/recordings'
import type { MessageKey } from '@/locales'

/** `full` has every column, `compact` file, duration and actions, `cards` none. */
export type ListLayout = 'full' | 'compact' | 'cards'

export function listLayout(windowWidth: number): ListLayout {
  if (windowWidth >= 1200) return 'full'
  return windowWidth >= 800 ? 'compact' : 'cards'
}

export const isUnplayable = (row: RecordingListRow): boolean =>
  Boolean(row.missing || row.unreadable || row.empty) || row.state === 'recording'

const DELETE_FAILURES = { held: 'recordings.deleteHeld', failed: 'delete.failed' } as const

/**
 * The first match wins, so a failed deletion hides a missing file. An empty recording gets no
 * message, although isUnplayable holds for it.
 */
export function statusOf(row: RecordingListRow): MessageKey | null {
  if (row.deleteFailure) return DELETE_FAILURES[row.deleteFailure]
  if (row.missing) return 'recordings.missing'
  if (row.unreadable) return 'recordings.unreadable'
  if (row.state === 'recording') return 'recordings.active'
  return row.incomplete ? 'recordings.incomplete' : null
}
