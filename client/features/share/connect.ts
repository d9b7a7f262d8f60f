/*
 * Hands the presenter's store to the ports that the home page, the transcript and the realtime
 * task declare. The connections that report state are functions, so a caller gets the value at the
 * moment it asks, not the one from start-up. Following the presenting tab starts last, once the
 * ports are filled.
 */
import { connectPort } from '@/core/port'
import { presentationPort } from '@/features/home'
import { presentationSettingsPort } from '@/features/transcript'
import { speechSharePort } from '@/realtime/task'
import { speechShareApi } from './api/speechShareApi'
import { followPresentingTab } from './presenter/presentingTab'
import { useSpeechShareHostStore } from './presenter/store'

export function connectShare(): void {
  const host = useSpeechShareHostStore()
  const canEdit = (): boolean => host.canEditSpeechMode
  connectPort(presentationPort, {
    canEdit,
    session: () => host.session,
    isShareMissing: () => host.isShareMissing,
    fetchSession: () => speechShareApi.getCurrentSession(),
    openStartDialog: host.openStartFlowDialog,
    openShareDialog: host.openDialog,
    isShareDialogOpen: () => host.dialogVisible,
  })
  connectPort(presentationSettingsPort, { canEdit, open: host.openDialog })
  connectPort(speechSharePort, { getLatestResumable: speechShareApi.getLatestResumable })
  followPresentingTab()
}
