/** What a seat in an organisation costs for each term. */
import * as v from 'valibot'
import { defineCall, id, list, object, optional } from './contract'

const seatPackage = object({
  id,
  /** 1 for one that can be bought. */
  status: v.number(),
  /** Length of the term in months. */
  creditMonth: v.number(),
  /** For the whole term. */
  discountedPrice: v.number(),
  /** Three letters, or a currency sign. */
  currency: v.string(),
})
export type SeatPackage = v.InferOutput<typeof seatPackage>

export const getSeatPackages = defineCall('GET /enterprise/subscription_packages', {
  answer: optional(list(seatPackage), []),
})
