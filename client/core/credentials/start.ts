/** The credential record's first step at every start: repair it, or take it over from older clients. */
import { isRecord } from '@shared/util/record'
import { readLocalText, writeLocalMark } from '../platform/localText'
import { announceCredentials, commitAuthCredentials, runAuthCommit } from './commit'
import { CREDENTIALS_KEY, parseCredentials, readCredentials, warnOfCorruptRecord } from './record'

/** The persisted record of the auth store, in which older clients kept the token itself. */
const AUTH_STORE_KEY = 'auth'

type StoredFields = Record<string, unknown>

function readAuthStore(): StoredFields {
  try {
    const stored: unknown = JSON.parse(readLocalText(AUTH_STORE_KEY) ?? '{}')
    return isRecord(stored) ? stored : {}
  } catch {
    // Unreadable counts as empty.
    return {}
  }
}

function removeTokenFromAuthStore(): void {
  const { token: _token, ...rest } = readAuthStore()
  if (isRecord(rest.user)) {
    const { token: _userToken, ...user } = rest.user
    rest.user = user
  }
  writeLocalMark(AUTH_STORE_KEY, JSON.stringify(rest))
}

function relayOtherWindows(event: StorageEvent): void {
  // A cleared storage has no key to name.
  if (event.key === CREDENTIALS_KEY || event.key === null) announceCredentials(readCredentials())
}

let starting: Promise<void> | null = null

export function initAuthCredentialStore(): Promise<void> {
  starting ??= runAuthCommit((context) => {
    const stored = readLocalText(CREDENTIALS_KEY)
    if (stored === null) {
      const { token } = readAuthStore()
      commitAuthCredentials(typeof token === 'string' ? token : null, context)
    } else if (!parseCredentials(stored)) {
      warnOfCorruptRecord()
      commitAuthCredentials(null, context)
    }
    removeTokenFromAuthStore()
    window.addEventListener('storage', relayOtherWindows)
  }).catch((error: unknown) => {
    starting = null
    throw error
  })
  return starting
}
