/** Asks the service which model, socket and token a task gets. */
import {
  type RealtimeResolveAnswer,
  type RealtimeResolveRequest,
  resolveLaunch,
} from '@shared/service/realtime'
import { askAgainSoon, callService, type ServiceCallOptions } from '@/core/http'
import { isServiceAddress } from '@/core/region'
import { getModelWsEndpoint } from '../catalogue/modelInfo'
import { taskError, TransErrorType } from '../notices/transError'
import { ownerRequestConfig } from './ownerEndpoints'
import type { LaunchMeta, ModelSelectionSource } from '../selection/selectionState'

/**
 * Passed on so that the resolver can take the question's type from the same module as the call
 * that sends it.
 */
export type { RealtimeResolveRequest }

/**
 * The service's answer with its gaps filled. The model codes, the socket path and the translation
 * mode have a value even when the service left them out; the optional fields stay undefined then.
 */
export interface RealtimeLaunchResolution {
  readonly requestedPublicModelCode: string
  readonly resolvedPublicModelCode: string
  readonly wsEndpoint: string
  readonly wsUrl?: string
  readonly ownerApiBaseUrl?: string
  readonly launchToken?: string
  readonly translationMode: string
  readonly fallbackFrom?: string
  readonly reason?: string
  readonly meta: LaunchMeta
}

/** Without a workspace it asks in the one on the screen. */
export async function resolveRealtimeLaunch(
  question: RealtimeResolveRequest,
  isLineLost: boolean,
  accountContextSnapshot?: ServiceCallOptions['accountContextSnapshot'],
): Promise<RealtimeResolveAnswer> {
  // Both askings go through here with the same question and workspace; the call options alone
  // decide which service gets them.
  function ask(how: ServiceCallOptions): Promise<RealtimeResolveAnswer> {
    // The snapshot and the timeout come after the spread, so they win over whatever the options
    // carry under those names. Asked directly, the timeout is undefined.
    const askOnce = (timeout?: number) =>
      callService(resolveLaunch, { body: question }, { ...how, accountContextSnapshot, timeout })
    return isLineLost ? askAgainSoon(askOnce) : askOnce()
  }
  const answer = await ask({ showError: false })
  // Without the flag the first answer is final, including any owner address it already carries.
  if (!answer.requiresOwnerResolve) return answer
  return resolveSpeechShareOwnerLaunch(answer, (baseURL) => ask(ownerRequestConfig(baseURL, false)))
}

/** The answer of the owner's service, which has to be the last word. */
export async function resolveSpeechShareOwnerLaunch(
  answer: RealtimeResolveAnswer,
  resolveAt: (ownerApiBase: string) => Promise<RealtimeResolveAnswer>,
): Promise<RealtimeResolveAnswer> {
  // The address is read back from the request configuration rather than from the answer, so the
  // one asked and the one handed on are the same string. A missing base becomes empty.
  const { baseURL: ownerApiBaseUrl = '' } = ownerRequestConfig(answer.ownerApiBaseUrl, false)
  const launch = await resolveAt(ownerApiBaseUrl)
  // One hop is the limit: an owner's service that points elsewhere again counts as a failure, as
  // does a token without a socket or a socket without a token.
  if (launch.requiresOwnerResolve || !launch.launchToken || !launch.wsUrl) {
    throw new Error('Speech-share owner resolve did not return a launch endpoint')
  }
  // Spread first, so that the address which was asked replaces any that the second answer names.
  return { ...launch, ownerApiBaseUrl }
}

/** The user's token goes to the socket's address, so a foreign host is as good as no service. */
function refuseForeignHosts({ wsUrl, ownerApiBaseUrl }: RealtimeResolveAnswer): void {
  // Absent and empty addresses pass, because a launch may do without them; a single foreign one is
  // enough to refuse the whole answer.
  const foreign = [wsUrl, ownerApiBaseUrl].some((address) => address && !isServiceAddress(address))
  if (!foreign) return
  console.error('[TransRecord] launch refused: its address is not one of the service')
  throw taskError(TransErrorType.NETWORK_ERROR, 'transRecord.realtimeServiceUnavailable')
}

/** Always a path: appended to a base without its slash, it could name another host. */
const toPath = (endpoint: string): string => `/${endpoint.replace(/^\/+/, '')}`

/**
 * Joins the question and the answer: a field that is null or undefined in the answer falls back to
 * what was asked. It throws when an address is refused, so callers have to expect a failure here
 * too.
 */
export function toLaunchResolution(
  requested: {
    readonly modelCode: string
    readonly translationMode: string
    readonly selectionSource: ModelSelectionSource
  },
  answer: RealtimeResolveAnswer,
): RealtimeLaunchResolution {
  refuseForeignHosts(answer)
  const resolvedPublicModelCode = answer.resolvedPublicModelCode ?? requested.modelCode
  const translationMode = answer.translationMode ?? requested.translationMode
  // The fallback path follows the resolved model, not the requested one: asked for 1.1 and given
  // 1.0 without a path, it takes the path of 1.0. A path given as ".host/ws" becomes "/.host/ws",
  // and "//host/ws" becomes "/host/ws".
  return {
    requestedPublicModelCode: requested.modelCode,
    resolvedPublicModelCode,
    wsEndpoint: toPath(answer.wsEndpoint ?? getModelWsEndpoint(resolvedPublicModelCode)),
    wsUrl: answer.wsUrl,
    ownerApiBaseUrl: answer.ownerApiBaseUrl,
    launchToken: answer.launchToken,
    translationMode,
    fallbackFrom: answer.fallbackFrom,
    reason: answer.reason,
    meta: {
      requestedPublicModelCode: requested.modelCode,
      resolvedPublicModelCode,
      translationMode,
      modelSelectionSource: requested.selectionSource,
      rolloutHit: answer.rolloutHit,
      rolloutKey: answer.rolloutKey,
      rolloutFromModel: answer.rolloutFromModel,
      rolloutToModel: answer.rolloutToModel,
    },
  }
}
