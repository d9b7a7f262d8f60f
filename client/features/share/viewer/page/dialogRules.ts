/** What a viewer is shown when a share ends, or never was. */
import type { SpeechSharePublicSession, SpeechShareStatus } from '@shared/service/share'
import { isShareEnded } from '../../api/shareRules'
import { hasRecord } from '../session/rules'

export const isViewerFinalizing = (status: SpeechShareStatus | undefined, awaitsGrant: boolean): boolean =>
  status === 'finalizing' || awaitsGrant

export interface ViewerOutcome {
  session: SpeechSharePublicSession | null
  invalidShare: boolean
  awaitingEndedRecordGrant: boolean
  dismissedUnavailableDialog: boolean
}

export function resolveViewerDialogKind(now: ViewerOutcome): 'record' | 'unavailable' | 'none' {
  if (hasRecord(now.session)) return 'record'
  if (now.dismissedUnavailableDialog || now.awaitingEndedRecordGrant) return 'none'
  return now.invalidShare || now.session?.status === 'closed' ? 'unavailable' : 'none'
}

/** The stem of the texts that say why a share can't be watched. */
export function unavailableReason(session: SpeechSharePublicSession | null) {
  if (!isShareEnded(session?.status)) return 'speechShare.viewerUnavailableInvalid'
  return session?.closeReason === 'suspend_timeout'
    ? 'speechShare.viewerUnavailableExpired'
    : 'speechShare.viewerUnavailableEnded'
}
