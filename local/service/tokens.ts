import { createHmac, randomUUID } from 'node:crypto'

/** Signs the tokens of this machine's stand-in only; it guards nothing of value. */
const LOCAL_SIGNING_KEY = 'rovuze-local-service'

export interface TokenClaims {
  id: string
  region: string
  loginType: string
  sid: string
  /** The address or number that signed in: lets a restarted service know its user again. */
  target: string
}

const encode = (value: unknown): string => Buffer.from(JSON.stringify(value)).toString('base64url')
const sign = (text: string): string =>
  createHmac('sha256', LOCAL_SIGNING_KEY).update(text).digest('base64url')

export function issueToken(claims: Omit<TokenClaims, 'sid'> & { sid?: string }): string {
  const payload = { ...claims, sid: claims.sid ?? randomUUID(), iat: Date.now() }
  const head = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(payload)}`
  return `${head}.${sign(head)}`
}

/** The claims of a token that this service issued; null for anything else. */
export function readToken(text: string | null | undefined): TokenClaims | null {
  const token = text?.replace(/^Bearer\s+/i, '') ?? ''
  const [head, payload, signature] = token.split('.')
  if (!head || !payload || signature !== sign(`${head}.${payload}`)) return null
  return JSON.parse(Buffer.from(payload, 'base64url').toString('utf8')) as TokenClaims
}
