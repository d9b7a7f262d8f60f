/*
 * Pages through an organisation's members, pending invitations included, and strikes each one
 * found from the set of recipients until none is missing or the pages end.
 */
import { type EnterpriseMember, EnterpriseInvitationStatus } from '@shared/service/organisation'
import { enterpriseApi, type EnterpriseId } from '../../enterpriseApi'
import { accountOf } from '../memberRules'
import { recipientKey } from './recipients'

const PAGE_SIZE = 200

const isInvited = ({ enterpriseAccountId, invitationStatus }: EnterpriseMember): boolean =>
  enterpriseAccountId != null || invitationStatus === EnterpriseInvitationStatus.PENDING

/** Whether each of them is a member or has an invitation that is still open. */
export async function areInvited(id: EnterpriseId, recipients: readonly string[]): Promise<boolean> {
  const missing = new Set(recipients.map(recipientKey))
  // `total` starts at 1 so that the first page is requested; its answer brings the real number.
  // Without recipients nothing is requested and the result is true.
  for (let pageNum = 1, read = 0, total = 1; missing.size > 0 && read < total; pageNum += 1) {
    const query = { enterpriseId: id, pageNum, pageSize: PAGE_SIZE, includePendingInvitation: true }
    const page = await enterpriseApi.getMemberPage(query, { showError: false })
    // Ends the loop when the service reports more records than it delivers.
    if (page.records.length === 0) break
    for (const member of page.records) if (isInvited(member)) missing.delete(recipientKey(accountOf(member)))
    read += page.records.length
    total = page.total
  }
  return missing.size === 0
}
