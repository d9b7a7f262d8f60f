/** Brings the service's names and task ends into the recordings, and learns which tasks are gone. */
import type { RecordingListRow } from '@shared/desktop/recordings'
import type { RecordingMetadataResult, TransTask } from '@shared/service/records'
import { TransTaskStatus } from '@/realtime/speakers'
import { warnOnly } from '../bridge/log'
import { isInWorkspace, type WorkspaceId } from '../bridge/scope'

const MAX_IDS_PER_REQUEST = 100

export interface TitleSync {
  rows: readonly RecordingListRow[]
  workspaceId: WorkspaceId
  current(): boolean
  fetch(taskIds: number[]): Promise<RecordingMetadataResult>
  found(tasks: TransTask[]): void
  missing(taskIds: number[]): void
  updateTitle(row: RecordingListRow, title: string, isFinal: boolean): Promise<void>
  ended(taskId: number): Promise<void>
}

/**
 * One task can have several recordings, so each id maps to a list of rows. Rows of another
 * workspace, and those whose task id is not a positive safe integer, are left out and never asked
 * about.
 */
function groupByTask({ rows, workspaceId }: TitleSync): Map<number, RecordingListRow[]> {
  const groups = new Map<number, RecordingListRow[]>()
  for (const row of rows) {
    if (!isInWorkspace(row, workspaceId) || !Number.isSafeInteger(row.taskId) || row.taskId <= 0) continue
    groups.set(row.taskId, [...(groups.get(row.taskId) ?? []), row])
  }
  return groups
}

/** Sound is deleted on this answer's word, so one that doesn't fit the question counts for nothing. */
function fitsQuestion({ tasks, missingIds }: RecordingMetadataResult, asked: number[]): boolean {
  const open = new Set(asked)
  // Set.delete returns true only the first time, so an id that wasn't asked for, or that comes
  // twice, spoils the answer. Asked 7 and 8, the answer "found 7, missing 8" fits, but "found 7,
  // missing 7" doesn't. An id that the answer leaves out is accepted.
  return [...tasks.map((task) => task.id), ...missingIds].every((id) => open.delete(id))
}

async function applyTask(sync: TitleSync, task: TransTask, rows: RecordingListRow[]): Promise<void> {
  for (const row of rows) {
    // Currency is checked anew for each row, because each write is awaited and the owner may
    // change meanwhile.
    if (!sync.current() || !task.name || row.title === task.name) continue
    await sync.updateTitle(row, task.name, task.useCustomName === true).catch(warnOnly('writing a title'))
  }
  const hasEnded = task.status === TransTaskStatus.COMPLETED && (task.endTime ?? 0) > 0
  // One row without an end is enough to report the task, and once all rows have one nothing is
  // sent.
  if (sync.current() && hasEnded && rows.some((row) => !row.taskEndedAt)) {
    await sync.ended(task.id).catch(warnOnly('marking the task ended'))
  }
}

export async function refreshRecordingTitles(sync: TitleSync): Promise<void> {
  const groups = groupByTask(sync)
  const taskIds = [...groups.keys()]
  // With 250 tasks this asks for 100, 100 and 50, each batch applied before the next is fetched.
  for (let start = 0; start < taskIds.length && sync.current(); start += MAX_IDS_PER_REQUEST) {
    const asked = taskIds.slice(start, start + MAX_IDS_PER_REQUEST)
    const answer = await sync.fetch(asked).catch(warnOnly('asking for titles'))
    // A failed, outdated or unfitting answer ends the whole run, not just this batch. Batches
    // already applied stay applied.
    if (!answer || !sync.current() || !fitsQuestion(answer, asked)) return
    sync.found(answer.tasks)
    if (answer.missingIds.length > 0) sync.missing(answer.missingIds)
    for (const task of answer.tasks) await applyTask(sync, task, groups.get(task.id) ?? [])
  }
}
