/** What an account has bought and had invoiced. */
import { randomUUID } from 'node:crypto'
import {
  AUTOMATIC_CHANNEL,
  type InvoiceProgress,
  type InvoiceRequest,
  InvoiceStatus,
  type InvoiceTitle,
} from '../../../src/shared/service/invoices'
import type { OrderRecord } from '../../../src/shared/service/orders'

const ACCEPTED_AFTER_MS = 1000
const ISSUED_AFTER_MS = 3000

export interface Order extends OrderRecord {
  payTime: number
  /** The secret in the address of its receipt; absent while there is none. */
  receiptKey?: string
  /**
   * Set by `addRequest`. An order that has it can't be put into another application.
   */
  invoiceRequestId?: number
}

export interface Outcome {
  status: number
  /** Absent for a request that a person handles. */
  progress?: InvoiceProgress
}

export interface StoredRequest {
  id: number
  applyTime: number
  title: InvoiceTitle
  email: string
  orderNos: string[]
  amount: number
  /** The secret in the address of its file. */
  fileKey: string
  /** Without one, the request moves on by the clock. */
  outcome?: Outcome
}

/** Every list has its newest entry first. */
export interface Ledger {
  userId: string
  region: string
  orders: Order[]
  titles: InvoiceTitle[]
  requests: StoredRequest[]
  /**
   * The id for the next request; `addRequest` takes it and counts on.
   */
  nextId: number
}

/**
 * `outcomeOf` hands out this very object for every request that was issued by the clock, so
 * callers must not change it. Its revision follows the 1 and 2 of the earlier stages.
 */
export const ISSUED: Outcome = {
  status: InvoiceStatus.SUCCESS,
  progress: { stage: 'ISSUED', revision: 3, filesAvailable: true },
}

/**
 * Works out the state when asked, with no timer and nothing written back. A request without a
 * fixed outcome is READY at 500 ms, ACCEPTED at 1,500 ms and ISSUED from 3,000 ms on. A fixed
 * outcome stays whatever its age.
 */
export function outcomeOf({ outcome, applyTime }: StoredRequest): Outcome {
  if (outcome) return outcome
  const age = Date.now() - applyTime
  if (age >= ISSUED_AFTER_MS) return ISSUED
  const progress: InvoiceProgress =
    age < ACCEPTED_AFTER_MS ? { stage: 'READY', revision: 1 } : { stage: 'ACCEPTED', revision: 2 }
  return { status: InvoiceStatus.PENDING, progress }
}

/**
 * Files a request without checking the orders; the caller must have made sure that they are free.
 * Orders of 10 and 20 give a request with an amount of 30, and both orders then carry its id.
 */
export function addRequest(
  ledger: Ledger,
  orders: Order[],
  details: Pick<StoredRequest, 'title' | 'email' | 'applyTime' | 'outcome'>,
): StoredRequest {
  const request = {
    ...details,
    id: ledger.nextId++,
    orderNos: orders.map(({ orderNo }) => orderNo),
    amount: orders.reduce((sum, { amount }) => sum + amount, 0),
    fileKey: randomUUID(),
  }
  for (const order of orders) order.invoiceRequestId = request.id
  // Put at the front, because the ledger's lists run from newest to oldest.
  ledger.requests.unshift(request)
  return request
}

export function describeRequest(request: StoredRequest): InvoiceRequest {
  const { id, amount, applyTime, title, email, orderNos } = request
  // Read once, so that status, progress and channel agree even if the request reaches its next
  // stage in the meantime. The channel follows from the progress: an outcome without any is shown
  // as manual.
  const outcome = outcomeOf(request)
  return {
    id,
    amount,
    applyTime,
    ...outcome,
    processingChannel: outcome.progress ? AUTOMATIC_CHANNEL : 'manual',
    invoiceType: title.invoiceType,
    invoiceTitle: title.invoiceTitle,
    orderCount: orderNos.length,
    invoiceEmail: email,
  }
}

/**
 * The id is padded to ten digits, so request 7 ends in 0000000007 and numbers of up to ten digits
 * all give the same length.
 */
export const invoiceNumberOf = ({ id }: StoredRequest): string => `2631200000${String(id).padStart(10, '0')}`

/**
 * Cuts one page out of rows that are already in order; pages count from 1. With 45 rows, page 3
 * and size 20, it takes rows 40 to 44 and reports 3 pages. Missing, zero or unreadable values fall
 * back to page 1 and size 20, and negative ones are raised to 1. A page past the end has no
 * records, and an empty list has 0 pages.
 */
export function pageFrom<Row>(rows: readonly Row[], page: string | null, size: string | null) {
  const current = Math.max(1, Number(page) || 1)
  const count = Math.max(1, Number(size) || 20)
  const records = rows.slice((current - 1) * count, current * count)
  return { records, total: rows.length, current, pages: Math.ceil(rows.length / count) }
}
