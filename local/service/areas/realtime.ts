import { randomUUID } from 'node:crypto'
import type { Routes } from '../http'
import { signedIn, type World } from '../world'

export interface Launch {
  model: string
  userId: string
}

/** Launches that were resolved and not used yet, by their token. */
export const launches = (world: World): Map<string, Launch> => world.area('launches', () => new Map())

const LEGACY_MODEL = '1.0'

export function realtimeRoutes(world: World): Routes {
  return {
    'POST /realtime/resolve': signedIn(world, (call, user) => {
      const model = String(call.body.preferredPublicModelCode || '1.1')
      const launchToken = randomUUID()
      launches(world).set(launchToken, { model, userId: user.id })
      return {
        data: {
          resolvedPublicModelCode: model,
          wsEndpoint: model === LEGACY_MODEL ? '/api/ws/speech' : '/api/ws/asr',
          launchToken,
          translationMode: call.body.translationMode ?? 'native',
        },
      }
    }),
    'PUT /trans_task/stop_task/{id}': signedIn(world, (call) => {
      world.tasks.get(Number(call.params.id))?.end()
      return {}
    }),
  }
}
