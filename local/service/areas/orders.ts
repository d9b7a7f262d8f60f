/*
 * Answers the client's calls on orders, invoice requests and invoice titles. Each call goes
 * through withLedger, which checks the sign-in and picks one ledger: the one administeredOrders
 * finds for the call, or else the caller's own for the region and workspace. Handlers read that
 * ledger or change it in place, so an application or a saved title is written to the same object
 * that the lists are read from.
 */
import * as invoiceCalls from '../../../src/shared/service/invoices'
import * as orderCalls from '../../../src/shared/service/orders'
import { signedIn, workspaceOf } from '../access'
import { serve } from '../contract'
import type { Answer, AnyCall, Routes } from '../http'
import { regionOf } from '../login'
import { fileApplication, NO_SUCH_REQUEST, NO_SUCH_TITLE } from '../orders/application'
import { fileAddress } from '../orders/control'
import { describeRequest, invoiceNumberOf, type Ledger, outcomeOf, pageFrom } from '../orders/ledger'
import { ledgerOf, orderNamer, paidOrders } from '../orders/samples'
import { administeredOrders } from '../organisation/books/balance'
import type { World } from '../world'

/** Wraps an endpoint that works on the ledger of the caller's workspace. */
const withLedger = <Given extends AnyCall, Data>(
  world: World,
  handler: (call: Given, ledger: Ledger) => NoInfer<Answer<Data>>,
) =>
  signedIn<Given, Data>(world, (call, user) =>
    handler(
      call,
      administeredOrders(world, user.id, call) ?? ledgerOf(world, user.id, regionOf(call), workspaceOf(call)),
    ),
  )

/**
 * Ids from a path arrive as text while stored ids may be numbers, so both are compared as text: 7
 * matches '7' but not '07'.
 */
const byId = <Row extends { id: string | number }>(rows: Row[], wanted: string): Row | undefined =>
  rows.find(({ id }) => String(id) === wanted)

/**
 * Rewrites the flag on every title, which leaves one default at most. The comparison is by
 * identity, so the chosen title must be the very object held in the ledger; an equal copy would
 * clear the flag everywhere.
 */
function makeDefault({ titles }: Ledger, chosen: invoiceCalls.InvoiceTitle): void {
  for (const title of titles) title.defaultFlag = title === chosen
}

/**
 * Serves both creation and change. The body replaces the old title as a whole, so a field it
 * leaves out is gone, and the given id wins over one in the body. The saved title moves to the
 * front of the list.
 */
function saveTitle(ledger: Ledger, id: string | number, body: invoiceCalls.InvoiceTitleBody) {
  const title = { ...body, id }
  ledger.titles = [title, ...ledger.titles.filter((other) => other.id !== id)]
  // Must follow the replacement of the list, because makeDefault looks for this object among the
  // titles. A title saved without the flag leaves the others as they are.
  if (title.defaultFlag) makeDefault(ledger, title)
  return { data: title }
}

function invoiceRoutes(world: World): Routes {
  return serve(invoiceCalls, {
    'GET /invoice/eligible-orders': withLedger(world, ({ query }, ledger) => {
      // Pages are cut before the invoice status is looked up, so requests are searched for the
      // orders of this page only.
      const page = pageFrom(paidOrders(ledger), query.get('pageNum'), query.get('pageSize'))
      const records = page.records.map(({ id, orderNo, amount, payTime, invoiceRequestId }) => {
        const request = ledger.requests.find((one) => one.id === invoiceRequestId)
        // An order without a matching request has no invoice status and stays undefined.
        const invoiceStatus = request && outcomeOf(request).status
        return { id, orderNo, amount, payTime, invoiceRequestId, invoiceStatus }
      })
      return { data: { ...page, records } }
    }),
    'POST /invoice/apply': withLedger(world, ({ body }, ledger) => {
      const filed = fileApplication(ledger, body)
      // A refusal is told from a filed request by its 'code' key, so a request must never gain a
      // field of that name.
      return 'code' in filed ? filed : { data: describeRequest(filed) }
    }),
    'GET /invoice/requests': withLedger(world, ({ query }, { requests }) => {
      const page = pageFrom(requests, query.get('pageNum'), query.get('pageSize'))
      return { data: { ...page, records: page.records.map(describeRequest) } }
    }),
    'GET /invoice/requests/{requestId}': withLedger(world, ({ params }, { requests }) => {
      const request = byId(requests, params.requestId)
      return request ? { data: describeRequest(request) } : NO_SUCH_REQUEST
    }),
    'GET /invoice/requests/{requestId}/files': withLedger(world, ({ params, base }, { requests }) => {
      const request = byId(requests, params.requestId)
      if (!request) return NO_SUCH_REQUEST
      // An existing request whose files are not ready yet gives an empty list, not a refusal.
      if (!outcomeOf(request).progress?.filesAvailable) return { data: [] }
      const url = fileAddress(base, request.fileKey)
      return { data: [{ invoiceNumber: invoiceNumberOf(request), fileName: 'invoice.pdf', url }] }
    }),
    'GET /invoice/titles': withLedger(world, (_call, { titles }) => ({ data: titles })),
    'POST /invoice/titles': withLedger(world, ({ body }, ledger) => saveTitle(ledger, ledger.nextId++, body)),
    'PUT /invoice/titles/{titleId}': withLedger(world, ({ params, body }, ledger) => {
      const title = byId(ledger.titles, params.titleId)
      // Passes the stored id, not the one from the path: saveTitle filters with strict comparison,
      // so '5' would not remove the title with id 5 and both would stay in the list.
      return title ? saveTitle(ledger, title.id, body) : NO_SUCH_TITLE
    }),
    'POST /invoice/titles/{titleId}/default': withLedger(world, ({ params }, ledger) => {
      const title = byId(ledger.titles, params.titleId)
      if (!title) return NO_SUCH_TITLE
      makeDefault(ledger, title)
      return {}
    }),
  })
}

/** Orders and their invoices. */
export function orderRoutes(world: World): Routes {
  return {
    ...invoiceRoutes(world),
    ...serve(orderCalls, {
      'GET /time_credit_order/page': withLedger(world, (call, { orders }) => {
        const { query } = call
        const status = query.get('payStatus')
        // Without a payStatus in the query every order is listed; otherwise the status is compared
        // as text, since query values are strings.
        const listed = orders.filter(({ payStatus }) => status === null || String(payStatus) === status)
        const page = pageFrom(listed, query.get('page'), query.get('size'))
        return { data: { ...page, records: page.records.map(orderNamer(call)) } }
      }),
      'GET /time_credit_order/stripe_invoice/{orderNo}': withLedger(world, ({ params, base }, { orders }) => {
        // An unknown order and an order without a receipt both give an empty string.
        const key = orders.find(({ orderNo }) => orderNo === params.orderNo)?.receiptKey
        return { data: key ? fileAddress(base, key) : '' }
      }),
    }),
  }
}
