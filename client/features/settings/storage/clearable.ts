/** The recordings that may be cleared, and their deletion. */
import type { RecordingDeleteResult, RecordingListRow } from '@shared/desktop/recordings'
import type { IsCurrent } from '@shared/util/latest'
import { canReviewRecordingDelete } from '@shared/recordingStorage'

/** `bytes` is the sound that was captured: the shell keeps a recording that has grown since. */
type Entry = Pick<RecordingListRow, 'id' | 'bytes'>

export interface ClearableList {
  entries: readonly Entry[]
  /** Of all their files. */
  totalBytes: number
}

export function clearableOf(rows: readonly RecordingListRow[]): ClearableList {
  const entries: Entry[] = []
  let totalBytes = 0
  for (const row of rows) {
    const size = row.totalBytes ?? Number.NaN
    if (!canReviewRecordingDelete(row) || row.empty || !Number.isSafeInteger(size) || size < 0) continue
    entries.push({ id: row.id, bytes: row.bytes })
    totalBytes += size
  }
  return { entries, totalBytes }
}

/** One at a time, for as long as it is wanted; null once it no longer is. A failure doesn't stop the rest. */
export async function deleteEach(
  entries: readonly Entry[],
  deleteOne: (entry: Entry) => Promise<RecordingDeleteResult>,
  isWanted: IsCurrent,
): Promise<RecordingDeleteResult | null> {
  const totals = { deletedCount: 0, skippedCount: 0, failedCount: 0, freedBytes: 0 }
  const counts = Object.keys(totals) as (keyof typeof totals)[]
  for (const entry of entries) {
    if (!isWanted()) return null
    try {
      const result = await deleteOne(entry)
      for (const count of counts) totals[count] += result[count]
    } catch (error) {
      console.warn('[SettingsStorage] A recording was not deleted:', error)
      totals.failedCount += 1
    }
  }
  return isWanted() ? totals : null
}
