/** Checks an application for an invoice, and files it. */
import { type InvoiceApplyRequest, InvoiceBusinessCode } from '../../../src/shared/service/invoices'
import type { Refusal } from '../http'
import { addRequest, type Ledger, type StoredRequest } from './ledger'
import { paidOrders } from './samples'

const BANK_ACCOUNT = /^[0-9]{8,30}$/
const COMPANY_PHONE = /^[0-9]{3,50}$/

export const NO_SUCH_REQUEST: Refusal = { code: 2010, msg: 'No such invoice request' }
export const NO_SUCH_TITLE: Refusal = { code: 2011, msg: 'This invoice recipient no longer exists' }
const ORDER_TAKEN: Refusal = { code: 2012, msg: 'One of the orders can no longer be invoiced' }

/** Registered names have full-width parentheses, with no space around them. */
const asRegistered = (name: string): string => name.replace(/\s*\(\s*/g, '（').replace(/\s*\)\s*/g, '）')

/**
 * Gives the first fault found, or null. Bank account and phone are checked only when filled in. A
 * title with half-width parentheses isn't refused for good: 'Foo (Bar) Ltd' is answered with the
 * proposal 'Foo（Bar）Ltd', and the client either sends that or confirms its own spelling.
 */
function findTitleFault(body: InvoiceApplyRequest): Refusal | null {
  if (body.bankAccount && !BANK_ACCOUNT.test(body.bankAccount)) {
    return { code: InvoiceBusinessCode.BANK_ACCOUNT_INVALID, msg: 'The bank account is not valid' }
  }
  if (body.companyPhone && !COMPANY_PHONE.test(body.companyPhone)) {
    return { code: InvoiceBusinessCode.COMPANY_PHONE_INVALID, msg: 'The company phone is not valid' }
  }
  const proposed = asRegistered(body.invoiceTitle)
  if (proposed === body.invoiceTitle || body.titleFormatConfirmed) return null
  return {
    code: InvoiceBusinessCode.TITLE_CONFIRMATION_REQUIRED,
    msg: 'Please confirm the title',
    data: proposed,
  }
}

export function fileApplication(ledger: Ledger, body: InvoiceApplyRequest): StoredRequest | Refusal {
  const saved = ledger.titles.find(({ id }) => String(id) === String(body.titleId))
  if (!saved) return NO_SUCH_TITLE
  // An order counts only if it is paid, belongs to this ledger and has no request yet. Comparing
  // the lengths catches any that fell out, and duplicates too: ['A', 'A'] finds one order for two
  // numbers and is refused.
  const asked = new Set(body.orderNos)
  const orders = paidOrders(ledger).filter((order) => asked.has(order.orderNo) && !order.invoiceRequestId)
  if (orders.length === 0 || orders.length !== body.orderNos.length) return ORDER_TAKEN
  // A copy, so the title typed for this invoice doesn't alter the saved recipient.
  const title = { ...saved, invoiceTitle: body.invoiceTitle }
  // `addRequest` runs only when no fault was found. It marks the orders as taken, so every check
  // has to come before it.
  return (
    findTitleFault(body) ??
    addRequest(ledger, orders, { title, email: body.invoiceEmail, applyTime: Date.now() })
  )
}
