/** Tax invoices for paid orders, and the titles (the buyer's details) that are printed on them. */
import * as v from 'valibot'
import { anything, defineCall, id, list, object, optional } from './contract'
import { moment, pageOf } from './orders'

/**
 * The schemas below read these codes as plain numbers, so a code that isn't listed here still
 * passes. Whoever compares with them needs a branch for other values.
 */
export const InvoiceType = { NORMAL: 1, SPECIAL_VAT: 2 } as const
export const InvoiceTitleType = { PERSONAL: 1, ENTERPRISE: 2 } as const
export const InvoiceStatus = { PENDING: 1, SUCCESS: 2, FAILED: 3 } as const
export const InvoiceBusinessCode = {
  /** The data of the refusal is the title as the service would write it. */
  TITLE_CONFIRMATION_REQUIRED: 2017,
  BANK_ACCOUNT_INVALID: 2018,
  COMPANY_PHONE_INVALID: 2019,
} as const

/** The `processingChannel` of requests that are invoiced without a person's help. */
export const AUTOMATIC_CHANNEL = 'jiqiao'

/**
 * Serves both the run-time check and the type. A stage that isn't in it is logged and read as
 * undefined, while the rest of the progress is kept.
 */
const INVOICE_PROGRESS_STAGES = [
  'PENDING_PREPARE',
  'BLOCKED',
  'READY',
  'SENDING',
  'UNKNOWN',
  'ACCEPTED',
  'REJECTED',
  'ISSUED',
  'INVALIDATED',
] as const
export type InvoiceProgressStage = (typeof INVOICE_PROGRESS_STAGES)[number]

const accountType = v.picklist(['personal', 'enterprise'])
export type InvoiceAccountType = v.InferOutput<typeof accountType>

const buyerKind = v.picklist(['enterprise', 'individual', 'government'])
export type BuyerKind = v.InferOutput<typeof buyerKind>

const pageQuery = object({ accountType, pageNum: v.number(), pageSize: v.number() })

/**
 * A missing amount reads as 0 and can't be told from a real 0.
 */
const eligibleOrder = object({
  id,
  orderNo: v.string(),
  amount: optional(v.number(), 0),
  payTime: moment,
  createTime: moment,
  /** Absent for an order that was never invoiced. */
  invoiceStatus: optional(v.number()),
  invoiceRequestId: optional(id),
})
export type EligibleOrder = v.InferOutput<typeof eligibleOrder>

/**
 * Plain entries, not a schema, so that they can be spread: a field added here appears in the
 * titles read, the titles saved and the applications.
 */
const titleDetails = {
  invoiceTaxNo: optional(v.string()),
  bankName: optional(v.string()),
  bankAccount: optional(v.string()),
  companyAddress: optional(v.string()),
  companyPhone: optional(v.string()),
}

/**
 * Read more leniently than it is written. A title that came without `buyerKind`, `titleType` or
 * `invoiceType` must be given them before it fits `titleBody`, which requires all three.
 */
const invoiceTitle = object({
  id,
  invoiceTitle: optional(v.string(), ''),
  titleType: optional(v.number()),
  /** Old titles have none. */
  buyerKind: optional(buyerKind),
  invoiceType: optional(v.number()),
  ...titleDetails,
  defaultFlag: optional(v.boolean(), false),
})
export type InvoiceTitle = v.InferOutput<typeof invoiceTitle>

const buyer = {
  accountType,
  invoiceType: v.number(),
  titleType: v.number(),
  buyerKind,
  invoiceTitle: v.string(),
  ...titleDetails,
}

const titleBody = object({ ...buyer, defaultFlag: v.boolean() })
export type InvoiceTitleBody = v.InferOutput<typeof titleBody>

/**
 * `orderNos` is a strict `v.array`, not `list`: one bad number fails the request, where `list`
 * would drop it and apply for fewer orders. An empty array passes.
 */
export const applyRequest = object({
  ...buyer,
  orderNos: v.array(v.string()),
  titleId: id,
  /** The user accepted the title that the service proposed. */
  titleFormatConfirmed: v.boolean(),
  invoiceEmail: v.string(),
})
export type InvoiceApplyRequest = v.InferOutput<typeof applyRequest>

/**
 * Every field may be undefined, which means not told rather than false. `revision` may be a number
 * or text, so 3 and `'3'` differ under `===`.
 */
const progress = object({
  stage: optional(v.picklist(INVOICE_PROGRESS_STAGES)),
  paused: optional(v.boolean()),
  needsAttention: optional(v.boolean()),
  /** Changes when the request's files may have changed. */
  revision: optional(id),
  filesAvailable: optional(v.boolean()),
})
export type InvoiceProgress = v.InferOutput<typeof progress>

const processing = { processingChannel: optional(v.string()), progress: optional(progress) }

/**
 * The entries of `orders` aren't checked at all, so look at their shape before using one.
 */
const invoiceRequest = object({
  id,
  ...processing,
  amount: optional(v.number(), 0),
  applyTime: moment,
  status: optional(v.number()),
  invoiceType: optional(v.number()),
  invoiceTitle: optional(v.string(), ''),
  orderCount: optional(v.number()),
  orders: optional(v.array(anything)),
  invoiceEmail: optional(v.string(), ''),
})
export type InvoiceRequest = v.InferOutput<typeof invoiceRequest>

/**
 * No field is required, so `{}` is kept as a file with a blank number and no `url`. Check `url`
 * before offering a download.
 */
const invoiceFile = object({
  invoiceNumber: optional(id, ''),
  fileName: optional(v.string()),
  url: optional(v.string()),
})
export type InvoiceFile = v.InferOutput<typeof invoiceFile>

export const getEligibleOrders = defineCall('GET /invoice/eligible-orders', {
  query: pageQuery,
  answer: pageOf(eligibleOrder),
})

/**
 * An answer without data reads as `{}`, so a successful application doesn't fail just because no
 * progress came with it.
 */
export const apply = defineCall('POST /invoice/apply', {
  body: applyRequest,
  answer: optional(object(processing), {}),
})

export const getRequests = defineCall('GET /invoice/requests', {
  query: pageQuery,
  answer: pageOf(invoiceRequest),
})

export const getRequestDetail = defineCall('GET /invoice/requests/{requestId}', { answer: invoiceRequest })

/**
 * `v.nullish` forgives only null or absent data. Anything else that isn't an array fails the call,
 * where `optional` would show it as no files.
 */
export const getFiles = defineCall('GET /invoice/requests/{requestId}/files', {
  answer: v.nullish(list(invoiceFile), []),
})

/**
 * Likewise, a malformed answer isn't mistaken for an account without titles.
 */
export const getTitles = defineCall('GET /invoice/titles', {
  query: object({ accountType }),
  answer: v.nullish(list(invoiceTitle), []),
})

export const createTitle = defineCall('POST /invoice/titles', { body: titleBody, answer: invoiceTitle })

/**
 * Takes the same full body as `createTitle`, so send the unchanged required fields as well.
 */
export const updateTitle = defineCall('PUT /invoice/titles/{titleId}', {
  body: titleBody,
  answer: invoiceTitle,
})

/**
 * The answer isn't checked and has no typed content, so read the titles again to learn their
 * `defaultFlag`.
 */
export const setDefaultTitle = defineCall('POST /invoice/titles/{titleId}/default', { answer: anything })
