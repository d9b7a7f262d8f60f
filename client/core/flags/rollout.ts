/** Calls to the rollout endpoint. They carry the experiment's own credential, so they go out directly. */
import { getCurrentApiBaseUrl } from '@/core/region'

const TIMEOUT_MS = 3000

interface RolloutCall {
  credential: string
  body?: Record<string, unknown>
  token?: string
}

export function postRollout(
  kind: 'event' | 'bind',
  { credential, body, token }: RolloutCall,
): Promise<Response> {
  return fetch(`${getCurrentApiBaseUrl()}/api/onboarding/rollout/${kind}`, {
    method: 'POST',
    credentials: 'omit',
    cache: 'no-store',
    headers: {
      'Content-Type': 'application/json',
      'X-Onboarding-Experiment': credential,
      ...(token ? { Authorization: `Bearer ${token.replace(/^Bearer\s+/i, '')}` } : {}),
    },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(TIMEOUT_MS),
  })
}
