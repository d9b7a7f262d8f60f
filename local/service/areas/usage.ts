import type { Routes } from '../http'
import { MONTHLY_CREDIT_SECONDS, signedIn, type World } from '../world'

export function usageRoutes(world: World): Routes {
  return {
    'GET /user_time_credit/statistics': signedIn(world, (_call, user) => {
      const used = Math.round(world.used(user.id))
      return {
        data: {
          totalUsedTime: used,
          availableTime: Math.max(0, MONTHLY_CREDIT_SECONDS - used),
          currentMonthTotalTime: MONTHLY_CREDIT_SECONDS,
        },
      }
    }),
  }
}
