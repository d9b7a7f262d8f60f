/** The calls about an organisation's money. They stand apart from `enterpriseApi`, which other areas load. */
import type { EnterpriseAccountId } from '@/core/account'
import { type CallInput, callService, type ServiceCallOptions } from '@/core/http'
import type { AnswerOf, BodyOf, QueryOf, ServiceCall } from '@shared/service/contract'
import * as calls from '@shared/service/organisationCosts'
import { ENTERPRISE_REPORT_TIMEOUT_MS } from '../membership/membership'

/**
 * Given to the overview, the members' usage and the period's records; the queries without a limit
 * here leave it to the caller or to `callService`.
 */
const USAGE_TIMEOUT_MS = 30_000

/**
 * Makes a function for a call that takes only a query, with the types of query and answer drawn
 * from the call itself. A limit named here is spread last and so wins over one in `options`:
 * `getMemberUsage` waits 30,000 ms whatever the caller passes. Without one nothing is spread, and
 * the caller's own limit stands.
 */
const get =
  <Call extends ServiceCall>(call: Call, timeout?: number) =>
  (query: QueryOf<Call>, options?: ServiceCallOptions) =>
    callService<ServiceCall>(call, { query } as CallInput<ServiceCall>, {
      ...options,
      ...(timeout && { timeout }),
    }) as Promise<AnswerOf<Call>>

/**
 * The entries that pass no options on, such as `getStatistics` or `applyInvoice`, can't be given a
 * signal or an account snapshot; `reportOptions` fits only the others.
 */
export const costsApi = {
  getStatistics: () => callService(calls.getStatistics),
  getPrepaidBalance: () => callService(calls.getPrepaidBalance),
  getTierDiscountConfigs: () => callService(calls.getTierDiscountConfigs),
  getBalanceAlertConfig: () => callService(calls.getBalanceAlertConfig),
  saveBalanceAlertConfig: (body: BodyOf<typeof calls.saveBalanceAlertConfig>) =>
    callService(calls.saveBalanceAlertConfig, { body }),
  getTransactions: get(calls.getTransactions),
  getInvoicePage: get(calls.getInvoicePage),
  // The number goes into the path, not the query, so `get` doesn't fit.
  getInvoiceDetail: (orderNo: number | string) => callService(calls.getInvoiceDetail, { path: { orderNo } }),
  getOrderPage: get(calls.getOrderPage),
  applyInvoice: (body: BodyOf<typeof calls.applyInvoice>) => callService(calls.applyInvoice, { body }),
  queryInvoiceStatus: (id: number | string) => callService(calls.queryInvoiceStatus, { path: { id } }),

  getUsageOverview: get(calls.getUsageOverview, USAGE_TIMEOUT_MS),
  getMemberUsage: get(calls.getMemberUsage, USAGE_TIMEOUT_MS),
  getMemberUsageSummary: get(calls.getMemberUsageSummary),
  getMemberPeriodUsage: get(calls.getMemberPeriodUsage),
  getMemberPeriodRecords: get(calls.getMemberPeriodRecords, USAGE_TIMEOUT_MS),
  getMemberPeriodDetail: get(calls.getMemberPeriodDetail),
  // Takes no query, yet needs the empty input, since the options are the third argument. The limit
  // comes after the spread and can't be overridden.
  getSubscriptionReview: (options?: ServiceCallOptions) =>
    callService(calls.getSubscriptionReview, {}, { ...options, timeout: ENTERPRISE_REPORT_TIMEOUT_MS }),

  getTransactionsReport: get(calls.getTransactionsReport, ENTERPRISE_REPORT_TIMEOUT_MS),
  getMemberUsageReport: get(calls.getMemberUsageReport, ENTERPRISE_REPORT_TIMEOUT_MS),
  getMemberPeriodRecordsReport: get(calls.getMemberPeriodRecordsReport, ENTERPRISE_REPORT_TIMEOUT_MS),
  getMemberPeriodDetailReport: get(calls.getMemberPeriodDetailReport, ENTERPRISE_REPORT_TIMEOUT_MS),
}

/** For a call that stays with the workspace it began in, and whose screen shows the failure itself. */
export const reportOptions = (
  accountId: EnterpriseAccountId | null,
  signal: AbortSignal,
): ServiceCallOptions => ({
  accountContextSnapshot: accountId,
  showError: false,
  signal,
})
