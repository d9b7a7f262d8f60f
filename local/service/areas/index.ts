import type { Routes } from '../http'
import type { World } from '../world'
import { accountRoutes } from './account'
import { catalogueRoutes } from './catalogue'
import { realtimeRoutes } from './realtime'
import { usageRoutes } from './usage'

/** One file an area: a new area adds its routes here and touches nothing else. */
export const areas: ((world: World) => Routes)[] = [
  accountRoutes,
  catalogueRoutes,
  realtimeRoutes,
  usageRoutes,
]
