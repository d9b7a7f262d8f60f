/**
 * An organisation's money: its balance and ledger, discounts, invoices, and the reports of what was used.
 * Times are epoch ms, durations seconds. A figure that is missing stays missing: it never reads as 0.
 */
import * as v from 'valibot'
import { anything, defineCall, id, list, nullish, object, optional } from './contract'
import { applyRequest } from './invoices'
import { orderRecord } from './orders'
import { enterpriseMember, recordPage } from './organisation'

/** Business code of a report with more rows than the service gives at once. Its data names the `limit`. */
export const REPORT_TOO_LARGE_CODE = 5015

/** The `targetAccount` of a ledger entry that concerns no single member. */
export const ORGANIZATION_TARGET = 'ORGANIZATION'

const figure = nullish(v.number())
const words = nullish(v.string())
/** Epoch ms, or a date and time as text. */
const moment = nullish(v.union([v.number(), v.string()]))

/** Both ends belong to the range. */
const dates = { startDate: v.optional(v.number()), endDate: v.optional(v.number()) }
const paging = { pageNum: v.number(), pageSize: v.number() }
const keyword = v.optional(v.string())

/** No row is left out, as `list` would: a workbook that lacks one would pass for complete. */
const reportRows = <Row extends v.GenericSchema>(row: Row) => ({ rows: nullish(v.array(v.nullable(row))) })

const statistics = object({
  enterpriseId: nullish(id),
  prepaidBalance: figure,
  currency: words,
  currentTierLevel: figure,
  currentDiscountPercent: figure,
  currentDiscountRate: figure,
  cycleSpendingAmount: figure,
  amountToNextTier: figure,
  billingCycleStartTime: figure,
  billingCycleEndTime: figure,
})
export type EnterpriseStatistics = v.InferOutput<typeof statistics>

export const getStatistics = defineCall('GET /enterprise/statistics', { answer: v.nullish(statistics) })

export const getPrepaidBalance = defineCall('GET /enterprise/prepaid/balance', { answer: anything })

export interface EnterpriseTierDiscountConfig {
  tierLevel: number
  startAmount: number
  endAmount: number | null
  discountPercent: number
}

/** The tiers are judged together: one that is unsound rejects the table. */
export const getTierDiscountConfigs = defineCall('GET /enterprise/tier_discount/configs', {
  answer: v.array(anything),
})

export interface BalanceAlertConfig {
  enabled: boolean
  threshold?: number
}

export const getBalanceAlertConfig = defineCall('GET /enterprise/prepaid/balance_alert', {
  answer: optional(object({ enabled: optional(v.boolean(), false), threshold: optional(v.number()) }), {}),
})

export const saveBalanceAlertConfig = defineCall('POST /enterprise/prepaid/balance_alert', {
  body: object({ enabled: v.boolean(), threshold: v.number() }),
  answer: anything,
})

const transaction = object({
  id: nullish(id),
  /** In a report's rows. */
  enterpriseId: nullish(id),
  orderNo: nullish(id),
  transactionType: figure,
  transactionTypeDesc: words,
  description: words,
  createTime: moment,
  amount: figure,
  balanceAfter: figure,
  operatorAccount: words,
  targetAccount: words,
  /** On a bonus, and on one that was taken back. */
  promotion: nullish(object({ entryKind: words })),
})
export type PrepaidTransaction = v.InferOutput<typeof transaction>

const ledgerFilters = { transactionType: v.optional(v.number()), ...dates }

export const getTransactions = defineCall('GET /enterprise/prepaid/transactions', {
  query: object({ ...ledgerFilters, ...paging }),
  answer: recordPage(transaction),
})

export const getTransactionsReport = defineCall('GET /enterprise/prepaid/transactions/report', {
  query: object(ledgerFilters),
  answer: v.nullish(object(reportRows(transaction))),
})

const invoice = object({
  id,
  orderNo: id,
  amount: figure,
  /** `successful` or `pending`. */
  status: words,
  createTime: moment,
  canViewInvoice: optional(v.boolean(), false),
})
export type EnterpriseInvoice = v.InferOutput<typeof invoice>

export const getInvoicePage = defineCall('GET /enterprise/order/invoice/page', {
  query: object({ ...paging, ...dates }),
  answer: optional(recordPage(invoice), {}),
})

export const getInvoiceDetail = defineCall('GET /enterprise/order/invoice/{orderNo}', {
  answer: optional(object({ invoiceUrl: words }), {}),
})

export const getOrderPage = defineCall('GET /enterprise/order/page', {
  query: object(paging),
  answer: recordPage(orderRecord),
})

export const applyInvoice = defineCall('POST /enterprise/order/invoice/apply', {
  body: applyRequest,
  answer: anything,
})

export const queryInvoiceStatus = defineCall('GET /enterprise/order/invoice/status/{id}', {
  answer: anything,
})

export type TrendGranularity = 'day' | 'month'

const trendPoint = object({
  /** YYYY-MM-DD or YYYY-MM, in the caller's time zone. */
  period: words,
  periodStartTime: figure,
  periodEndTime: figure,
  cost: figure,
  usageTime: figure,
  /** Before the billing multiplier. */
  rawUsageTime: figure,
  activeMemberCount: figure,
})
export type UsageTrendPoint = v.InferOutput<typeof trendPoint>

const overview = object({
  granularity: words,
  totalCost: figure,
  totalUsageTime: figure,
  activeMemberCount: figure,
  trend: nullish(v.array(trendPoint)),
  hasUsageBeforeStart: nullish(v.boolean()),
})
export type UsageOverview = v.InferOutput<typeof overview>

export const getUsageOverview = defineCall('GET /enterprise/credit/usage_overview', {
  query: object({
    ...dates,
    granularity: v.picklist(['day', 'month']),
    includeUsageBeforeStart: v.optional(v.boolean()),
  }),
  answer: v.nullish(overview),
})

/** One billed task. */
const usageRecord = object({
  id: nullish(id),
  enterpriseAccountId: nullish(id),
  email: words,
  userName: words,
  displayName: words,
  createTime: figure,
  taskStartTime: figure,
  rawDuration: figure,
  billingMultiplier: figure,
  deductTime: figure,
  creditSource: figure,
  memberSubscriptionDeductTime: figure,
  paygDeductTime: figure,
  /** What older records call `paygDeductTime`. */
  enterprisePointDeductTime: figure,
  paygDeductAmount: figure,
})
export type EnterpriseUsageRecord = v.InferOutput<typeof usageRecord>

const usageFilters = {
  ...dates,
  filterAccountId: v.optional(id),
  keyword,
  creditSource: v.optional(v.number()),
}

/** An absent total stays absent: whoever reads all pages then goes by their length. */
export const getMemberUsage = defineCall('GET /enterprise/credit/member_usage', {
  query: object({ ...usageFilters, ...paging }),
  answer: object({ records: optional(list(usageRecord), []), total: figure, pageSize: figure }),
})

/** With `includeRows` the rows, without it their totals. */
const usageReport = object({
  ...reportRows(usageRecord),
  recordCount: figure,
  totals: nullish(
    object({
      billedSeconds: figure,
      planSeconds: figure,
      balanceSeconds: figure,
      balanceAmount: figure,
      splitComplete: nullish(v.boolean()),
    }),
  ),
  dailyBalance: nullish(
    v.array(object({ dayStart: v.number(), recordCount: figure, balanceAmount: figure })),
  ),
})
export type UsageReport = v.InferOutput<typeof usageReport>

export const getMemberUsageReport = defineCall('GET /enterprise/credit/member_usage/report', {
  query: object({ ...usageFilters, includeRows: v.boolean() }),
  answer: v.nullish(usageReport),
})

const member = {
  enterpriseAccountId: nullish(id),
  userId: nullish(id),
  account: words,
  displayName: words,
  usageTime: figure,
  lastActiveTime: figure,
}

const summaryRow = object({ ...member, userName: words, cost: figure })
export type MemberUsageSummaryRow = v.InferOutput<typeof summaryRow>

export const getMemberUsageSummary = defineCall('GET /enterprise/credit/member_usage_summary', {
  query: object({ ...dates, limit: v.number(), keyword }),
  answer: nullish(v.array(summaryRow)),
})

const period = {
  ...member,
  timeCreditId: nullish(id),
  periodStartTime: figure,
  periodEndTime: figure,
  /** The allowance. */
  creditTime: figure,
  memberSubscriptionUsageTime: figure,
  paygUsageTime: figure,
  totalCost: figure,
  subscriptionCost: figure,
  paygCost: figure,
}
const periodRecord = object(period)
export type MemberPeriodRecord = v.InferOutput<typeof periodRecord>

const currentPeriod = object({
  ...period,
  memberStatus: words,
  remainingTime: figure,
  previousPeriodUsageTime: figure,
  twoPeriodsAgoUsageTime: figure,
})
export type MemberPeriodUsage = v.InferOutput<typeof currentPeriod>

/** The dates bound the usage that is counted, not the periods. */
export const getMemberPeriodUsage = defineCall('GET /enterprise/credit/member_period_usage', {
  query: object({ ...dates, keyword }),
  answer: v.nullish(v.array(currentPeriod)),
})

/** The dates bound the periods' starts. */
export const getMemberPeriodRecords = defineCall('GET /enterprise/credit/member_period_records', {
  query: object({ ...dates, keyword, ...paging }),
  answer: recordPage(periodRecord),
})

export const getMemberPeriodRecordsReport = defineCall(
  'GET /enterprise/credit/member_period_records/report',
  {
    query: object({ ...dates, keyword }),
    answer: v.nullish(object(reportRows(periodRecord))),
  },
)

export const getMemberPeriodDetail = defineCall('GET /enterprise/credit/member_period_detail', {
  query: object({ targetEnterpriseAccountId: id, ...paging }),
  answer: recordPage(periodRecord),
})

export const getMemberPeriodDetailReport = defineCall('GET /enterprise/credit/member_period_detail/report', {
  query: object({ targetEnterpriseAccountId: id }),
  answer: v.nullish(object(reportRows(periodRecord))),
})

export const getSubscriptionReview = defineCall('GET /enterprise/credit/subscription_review', {
  answer: v.nullish(
    object(reportRows(object({ member: enterpriseMember, period: v.nullish(currentPeriod) }))),
  ),
})
