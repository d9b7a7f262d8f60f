/** The stored record of who is signed in. Reading never writes; every write goes through `commit.ts`. */
import { readLocalText } from '../platform/localText'
import { getCurrentRegion } from '../region/region'

export const CREDENTIALS_KEY = 'rovuze_auth_credentials_v1'

export interface AuthCredentials {
  version: 1
  /** Without a "Bearer " prefix; null when signed out. */
  token: string | null
  userId: string | null
  /** The region that issued the token. */
  region: string
  /** While there is no token: whose the last one was, if the service took it back. Absent after a sign-out. */
  expiredUserId?: string
}

export const emptyCredentials = (region: string = getCurrentRegion()): AuthCredentials => ({
  version: 1,
  token: null,
  userId: null,
  region,
})

const isTextOrNull = (value: unknown): value is string | null => value === null || typeof value === 'string'

/** The record in a stored text, or null when the text is not one. */
export function parseCredentials(text: string): AuthCredentials | null {
  try {
    const { version, token, userId, region, expiredUserId } = JSON.parse(text) as Record<string, unknown>
    const valid = version === 1 && isTextOrNull(token) && isTextOrNull(userId) && typeof region === 'string'
    if (!valid) return null
    return { version, token, userId, region, ...(typeof expiredUserId === 'string' && { expiredUserId }) }
  } catch {
    // Neither JSON nor a record.
    return null
  }
}

let warned = false
export function warnOfCorruptRecord(): void {
  if (!warned) console.warn('AUTH_CREDENTIALS_CORRUPT')
  warned = true
}

export function readCredentials(): AuthCredentials {
  const stored = readLocalText(CREDENTIALS_KEY)
  if (stored === null) return emptyCredentials()
  const credentials = parseCredentials(stored)
  if (!credentials) warnOfCorruptRecord()
  return credentials ?? emptyCredentials()
}

type Owner = Pick<AuthCredentials, 'userId' | 'region'>
type Issued = Pick<AuthCredentials, 'token' | 'region'>

/** Whether both name the same user; two records without a user never do. */
export const sameAccount = (a: Owner, b: Owner): boolean =>
  !!a.userId && a.userId === b.userId && a.region === b.region

export const sameCredentials = (a: Issued, b: Issued): boolean => a.token === b.token && a.region === b.region
