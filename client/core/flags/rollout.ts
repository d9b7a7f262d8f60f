/** Calls to the rollout endpoint. They carry the experiment's own credential, so they go out directly. */
import type { BodyOf } from '@shared/service/contract'
import { bindRollout, sendRolloutEvent } from '@shared/service/product'
import { withoutBearer } from '../credentials/token'
import { getCurrentApiBaseUrl } from '../region/addresses'

const TIMEOUT_MS = 3000

interface RolloutCall {
  credential: string
  body?: BodyOf<typeof sendRolloutEvent>
  token?: string
}

/**
 * Resolves for any HTTP status, since fetch rejects only when no response arrives or the call is
 * aborted; callers must look at the status themselves.
 */
export function postRollout(
  kind: 'event' | 'bind',
  { credential, body, token }: RolloutCall,
): Promise<Response> {
  // A route is a method and a path with one space between, as in "POST /x".
  const [method, path] = (kind === 'event' ? sendRolloutEvent : bindRollout).route.split(' ')
  const timeout = new AbortController()
  // The limit runs until the response headers arrive; the timer is then cleared, so reading the
  // body is not covered.
  const timer = setTimeout(() => timeout.abort(), TIMEOUT_MS)
  return fetch(`${getCurrentApiBaseUrl()}/api${path}`, {
    method,
    credentials: 'omit',
    cache: 'no-store',
    headers: {
      'Content-Type': 'application/json',
      'X-Onboarding-Experiment': credential,
      ...(token ? { Authorization: `Bearer ${withoutBearer(token)}` } : {}),
    },
    body: body && JSON.stringify(body),
    signal: timeout.signal,
  }).finally(() => clearTimeout(timer))
}
