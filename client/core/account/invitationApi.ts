/*
 * Binds the invitation endpoints to `callService`, with the answered invitation's id in the query.
 * Loading the list suppresses the error display, as the store also does it unprompted.
 */
import {
  acceptInvitation,
  declineInvitation,
  type EnterpriseInvitation,
  getPendingInvitations,
} from '@shared/service/account'
import { callService } from '../http/callService'

export const enterpriseInvitationApi = {
  getPendingInvitations: () => callService(getPendingInvitations, {}, { showError: false }),

  acceptInvitation: (invitationId: EnterpriseInvitation['id']) =>
    callService(acceptInvitation, { query: { invitationId } }),

  declineInvitation: (invitationId: EnterpriseInvitation['id']) =>
    callService(declineInvitation, { query: { invitationId } }),
}
