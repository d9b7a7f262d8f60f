import { isRecord } from '@shared/util/record'
import type { AuthCredentials } from '../credentials/record'
import { asLoginMethod, isUserOf } from './session'
import type { LoginMethod, UserInfo } from './types'

interface SessionStore {
  loginType: LoginMethod
  user: UserInfo | null
  lastLoginMethod: LoginMethod | null
  lastLoginWasNewUser: boolean
  pendingRegistrationSourceOwner: string | null
  syncCredentials(credentials: AuthCredentials): void
}

const isUser = (value: unknown): value is UserInfo => isRecord(value) && 'id' in value

/**
 * Takes over what the last run or another window has kept of the session. The credential says who is
 * signed in; a user record of anybody else is left aside.
 */
export function restoreSession(
  record: Record<string, unknown>,
  store: SessionStore,
  credentials: AuthCredentials,
): void {
  store.loginType = asLoginMethod(record.loginType) ?? store.loginType
  store.lastLoginMethod = asLoginMethod(record.lastLoginMethod) ?? store.lastLoginMethod
  // The token knows better how its user signed in; and a new account clears what is taken over below.
  store.syncCredentials(credentials)
  if (credentials.token === null) return

  const { user, lastLoginWasNewUser, pendingRegistrationSourceOwner: owner } = record
  if (isUser(user) && isUserOf(credentials, user)) {
    const restored = { ...user, token: '' }
    // Screens react to a new record, so an equal one stays.
    if (JSON.stringify(restored) !== JSON.stringify(store.user)) store.user = restored
  }
  store.lastLoginWasNewUser = lastLoginWasNewUser === true
  store.pendingRegistrationSourceOwner = typeof owner === 'string' ? owner : null
}
