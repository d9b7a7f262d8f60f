/*
 * Opens the invoice of an order in the browser. The address is fetched at the click and checked
 * before use, and each way it can end without an invoice has its own message.
 */
import { openUrlInOtherBrowser } from '@/core/versions'
import { isSafeInvoiceFileUrl } from '@/features/orders'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import type { EnterpriseInvoice } from '@shared/service/organisationCosts'
import { costsApi } from '../report/costsApi'

export async function openInvoice({ canViewInvoice, orderNo }: EnterpriseInvoice): Promise<void> {
  if (!canViewInvoice) return void toast.info(t('enterpriseInvoice.contactForInvoice'))
  // The HTTP client has told the user.
  const detail = await costsApi
    .getInvoiceDetail(orderNo)
    .catch((error: unknown) => console.error('Failed to get invoice detail:', error))
  // A failed request ends here too, because the catch above logs it and resolves to undefined.
  if (!detail) return
  const address = detail.invoiceUrl ?? undefined
  if (!isSafeInvoiceFileUrl(address)) return void toast.warning(t('enterpriseInvoice.invoiceNotAvailable'))
  try {
    await openUrlInOtherBrowser(address)
  } catch (error) {
    // A browser may block a window that opens this long after the click.
    console.error('Failed to open the invoice:', error)
    toast.error(t('enterpriseInvoice.getInvoiceFailed'))
  }
}
