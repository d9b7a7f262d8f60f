/*
 * Trims the name, refuses an empty one and passes it to the store for that kind of record. The
 * answer is read back from the store after the rename, so it carries the revision held there.
 */
import { useSharedRecordStore } from './sharedRecordStore'
import type { RecordLocator, RecordTitleState } from './titles'
import { useTransTaskStore } from './transTaskStore'

/** Renames a record of either kind through its store. */
export function useRecordRename() {
  const tasks = useTransTaskStore()
  const shared = useSharedRecordStore()

  async function renameRecord(locator: RecordLocator, given: string): Promise<RecordTitleState> {
    const name = given.trim()
    if (!name) throw new Error('Record name is required')
    if (locator.accessType === 'owned_task') {
      await tasks.renameTask(locator.taskId, { name, useCustomName: true })
      const title = tasks.getTitleState(locator.taskId)
      // The rename has already gone through here; just its title state cannot be given.
      if (!title) throw new Error('Renamed task is not loaded')
      return title
    }
    await shared.renameRecord(locator.grantId, name)
    const title = shared.getTitleState(locator.grantId)
    if (!title) throw new Error('Renamed shared record is not loaded')
    return title
  }

  return { renameRecord }
}
