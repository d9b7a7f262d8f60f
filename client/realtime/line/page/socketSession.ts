import { getUserInfo } from '@shared/service/account'
import { useAuthStore } from '@/core/account'
import { readCredentials, sameAccount, sameCredentials, tokenIdentity } from '@/core/credentials'
import type { AuthCredentials } from '@/core/credentials'
import { callService } from '@/core/http'
import { isServiceAddress } from '@/core/region'
import { parseUrl } from '@shared/util/url'

const MAX_REMEMBERED_PROBES = 16
/** A reconnection waits for the answer, and one that stays out proves nothing. */
const PROBE_WITHIN_MS = 2000

/** Answers to "is this token still good?", by token; the oldest leaves first. */
const probes = new Map<string, Promise<boolean>>()

/** The first that isn't empty, so that an empty one in front hides no other from the checks. */
function tokenOf(url: string): string | null {
  const token = parseUrl(url)?.searchParams.getAll('token').find(Boolean)
  return token?.replace(/^Bearer\s+/i, '') || null
}

function credentialsOf(token: string): AuthCredentials {
  const { userId, region } = tokenIdentity(token)
  return { version: 1, token, userId, region: region ?? readCredentials().region }
}

/**
 * The address with the newest token of the same account: it may have been refreshed since the address
 * was built. The token goes to the service only, whoever named the address.
 */
export function currentSessionWsUrl(url: string): string {
  const token = tokenOf(url)
  if (!token) return url
  const stored = readCredentials()
  if (!stored.token || !sameAccount(credentialsOf(token), stored)) throw new Error('session_identity_changed')
  if (!isServiceAddress(url)) throw new Error('socket_address_not_allowed')
  useAuthStore().syncCredentials(stored)
  const current = new URL(url)
  current.searchParams.set('token', stored.token)
  return current.href
}

/** A connection with this token has opened, so what was known about the token is out of date. */
export function forgetSessionProbe(url: string): void {
  const token = tokenOf(url)
  if (token) probes.delete(token)
}

async function probeSession(credentials: AuthCredentials): Promise<boolean> {
  try {
    await callService(
      getUserInfo,
      {},
      {
        showError: false,
        accountContextSnapshot: null,
        credentialSnapshot: credentials,
        timeout: PROBE_WITHIN_MS,
      },
    )
  } catch (error) {
    // The HTTP client clears a token that the service refuses; any other failure proves nothing.
    console.debug('[WebSocket] sign-in probe failed:', error instanceof Error ? error.message : 'unknown')
  }
  const stored = readCredentials()
  return stored.token !== null && sameAccount(credentials, stored)
}

function probeOnce(token: string, credentials: AuthCredentials): Promise<boolean> {
  const known = probes.get(token)
  if (known) return known
  const probe = probeSession(credentials)
  probes.set(token, probe)
  if (probes.size > MAX_REMEMBERED_PROBES) {
    const [oldest] = probes.keys()
    if (oldest) probes.delete(oldest)
  }
  return probe
}

/** Whether the sign-in survived a close. `rejected`: the service itself refused the address's token. */
export async function recoverSessionFromWs(url: string | null, rejected: boolean): Promise<boolean> {
  const token = url && tokenOf(url)
  if (!token) return true
  const credentials = credentialsOf(token)
  const stored = readCredentials()
  if (!stored.token || !sameAccount(credentials, stored)) return false
  if (!sameCredentials(credentials, stored)) {
    useAuthStore().syncCredentials(stored)
    return true
  }
  if (rejected) {
    await useAuthStore().invalidateCredentials(credentials)
    return false
  }
  return probeOnce(token, credentials)
}
