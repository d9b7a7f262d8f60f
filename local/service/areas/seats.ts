/*
 * Lists the seat packages on offer, one for each duration priced in the caller's region, for
 * anyone signed in.
 */
import * as calls from '../../../src/shared/service/seats'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { Routes } from '../http'
import { regionOf } from '../login'
import { pricesIn, toAmount } from '../organisation/books/prices'
import type { World } from '../world'

/**
 * The status given to every package in the list.
 */
const ON_SALE = 1

/** What a seat in an organisation costs, in the currency of the region. */
export function seatRoutes(world: World): Routes {
  return serve(calls, {
    'GET /enterprise/subscription_packages': signedIn(world, (call) => {
      const { currency, seatCents } = pricesIn(regionOf(call))
      // Object keys are text, so the months are turned back into numbers. The id follows from the
      // duration: 12 months gives 300 + 12 = 312, the same in every region.
      return {
        data: Object.entries(seatCents).map(([months, cents]) => ({
          id: 300 + Number(months),
          status: ON_SALE,
          creditMonth: Number(months),
          discountedPrice: toAmount(cents),
          currency,
        })),
      }
    }),
  })
}
