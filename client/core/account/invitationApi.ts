import { request } from '@/core/http'
import type { EnterpriseInvitation } from './types'

export const enterpriseInvitationApi = {
  getPendingInvitations: (): Promise<EnterpriseInvitation[] | null> =>
    request.get('/enterprise/invitation/pending', { showError: false }),

  acceptInvitation: (invitationId: EnterpriseInvitation['id']): Promise<unknown> =>
    request.post('/enterprise/invitation/accept', undefined, { params: { invitationId } }),

  declineInvitation: (invitationId: EnterpriseInvitation['id']): Promise<unknown> =>
    request.post('/enterprise/invitation/decline', undefined, { params: { invitationId } }),
}
