import { type Draft, openDraft } from '@/core/drafts'

/** Corrections of a record's transcript that were not saved yet. */
export const openRecordDraft = (taskId: number): Draft => openDraft(`record:${taskId}`)
