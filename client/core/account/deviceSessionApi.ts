import type { AuthCredentials } from '@/core/credentials'
import { type RequestOptions, request } from '@/core/http'
import type { DeviceSessionAuth, DeviceSessionPage, LoginAnswer } from './types'

/** The signed-in devices of an account, and those in the way of a sign-in at the device limit. */

const OWN_SESSIONS = '/user/sessions'
const MANAGEMENT = '/user/login-management'

const pathOf = (auth: DeviceSessionAuth): string =>
  'credential' in auth ? OWN_SESSIONS : `${MANAGEMENT}/sessions`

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
  list: (auth: DeviceSessionAuth, cursor?: string | null): Promise<DeviceSessionPage> =>
    request.get(pathOf(auth), { ...optionsOf(auth), params: cursor ? { cursor } : undefined }),

  revoke: (auth: DeviceSessionAuth, sessionId: string): Promise<Partial<DeviceSessionPage>> =>
    request.delete(`${pathOf(auth)}/${encodeURIComponent(sessionId)}`, optionsOf(auth)),

  revokeOthers: (credential: AuthCredentials): Promise<Partial<DeviceSessionPage>> =>
    request.post(`${OWN_SESSIONS}/revoke-others`, undefined, optionsOf({ credential })),

  updateLimit: (credential: AuthCredentials, maxDevices: number): Promise<Partial<DeviceSessionPage>> =>
    request.patch('/user/session-settings', { maxDevices }, optionsOf({ credential })),

  /** Finishes a held sign-in once enough devices were signed out. */
  complete: (managementToken: string, authCommitContext?: string): Promise<LoginAnswer> =>
    request.post(`${MANAGEMENT}/complete`, undefined, {
      ...optionsOf({ managementToken }),
      authCommitContext,
    }),
}
