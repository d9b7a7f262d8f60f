/** The top-up orders of an account. */
import * as v from 'valibot'
import { defineCall, id, list, object, optional } from './contract'

export const OrderPayStatus = { WAIT: 0, PAYING: 1, SUCCESS: 2, FAIL: 3 } as const

export const STRIPE_ORDER_SOURCE = 'stripe'

/** Milliseconds, or a date as text. */
export const moment = optional(v.union([v.number(), v.string()]))

/** Pages count from 1. */
export const pageOf = <Row extends v.GenericSchema>(row: Row) =>
  object({
    records: v.nullish(list(row), []),
    total: optional(v.number()),
    current: optional(v.number()),
    pages: optional(v.number(), 0),
  })

export const orderRecord = object({
  id,
  orderNo: optional(v.string(), ''),
  orderName: optional(v.string(), ''),
  /** In the currency of the region. */
  amount: optional(v.number(), 0),
  payTime: moment,
  orderSource: optional(v.string()),
  payStatus: optional(v.number()),
  /** The payment channel's own reference. */
  outerOrderNo: optional(v.string(), ''),
})
export type OrderRecord = v.InferOutput<typeof orderRecord>

export const getOrderList = defineCall('GET /time_credit_order/page', {
  query: object({ page: v.number(), size: v.number(), payStatus: v.number() }),
  answer: pageOf(orderRecord),
})

/** Empty while there is no invoice yet. */
export const getStripeInvoiceUrl = defineCall('GET /time_credit_order/stripe_invoice/{orderNo}', {
  answer: optional(v.string(), ''),
})
