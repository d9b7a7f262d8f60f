/** How much interpretation time was used in a workspace. */
import * as v from 'valibot'
import { defineCall, id, list, nullish, object, optional } from './contract'

/** All in seconds. */
const creditStatistics = object({
  totalUsedTime: optional(v.number(), 0),
  availableTime: optional(v.number()),
  currentMonthTotalTime: optional(v.number()),
})
export type CreditStatistics = v.InferOutput<typeof creditStatistics>

export const getCreditStatistics = defineCall('GET /user_time_credit/statistics', {
  answer: optional(creditStatistics, {}),
})

const finite = v.pipe(v.number(), v.finite())

/** Epoch ms: the start belongs to the range, the end doesn't. */
const range = { startDate: v.optional(v.number()), endDate: v.optional(v.number()) }

/** What one task consumed, in seconds. */
const usageRecord = object({
  usageId: id,
  transTaskId: nullish(id),
  taskStartTime: nullish(v.number()),
  rawDuration: optional(v.number(), 0),
  billingMultiplier: nullish(v.union([v.number(), v.string()])),
  deductTime: optional(v.number(), 0),
  /** Null is an answer too: only a record with neither of these two has its title looked up. */
  taskName: nullish(v.string()),
  taskUseCustomName: nullish(v.boolean()),
  taskDeleted: optional(v.boolean(), false),
  taskModeCode: nullish(v.string()),
  taskScenarioCode: nullish(v.string()),
})
export type UsageRecord = v.InferOutput<typeof usageRecord>

export const getMyUsagePage = defineCall('GET /credit_usage/my/page', {
  query: object({ page: v.number(), size: v.number(), ...range, includeSummary: v.boolean() }),
  answer: object({
    records: list(usageRecord),
    current: finite,
    pages: finite,
    total: finite,
    summary: optional(object({ totalDeductTime: finite })),
  }),
})
export type UsagePage = v.InferOutput<typeof getMyUsagePage.answer>

/** `date` is YYYY-MM-DD in the time zone that was asked for. */
const usageDay = object({ date: v.string(), totalDeductTime: finite, recordCount: finite })
export type UsageDay = v.InferOutput<typeof usageDay>

export const getMyUsageDaily = defineCall('GET /credit_usage/my/daily', {
  query: object({ ...range, timeZone: v.string() }),
  /** A day that is left out reads as a day without usage, so one malformed day fails the whole answer. */
  answer: object({ days: v.array(usageDay) }),
})

export const getMyUsageSummary = defineCall('GET /credit_usage/my/summary', {
  query: object({ ...range, includeLifetimeTotal: v.optional(v.literal(true)) }),
  answer: object({ totalDeductTime: finite, lifetimeTotal: optional(finite) }),
})
export type UsageSummary = v.InferOutput<typeof getMyUsageSummary.answer>
