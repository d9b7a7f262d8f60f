/**
 * The section in which the signed-in identity may change: one at a time, across all windows. Work that
 * runs inside it hands the section's id to everything it starts that needs the section too; a nested
 * call without the id would wait for its own caller for ever.
 */
import { getCurrentRegion } from '../region/region'
import { withCrossWindowLock } from './locks'
import {
  type AuthCredentials,
  CREDENTIALS_KEY,
  emptyCredentials,
  readCredentials,
  sameAccount,
  sameCredentials,
} from './record'
import { tokenIdentity, withoutBearer } from './token'

const LOCK = 'rovuze-auth-commit'

export type CredentialListener = (credentials: AuthCredentials) => void

const listeners = new Set<CredentialListener>()
const activeSections = new Set<string>()
let lastSection = 0
let queueEnd: Promise<unknown> = Promise.resolve()

export function subscribeCredentials(listener: CredentialListener): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function announceCredentials(credentials: AuthCredentials): void {
  for (const listener of listeners) {
    try {
      listener(credentials)
    } catch (error) {
      // The record is written; one failing reader must not keep the others from learning it.
      console.error('[credentials] A listener failed:', error)
    }
  }
}

async function runSection<T>(work: (context: string) => T | Promise<T>): Promise<T> {
  lastSection += 1
  const context = `auth-commit-${lastSection}`
  activeSections.add(context)
  try {
    return await work(context)
  } finally {
    activeSections.delete(context)
  }
}

/** Runs the work inside the section, at once when `context` is the id of the running one. */
export async function runAuthCommit<T>(
  work: (context: string) => T | Promise<T>,
  context?: string,
): Promise<T> {
  if (context !== undefined && activeSections.has(context)) return work(context)
  const turn = queueEnd.then(() => withCrossWindowLock(LOCK, () => runSection(work)))
  // The next turn waits for this one's end, not for its success.
  queueEnd = turn.catch(() => undefined)
  return turn
}

/** Tells this window at once; other windows learn it from the storage. */
function store(credentials: AuthCredentials): AuthCredentials {
  localStorage.setItem(CREDENTIALS_KEY, JSON.stringify(credentials))
  announceCredentials(credentials)
  return credentials
}

/** Writes who is signed in now, or that nobody is any more. */
export function commitAuthCredentials(
  token: string | null,
  context: string,
  region: string = getCurrentRegion(),
): AuthCredentials {
  if (!activeSections.has(context)) throw new Error('auth_commit_context_required')
  const bare = (token && withoutBearer(token)) || null
  return store({ version: 1, token: bare, userId: bare ? tokenIdentity(bare).userId : null, region })
}

/**
 * Takes up a token that the service handed back for a call made with `snapshot`. It is left aside when
 * another user has signed in meanwhile, or the same user anew: an old session must not replace a new one.
 */
export function commitRefreshedToken(
  snapshot: AuthCredentials,
  newToken: string,
  context?: string,
): Promise<void> {
  return runAuthCommit((section) => {
    const stored = readCredentials()
    if (!stored.token || !sameAccount(snapshot, stored)) return
    const refreshed = tokenIdentity(newToken)
    const sameSession =
      sameCredentials(snapshot, stored) || refreshed.sessionId === tokenIdentity(stored.token).sessionId
    if (refreshed.userId === snapshot.userId && sameSession) {
      commitAuthCredentials(newToken, section, snapshot.region)
    }
  }, context)
}

/** Gives up a token that the service refused, unless another one has taken its place. */
export function invalidateCredentials(snapshot: AuthCredentials, context?: string): Promise<void> {
  return runAuthCommit(() => {
    const { token, userId, region } = readCredentials()
    if (!token || !sameCredentials(snapshot, { token, region })) return
    store({ ...emptyCredentials(region), ...(userId && { expiredUserId: userId }) })
  }, context)
}
