/** What the home screen needs of the areas beside it. */
import { definePort } from '@/core/port'
import { useTransRecordStore } from '@/realtime/task'
import type { ShareBilling } from './multipliers'

export interface ShareSession extends ShareBilling {
  hostTaskId?: string | number | null
}

/** Presentation mode: one speaker, and viewers who read along in their own languages. */
export interface PresentationPort {
  /** No task runs and no share is open. */
  canEdit(): boolean
  session(): ShareSession | null
  /** A presentation runs without a share, and may ask for it again. */
  isShareMissing(): boolean
  fetchSession(): Promise<ShareSession | null>
  /** Configures a share and starts the task itself. */
  openStartDialog(): void
  openShareDialog(): void
  isShareDialogOpen(): boolean
}

/** The mode can be chosen at once; its share comes with the area, right after the first screen. */
export const presentationPort = definePort<PresentationPort>({
  canEdit: () => useTransRecordStore().taskStatus === 'idle',
  session: () => null,
  isShareMissing: () => false,
  fetchSession: async () => null,
  openStartDialog: () => {},
  openShareDialog: () => {},
  isShareDialogOpen: () => false,
})

/** The profile and settings, which open over the screen. */
export interface SettingsPort {
  /** The phone's back button was pressed: one step back in there, false when there was none. */
  back(): boolean
}

export const settingsPort = definePort<SettingsPort>({ back: () => false })
