/** Paid orders and their invoices. */
import { loadDialog, loadSection } from '@/kit/loadLater'

export { formatCurrencyAmount } from './currency'
export { isSafeInvoiceFileUrl } from './fileUrl'
export type { InvoiceView } from './invoice/session'

/**
 * Each of these two components is reached through a dynamic import, so its code isn't among this
 * module's static imports.
 */
export const InvoiceApplyModal = loadDialog(() => import('./invoice/InvoiceApplyModal.vue'))
export const OrderRecords = loadSection(() => import('./history/OrderRecords.vue'))
