/** The files that invoices link to, and the way to give an account other orders. */
import { InvoiceType } from '../../../src/shared/service/invoices'
import { type Routes, text } from '../http'
import type { World } from '../world'
import { invoiceNumberOf, type Order, type StoredRequest } from './ledger'
import { pdfFile } from './pdf'
import { ledgers, ORDER_COUNTS, type OrderVolume, setOrderVolume } from './samples'

/**
 * The path must match the GET route below, which serves these addresses.
 */
export const fileAddress = (base: string, key: string): string => `${base}/_local/invoices/${key}.pdf`

/**
 * The day in UTC, which near midnight can differ from the local one.
 */
const dayOf = (time: number): string => new Date(time).toISOString().slice(0, 10)

/**
 * The file is made anew from the stored request on each download; nothing is kept on disk. A
 * missing tax number is shown as a dash.
 */
function invoiceFile(request: StoredRequest): Buffer {
  const { title } = request
  return pdfFile(
    title.invoiceType === InvoiceType.SPECIAL_VAT ? 'Special VAT invoice' : 'Electronic invoice',
    {
      'Invoice number': invoiceNumberOf(request),
      Date: dayOf(request.applyTime),
      Buyer: title.invoiceTitle,
      'Tax number': title.invoiceTaxNo ?? '-',
      Seller: 'Rovuze',
      Orders: String(request.orderNos.length),
      Total: `CNY ${request.amount.toFixed(2)}`,
    },
  )
}

const receiptFile = (order: Order): Buffer =>
  pdfFile('Invoice', {
    'Order number': order.orderNo,
    Date: dayOf(order.payTime),
    Item: order.orderName,
    Paid: `USD ${order.amount.toFixed(2)}`,
  })

/**
 * Searches the ledgers of all accounts, since the address names no user: the key alone decides
 * which file is given. An order without a receipt has an undefined key, which no string equals.
 */
function findFile(world: World, key: string): Buffer | null {
  for (const { requests, orders } of ledgers(world).values()) {
    const request = requests.find(({ fileKey }) => fileKey === key)
    if (request) return invoiceFile(request)
    const order = orders.find(({ receiptKey }) => receiptKey === key)
    if (order) return receiptFile(order)
  }
  return null
}

/**
 * Checks own properties only, so an inherited name such as 'toString' doesn't pass as a volume.
 */
const isVolume = (name: string): name is OrderVolume => Object.hasOwn(ORDER_COUNTS, name)

export function orderControlRoutes(world: World): Routes {
  return {
    'GET /_local/invoices/{key}.pdf'(call) {
      const file = findFile(world, text(call.params.key))
      return file ? { plain: file, type: 'application/pdf' } : { code: 404, msg: 'No such file', status: 404 }
    },
    'POST /_local/orders'(call) {
      // Sign-in puts its target in lower case before it looks up the user id. Doing the same here
      // makes 'Ann@…' and 'ann@…' lead to the same account.
      const target = text(call.body.target).toLowerCase()
      const volume = text(call.body.orders)
      // An empty target is refused before `world.userId` is asked, and the volume is checked
      // before `setOrderVolume` relies on its type.
      if (!target || !isVolume(volume)) {
        return { code: 400, msg: 'Name a "target", and "orders": none, some or many', status: 400 }
      }
      setOrderVolume(world, world.userId(target), volume)
      return {}
    },
  }
}
