import { connectPort } from '@/core/port'
import { presentationPort } from '@/features/home'
import { presentationSettingsPort } from '@/features/transcript'
import { speechSharePort } from '@/realtime/task'
import { speechShareApi } from './api/speechShareApi'
import { isPresentationOpen, markOpenPresentation } from './presenter/openPresentation'
import { followPresentingTab } from './presenter/presentingTab'
import { useSpeechShareHostStore } from './presenter/store'

/** What this device has left unfinished. A presentation that is paused in another window isn't left. */
const getLatestResumable: typeof speechShareApi.getLatestResumable = async (clientInstanceId, signal) => {
  const found = await speechShareApi.getLatestResumable(clientInstanceId, signal)
  return found?.taskId && (await isPresentationOpen(found.taskId)) ? null : found
}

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
  connectPort(speechSharePort, { getLatestResumable })
  followPresentingTab()
  markOpenPresentation()
}
