/**
 * Labels the order history and its invoice actions. An invoice that does not exist yet and one
 * that fails to open have separate texts, since only the second suggests trying again.
 */
export default {
  title: 'Order History',
  getInvoice: 'Get invoice',
  selfInvoice: 'Customer service/Refund',
  transactionVoucher: 'Transaction voucher',
  noOrders: 'No order records',
  viewStripeInvoice: 'View Stripe invoice',
  stripeInvoiceUnavailable: 'Stripe invoice is not available yet',
  stripeInvoiceOpenFailed: 'Unable to open the Stripe invoice. Please try again later.',
}
