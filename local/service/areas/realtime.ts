/*
 * Prepares the start of a live translation and finds a presentation that can be taken up again.
 * Resolving picks the model and the socket path, stores a launch under a fresh token and gives
 * that token to the client. The launches map is exported so that other code can look the token up.
 * The second call searches the world's tasks for a presentation that lost its connection.
 */
import { randomUUID } from 'node:crypto'
import * as calls from '../../../src/shared/service/realtime'
import { signedIn } from '../access'
import { serve } from '../contract'
import { text, type Routes } from '../http'
import type { World } from '../world'

/**
 * What was settled when the client resolved, kept under the token so that it need not be sent
 * again.
 */
export interface Launch {
  model: string
  userId: string
  /** Of the client's interface. */
  language?: string
  /** The model that was asked for, when another serves in its place. */
  fallbackFrom?: string
}

/** Launches that were resolved and not used yet, by their token. */
export const launches = (world: World): Map<string, Launch> => world.area('launches', () => new Map())

/**
 * Decides the socket path too: this model is served at /api/ws/speech, any other at /api/ws/asr.
 */
const LEGACY_MODEL = '1.0'
const DEFAULT_MODEL = '1.1'

/** Where the owner of a presentation is reached, when that is another place than the user's own. */
const OWNER_PATH = '/owner'

export function realtimeRoutes(world: World): Routes {
  return serve(calls, {
    'POST /realtime/resolve': signedIn(world, (call, user) => {
      const isPresentation = call.body.speechShareMode === true
      const isAtOwner = call.base.endsWith(OWNER_PATH)
      // The client is sent to the owner's address once. There the base ends with OWNER_PATH, so
      // the same call is resolved instead of being redirected again. No launch is stored for the
      // redirect.
      if (isPresentation && world.settings.ownerResolve && !isAtOwner) {
        return { data: { requiresOwnerResolve: true, ownerApiBaseUrl: `${call.base}${OWNER_PATH}/api` } }
      }
      const wanted = text(call.body.preferredPublicModelCode) || DEFAULT_MODEL
      // A replacement that is missing or empty leaves the wanted model. If '1.1' is replaced by
      // '1.0', the model is '1.0', fallbackFrom is '1.1' and the socket path is /api/ws/speech.
      const model = world.settings.replacedModels[wanted] || wanted
      const fallback = model === wanted ? {} : { fallbackFrom: wanted }
      const launchToken = randomUUID()
      const language = call.headers['accept-language']
      // Stored before the answer goes out, so the token is known by the time the client can use
      // it.
      launches(world).set(launchToken, { model, userId: user.id, language, ...fallback })
      const wsEndpoint = model === LEGACY_MODEL ? '/api/ws/speech' : '/api/ws/asr'
      // A presentation also gets full addresses. Only the leading 'http' of the base is replaced,
      // so http becomes ws and https becomes wss.
      return {
        data: {
          resolvedPublicModelCode: model,
          wsEndpoint,
          launchToken,
          translationMode: call.body.translationMode ?? 'native',
          ...fallback,
          ...('fallbackFrom' in fallback && { reason: 'model_unavailable' }),
          rolloutHit: false,
          ...(isPresentation && {
            ownerApiBaseUrl: `${call.base}/api`,
            wsUrl: `${call.base.replace(/^http/, 'ws')}${wsEndpoint}`,
          }),
        },
      }
    }),

    /** The presentation that this client left open, if any. */
    'GET /speech_share/host/resumable/latest': signedIn(world, (call, user) => {
      // A Map keeps the order of insertion, so findLast gives the task added last. The null
      // connection leaves out a presentation that is still connected, and the instance id one that
      // another client opened.
      const task = [...world.tasks.values()].findLast(
        ({ owner, isPresentation, state, connection, start }) =>
          owner.userId === user.id &&
          isPresentation &&
          (state === 'running' || state === 'paused') &&
          connection === null &&
          start.clientInstanceId === call.query.get('clientInstanceId'),
      )
      // Finding nothing is a normal outcome and gives an answer without data.
      if (!task) return {}
      return {
        data: {
          taskId: task.id,
          speechShareMode: true,
          suspendReason: task.state === 'paused' ? 'user_pause' : 'connection_lost',
          langPairs: task.start.transLangList?.join(','),
          model: task.model,
          modeCode: task.start.modeCode,
          localMultiTargetMode: false,
          creditTime: task.elapsedSeconds,
          ...(task.chineseScript && { chineseScript: task.chineseScript }),
        },
      }
    }),
  })
}
