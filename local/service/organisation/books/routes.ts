import type { Routes } from '../../http'
import type { World } from '../../world'
import { balanceRoutes, topUpRoutes } from './balance'
import { periodRoutes } from './periods'
import { usageReportRoutes } from './usage'

/** An organisation's money, for its owner and administrators. */
export const bookRoutes = (world: World): Routes => ({
  ...balanceRoutes(world),
  ...topUpRoutes(world),
  ...usageReportRoutes(world),
  ...periodRoutes(world),
})
