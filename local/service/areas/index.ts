import type { Routes } from '../http'
import { onboardingRoutes } from '../onboarding/routes'
import type { World } from '../world'
import { accountRoutes } from './account'
import { assistantRoutes } from './assistant'
import { callRoutes } from './call'
import { catalogueRoutes } from './catalogue'
import { deviceRoutes } from './devices'
import { orderRoutes } from './orders'
import { organisationRoutes } from './organisation'
import { personalizationRoutes } from './personalization'
import { productRoutes } from './product'
import { realtimeRoutes } from './realtime'
import { recordRoutes } from './records'
import { seatRoutes } from './seats'
import { shareRoutes } from './share'
import { signInRoutes } from './signIn'
import { speechRoutes } from './speech'
import { usageRoutes } from './usage'
import { voiceCloneRoutes } from './voiceClone'

/** One file an area: a new area adds its routes here and touches nothing else. */
export const areas: ((world: World) => Routes)[] = [
  signInRoutes,
  accountRoutes,
  deviceRoutes,
  productRoutes,
  onboardingRoutes,
  catalogueRoutes,
  realtimeRoutes,
  recordRoutes,
  shareRoutes,
  callRoutes,
  speechRoutes,
  voiceCloneRoutes,
  assistantRoutes,
  personalizationRoutes,
  usageRoutes,
  seatRoutes,
  organisationRoutes,
  orderRoutes,
]
