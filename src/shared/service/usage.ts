/** How much interpretation time was used in a workspace. */
import * as v from 'valibot'
import { defineCall, object, optional } from './contract'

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
