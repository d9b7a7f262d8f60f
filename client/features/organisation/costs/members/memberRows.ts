/*
 * Derives from a usage row the name to show and the selection to ask for, both relying on
 * isValidId for the account id.
 */
import type { MemberUsageSummaryRow } from '@shared/service/organisationCosts'
import type { UsageMemberSelection } from '../../page/tabs'
import { isValidId } from '../../report/figures'
import { NO_FIGURE } from '../../report/format'

/**
 * An empty account or name falls through like a missing one.
 */
export const memberLabel = ({ account, userName, enterpriseAccountId: id }: MemberUsageSummaryRow): string =>
  account || userName || (isValidId(id) ? String(id) : NO_FIGURE)

/** Null for a row whose usage cannot be asked for. */
export const selectionOf = (row: MemberUsageSummaryRow): UsageMemberSelection | null =>
  isValidId(row.enterpriseAccountId)
    ? { accountId: row.enterpriseAccountId, account: memberLabel(row) }
    : null
