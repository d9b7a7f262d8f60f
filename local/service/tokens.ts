import { createHmac, randomUUID } from 'node:crypto'

/** Signs the tokens of this machine's stand-in only; it guards nothing of value. */
const LOCAL_SIGNING_KEY = 'rovuze-local-service'

export interface TokenClaims {
  id: string
  region: string
  loginType: string
  /** The device session: stays the same while the token is refreshed. */
  sid: string
  /** The address or number that signed in: lets a restarted service know its user again. */
  target: string
}

const encode = (value: unknown): string => Buffer.from(JSON.stringify(value)).toString('base64url')
const sign = (text: string): string =>
  createHmac('sha256', LOCAL_SIGNING_KEY).update(text).digest('base64url')

export const withoutBearer = (token: string | null | undefined): string =>
  (token ?? '').replace(/^Bearer\s+/i, '')

/** A new token each time, also for the same claims. */
export function issueToken(claims: Omit<TokenClaims, 'sid'> & { sid?: string }): string {
  const payload = {
    ...claims,
    id: Number(claims.id),
    sid: claims.sid ?? randomUUID(),
    iat: Date.now(),
    jti: randomUUID(),
  }
  const head = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(payload)}`
  return `${head}.${sign(head)}`
}

/** The claims of a token that this service issued; null for anything else. */
export function readToken(text: string | null | undefined): TokenClaims | null {
  const [head, payload, signature] = withoutBearer(text).split('.')
  if (!head || !payload || signature !== sign(`${head}.${payload}`)) return null
  const claims = JSON.parse(Buffer.from(payload, 'base64url').toString('utf8')) as TokenClaims
  return { ...claims, id: String(claims.id) }
}
