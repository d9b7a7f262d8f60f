import { readCredentials, sameAccount } from '../credentials/record'
import type { PreparedCall } from './types'

/** Whether the call was signed for a user who is no longer the one signed in here. */
export function identityIsGone({ authMode, credentialSnapshot }: PreparedCall): boolean {
  if (authMode === 'independent' || !credentialSnapshot?.token) return false
  const stored = readCredentials()
  return !stored.token || !sameAccount(credentialSnapshot, stored)
}
