/** The prepaid balance: its ledger, its discount, its alert, and the orders that filled it. */
import { randomUUID } from 'node:crypto'
import type { IncomingHttpHeaders } from 'node:http'
import { OrderPayStatus, STRIPE_ORDER_SOURCE } from '../../../../src/shared/service/orders'
import { EnterpriseCreditRecordType, EnterpriseMemberRole } from '../../../../src/shared/service/organisation'
import * as calls from '../../../../src/shared/service/organisationCosts'
import { workspaceOf } from '../../access'
import { serve } from '../../contract'
import type { AnyCall, Routes } from '../../http'
import { regionOf } from '../../login'
import { fileApplication, NO_SUCH_REQUEST } from '../../orders/application'
import { fileAddress } from '../../orders/control'
import { describeRequest, type Ledger } from '../../orders/ledger'
import { ledgers, orderNamer } from '../../orders/samples'
import { invalid } from '../../records/access'
import { membershipAt } from '../../workspaces'
import { translate } from '../../wording'
import type { World } from '../../world'
import { pageOf } from '../paging'
import { asAdministrator } from '../rights'
import { type Books, booksOf, type LedgerEntry } from './books'
import { pricesIn, toAmount } from './prices'
import { rangeOf, reportOf, within, withBooks } from './query'

const { TOPUP, SPEND, REFUND } = EnterpriseCreditRecordType
/** Far above those of a person, whose calls may name this workspace too. */
const FIRST_INVOICE_ID = 1_000_001
/**
 * The top-up and the bonus share a type, so a transaction tells the bonus by its promotion. The
 * descriptions are in English and go through translate when a call is answered.
 */
const KINDS = {
  topUp: { type: TOPUP, description: 'Balance top-up' },
  bonus: { type: TOPUP, description: 'Welcome bonus' },
  seat: { type: SPEND, description: 'Seat subscription' },
  task: { type: SPEND, description: 'Interpretation by the hour' },
  refund: { type: REFUND, description: 'Seat subscription paid back' },
}

/**
 * Built from the entry's own values, as the books are worked out anew for a call and the number
 * must come out the same: entry 100001 of organisation 7 on 9 March 2025, by the UTC day, is
 * EP202503097100001.
 */
const orderNoOf = ({ organisation }: Books, { id, time }: LedgerEntry): string =>
  `EP${new Date(time).toISOString().slice(0, 10).replaceAll('-', '')}${organisation.id}${id}`

const balanceOf = (ledger: LedgerEntry[]): number => toAmount(ledger.at(-1)?.balanceCents ?? 0)

interface LedgerCall {
  query: { get(name: 'transactionType' | 'startDate' | 'endDate'): string | null }
  headers: IncomingHttpHeaders
}

/**
 * The ledger runs from the oldest entry, the answer from the newest. Amounts are given without
 * their sign, so a reader has to take the direction from transactionType. A task is put down to
 * the member who ran it, anything else to the owner. An entry without a member, such as a top-up,
 * has the organisation as its target.
 */
function transactions(books: Books, { query, headers }: LedgerCall) {
  const { id: enterpriseId, members } = books.organisation
  const owner = members.find(({ role }) => role === EnterpriseMemberRole.OWNER)
  // The query holds text, so the numeric type is compared as text; without the parameter no type
  // is left out.
  const wanted = query.get('transactionType')
  return within(books.ledger, query)
    .filter(({ kind }) => wanted === null || wanted === String(KINDS[kind].type))
    .toReversed()
    .map((entry): calls.PrepaidTransaction => ({
      id: entry.id,
      enterpriseId,
      orderNo: entry.kind === 'topUp' ? orderNoOf(books, entry) : null,
      transactionType: KINDS[entry.kind].type,
      description: translate(KINDS[entry.kind].description, headers['accept-language']),
      createTime: entry.time,
      amount: toAmount(Math.abs(entry.cents)),
      balanceAfter: toAmount(entry.balanceCents),
      operatorAccount: (entry.kind === 'task' ? entry.member : owner)?.target,
      targetAccount: entry.member?.target ?? calls.ORGANIZATION_TARGET,
      promotion: entry.kind === 'bonus' ? { entryKind: 'BONUS' } : null,
    }))
}

/** The top-ups as orders. What was invoiced of them is kept, and is the same for all administrators. */
function ordersOf(world: World, books: Books, region: string): Ledger {
  // This userId has a form of its own, since the map also holds the ledgers of persons and
  // forgetOrders clears it by userId.
  const userId = `organisation ${books.organisation.id}`
  const key = `${region}:${userId}`
  const kept: Ledger = ledgers(world).get(key) ?? {
    userId,
    region,
    orders: [],
    titles: [],
    requests: [],
    nextId: FIRST_INVOICE_ID,
  }
  ledgers(world).set(key, kept)
  // Top-ups that are already kept are passed over: with 3 kept and 5 in the books, the slice
  // leaves the fourth and fifth. This counts on the books listing earlier top-ups in the same
  // order each time. The older one goes in first, so unshift leaves the newest at the front.
  // Orders that are kept hold on to their random receipt key.
  for (const entry of books.ledger.filter(({ kind }) => kind === 'topUp').slice(kept.orders.length)) {
    kept.orders.unshift({
      id: entry.id,
      orderNo: orderNoOf(books, entry),
      orderName: KINDS.topUp.description,
      amount: toAmount(entry.cents),
      payTime: entry.time,
      orderSource: region === 'cn' ? 'wechat' : STRIPE_ORDER_SOURCE,
      payStatus: OrderPayStatus.SUCCESS,
      outerOrderNo: `pay_${entry.id}`,
      ...(region !== 'cn' && { receiptKey: randomUUID() }),
    })
  }
  return kept
}

/** The orders of the organisation that a call acts in, when the caller may see its money. */
export function administeredOrders(world: World, userId: string, call: AnyCall): Ledger | undefined {
  const caller = membershipAt(world, userId, workspaceOf(call))
  // Someone outside the workspace and a plain member get the same answer, before the books are
  // worked out.
  if (!caller || caller.member.role === EnterpriseMemberRole.MEMBER) return undefined
  return ordersOf(world, booksOf(world, caller.organisation, regionOf(call)), regionOf(call))
}

export function balanceRoutes(world: World): Routes {
  // Keyed by the organisation's id alone, so its administrators share one alert across regions.
  const alerts = () => world.area('balance alerts', () => new Map<number, calls.BalanceAlertConfig>())

  // The statistics take one millisecond off discount.to, which makes the end that they report an
  // inclusive one. A discount tier ends at the amount where the next one starts, and the last has
  // null, for no upper end.
  return serve(calls, {
    'GET /enterprise/statistics': withBooks(world, (_call, { organisation, prices, ledger, discount }) => ({
      data: {
        enterpriseId: organisation.id,
        prepaidBalance: balanceOf(ledger),
        currency: prices.currency,
        currentTierLevel: discount.level,
        currentDiscountPercent: discount.percent,
        cycleSpendingAmount: toAmount(discount.spentCents),
        amountToNextTier: toAmount(discount.toNextCents),
        billingCycleStartTime: discount.from,
        billingCycleEndTime: discount.to - 1,
      },
    })),
    'GET /enterprise/prepaid/balance': withBooks(world, (_call, { ledger }) => ({ data: balanceOf(ledger) })),
    'GET /enterprise/tier_discount/configs': asAdministrator(world, (call) => ({
      data: pricesIn(regionOf(call)).tiers.map(
        ({ fromCents, percent }, index, tiers): calls.EnterpriseTierDiscountConfig => ({
          tierLevel: index + 1,
          startAmount: toAmount(fromCents),
          endAmount: index + 1 < tiers.length ? toAmount(tiers[index + 1]!.fromCents) : null,
          discountPercent: percent,
        }),
      ),
    })),

    'GET /enterprise/prepaid/balance_alert': asAdministrator(world, (_call, { organisation }) => ({
      data: alerts().get(organisation.id) ?? { enabled: false },
    })),
    'POST /enterprise/prepaid/balance_alert': asAdministrator(world, ({ body }, { organisation }) => {
      // The threshold is checked just for an alert that is switched on: 0 passes and -1 is
      // refused, but with enabled false -1 is stored as it is.
      if (body.enabled && body.threshold < 0) return invalid('The threshold cannot be negative')
      alerts().set(organisation.id, { enabled: body.enabled, threshold: body.threshold })
      return {}
    }),

    'GET /enterprise/prepaid/transactions': withBooks(world, (call, books) => ({
      data: pageOf(transactions(books, call), call.query),
    })),
    'GET /enterprise/prepaid/transactions/report': withBooks(world, (call, books) =>
      reportOf(transactions(books, call)),
    ),
  })
}

/** The top-ups as orders, and their invoices. */
export function topUpRoutes(world: World): Routes {
  // These routes go through ordersOf, which first takes in new top-ups, so an order can be listed,
  // invoiced or looked up as soon as the books hold it.
  return serve(calls, {
    'GET /enterprise/order/page': withBooks(world, (call, books) => ({
      data: pageOf(ordersOf(world, books, regionOf(call)).orders.map(orderNamer(call)), call.query),
    })),
    'POST /enterprise/order/invoice/apply': withBooks(world, (call, books) => {
      // A result with a code is a refusal and goes back as it is; a filed request is described
      // first.
      const filed = fileApplication(ordersOf(world, books, regionOf(call)), call.body)
      return 'code' in filed ? filed : { data: describeRequest(filed) }
    }),
    'GET /enterprise/order/invoice/status/{id}': withBooks(world, (call, books) => {
      const { requests } = ordersOf(world, books, regionOf(call))
      const request = requests.find(({ id }) => String(id) === call.params.id)
      return request ? { data: describeRequest(request) } : NO_SUCH_REQUEST
    }),
    'GET /enterprise/order/invoice/page': withBooks(world, (call, books) => {
      const { from, to } = rangeOf(call.query)
      // Both ends of the range count as inside it. The receipt key is what makes an invoice
      // viewable, so a top-up in the region cn, which gets none, is listed as not viewable.
      const rows = ordersOf(world, books, regionOf(call))
        .orders.filter(({ payTime }) => from <= payTime && payTime <= to)
        .map(({ id, orderNo, amount, payTime, receiptKey }) => ({
          id,
          orderNo,
          amount,
          status: 'successful',
          createTime: payTime,
          canViewInvoice: receiptKey !== undefined,
        }))
      return { data: pageOf(rows, call.query) }
    }),
    'GET /enterprise/order/invoice/{orderNo}': withBooks(world, (call, books) => {
      const { orders } = ordersOf(world, books, regionOf(call))
      // An unknown order number and an order without a receipt key end alike here: both are
      // answered without an address, and not with an error.
      const key = orders.find(({ orderNo }) => orderNo === call.params.orderNo)?.receiptKey
      return { data: { invoiceUrl: key ? fileAddress(call.base, key) : '' } }
    }),
  })
}
