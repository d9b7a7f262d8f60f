/** The signed-in devices of an account, and those in the way of a sign-in at the device limit. */
import * as calls from '@shared/service/devices'
import type { AuthCredentials } from '../credentials/record'
import { callService } from '../http/callService'
import type { RequestOptions } from '../http/types'
import type { DeviceSessionAuth } from './types'

/**
 * Turns either kind of proof into request options: a stored credential goes along as a snapshot, a
 * management token as a bearer header in `independent` mode. Failures aren't shown by the request
 * layer, so callers have to handle them.
 */
function optionsOf(auth: DeviceSessionAuth): RequestOptions {
  const quiet: RequestOptions = { showError: false, accountContextSnapshot: null }
  return 'credential' in auth
    ? { ...quiet, credentialSnapshot: auth.credential }
    : {
        ...quiet,
        authMode: 'independent',
        headers: { Authorization: `Bearer ${auth.managementToken}` },
      }
}

export const deviceSessionApi = {
  // The key that picks the endpoint also picks the options, so a held sign-in's token goes to the
  // endpoint meant for it. A null or empty cursor sends no query.
  list: (auth: DeviceSessionAuth, cursor?: string | null) =>
    callService(
      'credential' in auth ? calls.listSessions : calls.listSessionsOfHeldLogin,
      { query: cursor ? { cursor } : undefined },
      optionsOf(auth),
    ),

  revoke: (auth: DeviceSessionAuth, id: string) =>
    callService(
      'credential' in auth ? calls.revokeSession : calls.revokeSessionForHeldLogin,
      { path: { id } },
      optionsOf(auth),
    ),

  // Takes a credential only: a sign-in that is still held back can't use this call.
  revokeOthers: (credential: AuthCredentials) =>
    callService(calls.revokeOtherSessions, {}, optionsOf({ credential })),

  updateLimit: (credential: AuthCredentials, maxDevices: number) =>
    callService(calls.updateDeviceLimit, { body: { maxDevices } }, optionsOf({ credential })),

  /** Finishes a held sign-in once enough devices were signed out. */
  complete: (managementToken: string, authCommitContext?: string) =>
    callService(calls.completeHeldLogin, {}, { ...optionsOf({ managementToken }), authCommitContext }),
}
