/** The entries of the prepaid balance in words, and as a workbook. */
import type { ServiceCallOptions } from '@/core/http'
import { formatDateTime } from '@/core/platform'
import { type MessageKey, t } from '@/locales'
import { EnterpriseCreditRecordType } from '@shared/service/organisation'
import { ORGANIZATION_TARGET, type PrepaidTransaction } from '@shared/service/organisationCosts'
import type { EnterpriseId } from '../../enterpriseApi'
import { signedLedgerAmount } from '../../money/formatMoney'
import { costsApi } from '../../report/costsApi'
import { currencyCode, NO_VALUE } from '../../report/format'
import type { Workbook } from '../../workbook/download'
import { createUniqueIdCheck, isSameId, validateReportRows } from '../../workbook/reportExport'
import type { ExportRow } from '../../workbook/xlsx'

/**
 * Each filter may be missing, which leaves that side open; the file name says so too.
 */
export interface LedgerFilters {
  transactionType?: EnterpriseCreditRecordType
  startDate?: number
  endDate?: number
}

/**
 * Keyed by unknown, so that a missing or unfamiliar type can be looked up without a check.
 * `inFileName` is not translated, which keeps file names the same in each language.
 */
const TYPES = new Map<unknown, { label: MessageKey; inFileName: string }>([
  [EnterpriseCreditRecordType.TOPUP, { label: 'dashboard.typeTopup', inFileName: 'topup' }],
  [EnterpriseCreditRecordType.SPEND, { label: 'dashboard.typeSpend', inFileName: 'spend' }],
  [EnterpriseCreditRecordType.REFUND, { label: 'dashboard.typeRefund', inFileName: 'refund' }],
])

export function ledgerTypeLabel(type: number | null | undefined): string {
  const known = TYPES.get(type)
  return known ? t(known.label) : NO_VALUE
}

/**
 * Undefined for an entry without a promotion, which `typeText` then drops from its label.
 */
export const promotionLabel = ({ promotion }: PrepaidTransaction): string | undefined =>
  promotion
    ? t(promotion.entryKind === 'BONUS_REVERSAL' ? 'campaign.bonusReversal' : 'campaign.bonus')
    : undefined

/**
 * Replaces the marker for the organisation itself with a word; other accounts, and null, pass
 * through as they are.
 */
export const targetLabel = ({ targetAccount }: PrepaidTransaction): string | null | undefined =>
  targetAccount === ORGANIZATION_TARGET ? t('dashboard.targetOrganization') : targetAccount

/** What the entry adds to the balance. */
export const changeOf = ({ amount, transactionType }: PrepaidTransaction): number | null =>
  amount == null ? null : signedLedgerAmount(amount, transactionType)

/**
 * Unlike `ledgerTypeLabel`, an unfamiliar type keeps the service's description here, or else its
 * raw value, so that the workbook does not lose it. A promotion is added after a dot.
 */
function typeText(entry: PrepaidTransaction): string {
  const { transactionType: type, transactionTypeDesc } = entry
  const label = TYPES.has(type) ? ledgerTypeLabel(type) : transactionTypeDesc || String(type ?? '')
  return [label, promotionLabel(entry)].filter(Boolean).join(' · ')
}

/** A column that no entry fills is left out. */
export function buildLedgerExportRows(entries: PrepaidTransaction[], currency: string): ExportRow[] {
  // The translated headings are the keys of each row, so two headings with the same text would
  // collapse into one column.
  const rows: ExportRow[] = entries.map((entry) => ({
    [t('dashboard.transactionId')]: String(entry.id),
    [t('enterpriseInvoice.orderNo')]: entry.orderNo,
    [t('dashboard.transactionType')]: typeText(entry),
    [t('dashboard.transactionDesc')]: entry.description,
    [`${t('dashboard.createdUtc')} (UTC)`]: entry.createTime
      ? new Date(entry.createTime).toISOString()
      : null,
    [`${t('dashboard.amount')} (${currency})`]: changeOf(entry),
    [`${t('dashboard.balanceAfter')} (${currency})`]: entry.balanceAfter,
    [t('dashboard.operatorAccount')]: entry.operatorAccount,
    [t('dashboard.targetAccount')]: targetLabel(entry),
  }))
  // The first row can supply the headings because each row is built with the same keys. Null,
  // undefined and empty text count as unfilled, but 0 does not: a balance of 0 keeps its column.
  // Without entries there are no columns and no rows.
  const filled = Object.keys(rows[0] ?? {}).filter((column) => rows.some((row) => (row[column] ?? '') !== ''))
  return rows.map((row) => Object.fromEntries(filled.map((column) => [column, row[column]])))
}

export function buildLedgerExportFileName(
  enterpriseId: EnterpriseId,
  { transactionType, startDate, endDate }: LedgerFilters,
): string {
  // An end without a date becomes 'open', so a filter from 1 March 2025 on gives
  // '2025-03-01_open'. With neither end set, the next line uses 'all-dates' instead.
  const ends = [startDate, endDate].map((time) => formatDateTime(time, 'YYYY-MM-DD') || 'open')
  const dates = startDate === undefined && endDate === undefined ? 'all-dates' : ends.join('_')
  // For enterprise 7 with top-ups and no dates, the name is
  // 'enterprise-7-transactions-topup-all-dates.xlsx'.
  return `enterprise-${enterpriseId}-transactions-${TYPES.get(transactionType)?.inFileName ?? 'all'}-${dates}.xlsx`
}

export async function fetchLedgerWorkbook(
  enterpriseId: EnterpriseId,
  filters: LedgerFilters,
  options: ServiceCallOptions,
): Promise<Workbook> {
  const report = await costsApi.getTransactionsReport(filters, options)
  // Made anew for each download, because the check remembers the ids it has seen; a shared one
  // would take a second download's entries for duplicates.
  const isNew = createUniqueIdCheck()
  // An entry has to belong to the requested enterprise and appear once. The owner is compared
  // first, so a foreign entry's id is not recorded.
  const entries = validateReportRows(
    report,
    (entry) => isSameId(entry.enterpriseId, enterpriseId) && isNew(entry.id),
  )
  return {
    fileName: buildLedgerExportFileName(enterpriseId, filters),
    sheetName: 'Transactions',
    rows: buildLedgerExportRows(entries, currencyCode()),
  }
}
