/*
 * Calls the usage service for pages, days and summaries, and holds the options and the page check
 * that its callers share. The options are passed in by the caller, so the same calls serve any
 * workspace.
 */
import * as calls from '@shared/service/usage'
import { callService, type ServiceCallOptions } from '@/core/http'

export const USAGE_PAGE_SIZE = 20

/** A failure is the caller's to show. The workspace is an organisation's account id, or null for the user's own. */
export const quietUsageOptions = (workspace: string | number | null): ServiceCallOptions => ({
  showError: false,
  auxiliaryRequest: true,
  accountContextSnapshot: workspace,
})

/**
 * Guards against an answer for a different page than asked: page 1 in reply to page 3 throws, so
 * it can't be stored as page 3.
 */
export function checkUsagePage(answer: calls.UsagePage, askedPage: number): calls.UsagePage {
  if (answer.current !== askedPage) throw new Error('Invalid usage page')
  return answer
}

export const creditUsageApi = {
  getMyUsagePage: (
    page: number,
    size: number,
    startDate?: number,
    endDate?: number,
    options?: ServiceCallOptions,
    includeSummary = false,
  ) =>
    callService(calls.getMyUsagePage, { query: { page, size, startDate, endDate, includeSummary } }, options),

  getMyUsageDaily: (startDate: number, endDate: number, timeZone: string, options?: ServiceCallOptions) =>
    callService(calls.getMyUsageDaily, { query: { startDate, endDate, timeZone } }, options),

  // Without `lifetime` the parameter is undefined rather than false.
  getMyUsageSummary: (startDate: number, endDate: number, options?: ServiceCallOptions, lifetime = false) =>
    callService(
      calls.getMyUsageSummary,
      { query: { startDate, endDate, includeLifetimeTotal: lifetime || undefined } },
      options,
    ),
}

export type CreditUsageApi = typeof creditUsageApi
