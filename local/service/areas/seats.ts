import * as calls from '../../../src/shared/service/seats'
import { signedIn } from '../access'
import { serve } from '../contract'
import type { Routes } from '../http'
import { regionOf } from '../login'
import type { World } from '../world'

const ON_SALE = 1
const TERMS = [
  { creditMonth: 1, USD: 29, CNY: 199 },
  { creditMonth: 12, USD: 288, CNY: 1980 },
]

/** What a seat in an organisation costs, in the currency of the region. */
export function seatRoutes(world: World): Routes {
  return serve(calls, {
    'GET /enterprise/subscription_packages': signedIn(world, (call) => {
      const currency = regionOf(call) === 'cn' ? 'CNY' : 'USD'
      return {
        data: TERMS.map(({ creditMonth, ...prices }) => ({
          id: 300 + creditMonth,
          status: ON_SALE,
          creditMonth,
          discountedPrice: prices[currency],
          currency,
        })),
      }
    }),
  })
}
