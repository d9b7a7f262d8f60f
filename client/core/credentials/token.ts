/** What an access token says about its owner. Its signature is the service's business. */

export interface TokenIdentity {
  userId: string | null
  /** In lower case. */
  region?: string
  loginType?: string
  /** Stays the same while the token is refreshed. */
  sessionId?: string
}

const BEARER = /^Bearer\s+/i

export const withoutBearer = (token: string): string => token.replace(BEARER, '')

const textOrNone = (claim: unknown): string | undefined =>
  typeof claim === 'string' || typeof claim === 'number' ? String(claim) : undefined

/** Throws for what is no token. */
export function readClaims(token: string): Record<string, unknown> {
  const payload = withoutBearer(token).split('.')[1] ?? ''
  const binary = atob(payload.replaceAll('-', '+').replaceAll('_', '/').replace(/=+$/, ''))
  const bytes = Uint8Array.from(binary, (character) => character.charCodeAt(0))
  return JSON.parse(new TextDecoder().decode(bytes)) as Record<string, unknown>
}

export function tokenIdentity(token: string): TokenIdentity {
  try {
    const { id, region, loginType, sid } = readClaims(token)
    return {
      userId: textOrNone(id) ?? null,
      region: typeof region === 'string' ? region.toLowerCase() : undefined,
      loginType: textOrNone(loginType),
      sessionId: textOrNone(sid),
    }
  } catch {
    // Not one of the service's tokens: nobody's identity.
    return { userId: null }
  }
}

/** Names the user of a token in the keys of local marks. */
export function credentialIdentityKey(token: string | null | undefined): string {
  const { userId, region } = token ? tokenIdentity(token) : { userId: null }
  return userId ? `${userId}|${region ?? ''}` : 'anonymous'
}
