import { type Draft, openDraft } from '@/core/drafts'
import type { RecordLocator } from './titles'

/** Corrections of a record's transcript that were not saved yet. */
export const openRecordDraft = (taskId: number): Draft => openDraft(`record:${taskId}`)

/** A new name for it, until that is saved. */
export const openNameDraft = (locator: RecordLocator): Draft =>
  openDraft(
    locator.accessType === 'owned_task'
      ? `record-name:${locator.taskId}`
      : `shared-record-name:${locator.grantId}`,
  )
