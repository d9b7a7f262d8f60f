import * as calls from '../../../src/shared/service/usage'
import { signedIn, workspaceOf } from '../access'
import { serve } from '../contract'
import type { Routes } from '../http'
import { purseOf, type World } from '../world'

export function usageRoutes(world: World): Routes {
  return serve(calls, {
    'GET /user_time_credit/statistics': signedIn(world, (call, user) => {
      const used = Math.round(world.used(purseOf(user.id, workspaceOf(call))))
      const { creditSeconds } = world.settings
      return {
        data: {
          totalUsedTime: used,
          availableTime: Math.max(0, creditSeconds - used),
          currentMonthTotalTime: creditSeconds,
        },
      }
    }),
  })
}
