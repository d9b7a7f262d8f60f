/** Whether a task is recorded, and into which recording. */
import type { RecordingIndexEntry } from '@shared/desktop/recordings'
import type { RecordingPreferences } from '../disk/preferences'
import { logFailure, RecordingError } from '../errors'
import type { Library } from '../library/library'

function expectNotDeleted({ deletedTasks }: RecordingPreferences, taskId: number): void {
  if (deletedTasks?.includes(taskId)) throw new RecordingError('RECORDING_DELETED')
}

/** The recording that the task goes on with, if it has one. It fails where none may be written. */
export async function findTaskRecording(
  library: Library,
  taskId: number,
): Promise<RecordingIndexEntry | undefined> {
  expectNotDeleted(await library.changePreferences(), taskId)
  const row = [...library.rows.values()].find((one) => one.taskId === taskId)
  if (!row) return undefined
  if (library.active(row.id)) throw new RecordingError('Recording already active')
  if (row.deleting || row.taskEndedAt) throw new RecordingError('Recording unavailable')
  return row
}

/** None of these notes is worth a recording. */
const logUnsaved = logFailure('A task was not noted')

/** Decided once for a task: switching auto-save in the middle of it changes nothing. */
export async function decideToRecord(library: Library, taskId: number, resuming: boolean): Promise<boolean> {
  const { taskDecisions } = await library.changePreferences((stored) => {
    expectNotDeleted(stored, taskId)
    stored.taskDecisions ??= {}
    stored.taskDecisions[taskId] ??= !resuming && stored.autoSaveEnabled
  }, logUnsaved)
  return taskDecisions?.[taskId] === true
}

/** After this no session opens for the task. Gives the id of its recording. */
export async function markTaskEnded(
  library: Library,
  taskId: number,
  isIncomplete: boolean,
): Promise<string | undefined> {
  await library.changePreferences((stored) => void delete stored.taskDecisions?.[taskId]).catch(logUnsaved)
  const id = [...library.rows.values()].find((row) => row.taskId === taskId && !row.deleting)?.id
  if (id === undefined) return undefined
  await library.coordinate(id, async () => {
    const row = library.current(id)
    if (!row) return
    row.taskEndedAt ??= Date.now()
    // A window that was closed on a full disk tells nothing. Its last session failed, and none went on from there.
    if (isIncomplete || (row.state === 'interrupted' && row.lastErrorCode)) row.incomplete = true
    await library.keep(row)
  })
  return id
}
