/** The devices of the signed-in account, and the changes that the security page makes to them. */
import { reactive } from 'vue'
import { type DeviceSession, deviceSessionApi, useAuthStore } from '@/core/account'
import { type AuthCredentials, readCredentials } from '@/core/credentials'
import { useDeviceSessions } from '@/features/signin'
import { toast } from '@/kit/toast'

export function useOwnDevices() {
  const auth = useAuthStore()
  // The credential is read anew whenever this getter runs, and is null without a token.
  const { mutate, ...devices } = useDeviceSessions(() =>
    auth.token ? { credential: readCredentials() } : null,
  )

  type Mutation = Parameters<typeof mutate>

  async function change(
    call: (credential: AuthCredentials) => ReturnType<Mutation[0]>,
    successKey: Mutation[1],
    transform?: Mutation[2],
  ): Promise<boolean> {
    // Credentials are read when `mutate` makes the call, not when the change is asked for.
    const isDone = await mutate(() => call(readCredentials()), successKey, transform)
    if (isDone) toast.success(devices.success.value)
    return isDone
  }

  // `reactive` unwraps the refs for users of the result. Code in here still works with `devices`
  // itself and needs `.value`.
  return reactive({
    ...devices,
    clearOperationError: (): void => void (devices.operationError.value = ''),
    // The transform takes the revoked session out of the list by its id, leaving the others in
    // their order.
    revoke: ({ sessionId }: DeviceSession) =>
      change(
        (credential) => deviceSessionApi.revoke({ credential }, sessionId),
        'settingsSecurity.revoked',
        (sessions) => sessions.filter((session) => session.sessionId !== sessionId),
      ),
    revokeOthers: () => change(deviceSessionApi.revokeOthers, 'settingsSecurity.revoked'),
    // A new limit removes no session, so the transform hands the list back as it is.
    saveLimit: (limit: number) =>
      change(
        (credential) => deviceSessionApi.updateLimit(credential, limit),
        'settingsSecurity.limitSaved',
        (sessions) => sessions,
      ),
  })
}

export type OwnDevices = ReturnType<typeof useOwnDevices>
