import { definePort } from '@/core/port'
import { useTransRecordStore } from '@/realtime/task'

/** What a presenter's panel asks of the presentation. */
export interface PresentationSettingsPort {
  /** No task runs and no share is open. */
  canEdit(): boolean
  open(): void
}

export const presentationSettingsPort = definePort<PresentationSettingsPort>({
  canEdit: () => useTransRecordStore().taskStatus === 'idle',
  open: () => {},
})
