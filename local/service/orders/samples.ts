/** Made-up orders, titles and invoice requests. A ledger is filled when it is first read. */
import { randomUUID } from 'node:crypto'
import {
  InvoiceStatus,
  type InvoiceTitle,
  InvoiceTitleType,
  InvoiceType,
} from '../../../src/shared/service/invoices'
import { OrderPayStatus, STRIPE_ORDER_SOURCE } from '../../../src/shared/service/orders'
import type { AnyCall } from '../http'
import { translate } from '../wording'
import { purseOf, type World } from '../world'
import { addRequest, ISSUED, type Ledger, type Order, type Outcome } from './ledger'

const HOUR_MS = 3_600_000
const NEVER_INVOICED = 6

export const ORDER_COUNTS = { none: 0, some: 28, many: 3000 }
export type OrderVolume = keyof typeof ORDER_COUNTS

const PRODUCTS = [
  { name: 'Time pack, 10 hours', yuan: 298, dollars: 39 },
  { name: 'Time pack, 2 hours', yuan: 68, dollars: 8.5 },
  { name: 'Pro membership, one month', yuan: 148, dollars: 19.9 },
  { name: 'Time pack, 10 hours', yuan: 298, dollars: 39 },
  { name: 'Conference pack, 50 hours', yuan: 1280, dollars: 169 },
]

const COMPANY = { titleType: InvoiceTitleType.ENTERPRISE, buyerKind: 'enterprise' } as const
const PERSON = { titleType: InvoiceTitleType.PERSONAL, invoiceType: InvoiceType.NORMAL, defaultFlag: false }
const TITLES: Omit<InvoiceTitle, 'id'>[] = [
  {
    ...COMPANY,
    invoiceType: InvoiceType.NORMAL,
    invoiceTitle: '澜川港务（上海）有限公司',
    invoiceTaxNo: '91310000MA1FL8XW2K',
    defaultFlag: true,
  },
  // Its half-width parentheses make the service propose a correction.
  {
    ...COMPANY,
    invoiceType: InvoiceType.NORMAL,
    invoiceTitle: '青禾译务 (杭州) 有限公司',
    invoiceTaxNo: '91330106MA2H3KQ57R',
    defaultFlag: false,
  },
  {
    ...COMPANY,
    invoiceType: InvoiceType.SPECIAL_VAT,
    invoiceTitle: '澜川港务（上海）有限公司',
    invoiceTaxNo: '91310000MA1FL8XW2K',
    bankName: '浦江银行 滨江支行',
    bankAccount: '31050161393600001234',
    companyAddress: '上海市浦东新区临港路 88 号',
    companyPhone: '02155550188',
    defaultFlag: false,
  },
  // From before phone numbers were checked: an application with it is refused.
  {
    ...COMPANY,
    invoiceType: InvoiceType.NORMAL,
    invoiceTitle: '汐语会展（厦门）有限公司',
    invoiceTaxNo: '91350203MA2Y8KQT4P',
    companyPhone: '0592-5555 0166',
    defaultFlag: false,
  },
  { ...PERSON, buyerKind: 'individual', invoiceTitle: '林静' },
  // From before buyer kinds.
  { ...PERSON, invoiceTitle: '陈远' },
]

const { PENDING, SUCCESS, FAILED } = InvoiceStatus
/**
 * The place here is the place among the invoiced orders, newest first; orders past the end of the
 * list count as ISSUED. The length also sets how far the invoiced orders reach, so an added
 * outcome gets an order too.
 */
const OUTCOMES: Outcome[] = [
  ISSUED,
  { status: PENDING, progress: { stage: 'PENDING_PREPARE' } },
  { status: FAILED, progress: { stage: 'REJECTED' } },
  { status: SUCCESS },
  { status: PENDING, progress: { stage: 'READY' } },
  { status: PENDING, progress: { stage: 'SENDING' } },
  { status: PENDING, progress: { stage: 'ACCEPTED' } },
  { status: PENDING, progress: { stage: 'UNKNOWN' } },
  { status: PENDING, progress: { stage: 'BLOCKED' } },
  { status: PENDING, progress: { stage: 'BLOCKED', needsAttention: true } },
  { status: PENDING, progress: { stage: 'READY', paused: true } },
  { status: FAILED, progress: { stage: 'INVALIDATED' } },
  { status: PENDING },
  { status: FAILED },
]

/**
 * Position 0 is the newest order. Product, source and failure follow from remainders of the
 * position, so the mixture is the same whenever a sample is made, while times and receipt keys
 * differ.
 */
function sampleOrder(position: number, region: string): Order {
  const { name, yuan, dollars } = PRODUCTS[position % PRODUCTS.length]!
  const isMainland = region === 'cn'
  // Orders lie 53.37 hours apart and the newest is 0.2 of a step old: position 0 was paid about
  // 10.7 hours ago, position 27 about 60 days ago.
  const payTime = Date.now() - (position + 0.2) * 53.37 * HOUR_MS
  const day = new Date(payTime).toISOString().slice(0, 10).replaceAll('-', '')
  // Counting down keeps order numbers apart even on the same day: position 3 gives 899997.
  const serial = String(900_000 - position)
  const usual = isMainland ? 'wechat' : STRIPE_ORDER_SOURCE
  // Positions 3, 7, 11 and so on are from apple in either region, and so they get no receipt key
  // outside cn either.
  const orderSource = position % 4 === 3 ? 'apple' : usual
  return {
    id: position + 1,
    orderNo: `TC${day}${serial}`,
    orderName: name,
    amount: isMainland ? yuan : dollars,
    payTime: Math.round(payTime),
    orderSource,
    payStatus: position % 13 === 12 ? OrderPayStatus.FAIL : OrderPayStatus.SUCCESS,
    outerOrderNo: `${orderSource}_${serial}`,
    // The newest order still waits for its receipt.
    ...(orderSource === STRIPE_ORDER_SOURCE && position > 0 && { receiptKey: randomUUID() }),
  }
}

export const paidOrders = ({ orders }: Ledger): Order[] =>
  orders.filter(({ payStatus }) => payStatus === OrderPayStatus.SUCCESS)

function sampleLedger(userId: string, region: string, count: number): Ledger {
  const orders = Array.from({ length: count }, (_, position) => sampleOrder(position, region))
  const ledger: Ledger = { userId, region, orders, titles: [], requests: [], nextId: 1 }
  if (count === 0 || region !== 'cn') return ledger
  // The titles take ids 1 to 6 from the ledger's counter, which leaves nextId at 7.
  ledger.titles = TITLES.map((title) => ({ ...title, id: ledger.nextId++ }))
  // The six newest paid orders stay without a request. Of 28 orders, 26 are paid, and the slice
  // from 6 to 20 gives the 14 outcomes one order each; of 3000 orders it runs from 6 to 1500.
  const invoiced = paidOrders(ledger).slice(
    NEVER_INVOICED,
    Math.max(NEVER_INVOICED + OUTCOMES.length, count / 2),
  )
  // The pairs are numbered before they are reversed: requests are added from the oldest order on,
  // yet position 0 is still the newest. The spread gives a request its own copy of the title,
  // which a later edit of the ledger's title leaves alone.
  for (const [position, order] of [...invoiced.entries()].toReversed()) {
    addRequest(ledger, [order], {
      title: { ...ledger.titles[position % 3 === 2 ? 2 : 0]! },
      email: 'finance@example.com',
      applyTime: order.payTime + HOUR_MS,
      outcome: OUTCOMES[position] ?? ISSUED,
    })
  }
  return ledger
}

export const ledgers = (world: World): Map<string, Ledger> => world.area('order ledgers', () => new Map())
const volumes = (world: World): Map<string, OrderVolume> => world.area('order volumes', () => new Map())

/**
 * The ledger is stored on first reading, because making it again would give other times and
 * receipt keys. The volume is looked up by user alone, so it holds across regions and workspaces;
 * without one the sample has 28 orders.
 */
export function ledgerOf(world: World, userId: string, region: string, workspace: string | null): Ledger {
  const key = `${region}:${purseOf(userId, workspace)}`
  const ledger =
    ledgers(world).get(key) ??
    sampleLedger(userId, region, ORDER_COUNTS[volumes(world).get(userId) ?? 'some'])
  ledgers(world).set(key, ledger)
  return ledger
}

/** In every region and workspace. */
export function forgetOrders(world: World, userId: string): void {
  volumes(world).delete(userId)
  // A Map may lose the entry at hand while it is walked, and none of the others is skipped.
  for (const [key, ledger] of ledgers(world)) if (ledger.userId === userId) ledgers(world).delete(key)
}

/** Starts the account's ledgers anew. */
export function setOrderVolume(world: World, userId: string, volume: OrderVolume): void {
  // This has to come first, as it also deletes the volume that the next line sets.
  forgetOrders(world, userId)
  volumes(world).set(userId, volume)
}

/** Names an order in the language that the client asks for. */
export const orderNamer =
  ({ headers }: Pick<AnyCall, 'headers'>) =>
  (order: Order): Order => ({ ...order, orderName: translate(order.orderName, headers['accept-language']) })
