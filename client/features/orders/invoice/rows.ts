/** Orders and past requests as the invoice dialog shows them. */
import { type EligibleOrder, type InvoiceRequest, InvoiceStatus } from '@shared/service/invoices'
import { formatDateTime } from '@/core/platform'
import type { MessageKey } from '@/locales'
import { invoiceTypeOf } from './titleRules'

const DATE_PATTERN = 'YYYY.MM.DD HH:mm'

export type RequestState = 'issued' | 'failed' | 'processing'

export const STATE_KEYS: Record<RequestState, MessageKey> = {
  issued: 'invoice.selfService.statusIssued',
  failed: 'invoice.selfService.statusFailed',
  processing: 'invoice.selfService.statusProcessing',
}

/**
 * Whatever is neither success nor failure counts as processing, a missing status included, so an
 * unknown one doesn't look finished.
 */
function stateOf(status: number | undefined): RequestState {
  if (status === InvoiceStatus.SUCCESS) return 'issued'
  return status === InvoiceStatus.FAILED ? 'failed' : 'processing'
}

/**
 * Either a status or a request id marks an order as held. An id without a status gives
 * "processing"; status 0 without an id gives null, and the order can be picked.
 */
export const toOrderRow = (order: EligibleOrder) => ({
  id: order.id,
  orderNo: order.orderNo,
  requestId: order.invoiceRequestId,
  amount: order.amount,
  date: formatDateTime(order.payTime || order.createTime, DATE_PATTERN),
  /** Null for an order that no request holds: only such a one can be selected. */
  invoicing: order.invoiceStatus || order.invoiceRequestId ? stateOf(order.invoiceStatus) : null,
})
export type EligibleOrderRow = ReturnType<typeof toOrderRow>

/**
 * A count of 0 from the service stands; only a missing one falls back to the number of orders
 * listed, and then to 0.
 */
export const toRequestRow = (request: InvoiceRequest) => ({
  id: request.id,
  processingChannel: request.processingChannel,
  progress: request.progress,
  amount: request.amount,
  applyDate: formatDateTime(request.applyTime, DATE_PATTERN),
  status: stateOf(request.status),
  invoiceType: invoiceTypeOf(request.invoiceType),
  headerName: request.invoiceTitle,
  recordCount: request.orderCount ?? request.orders?.length ?? 0,
  email: request.invoiceEmail,
})
export type InvoiceRequestRow = ReturnType<typeof toRequestRow>

/**
 * The first match wins, so the order matters: paused goes before everything else in the progress,
 * and an invalidated invoice keeps its own label even if it needs attention.
 */
export function invoiceProgressKey({
  progress,
  status,
}: Pick<InvoiceRequestRow, 'progress' | 'status'>): MessageKey {
  if (!progress) return STATE_KEYS[status]
  if (progress.paused) return 'invoice.automatic.paused'
  if (progress.needsAttention && progress.stage !== 'INVALIDATED') return 'invoice.automatic.needsAttention'
  // The stage is part of the message key, so each stage needs a text of that name under
  // `invoice.automatic`.
  return `invoice.automatic.${progress.stage ?? 'UNKNOWN'}`
}
