/** A sign-in that the device limit holds back: devices are signed out one by one, then it goes on. */
import { useIntervalFn } from '@vueuse/core'
import { computed, ref, shallowRef } from 'vue'
import { type DeviceSession, deviceSessionApi, isLoginManagementRequired, useAuthStore } from '@/core/account'
import { t } from '@/locales'
import { useDeviceSessions } from '../devices/useDeviceSessions'

export function useLoginContinuation(report: { completing(isCompleting: boolean): void; success(): void }) {
  const auth = useAuthStore()
  // A getter, so that requests follow the store's present token; it yields nothing usable while no
  // login management is held.
  const sessions = useDeviceSessions(
    () => auth.loginManagement && { managementToken: auth.loginManagement.managementToken },
  )
  const chosen = shallowRef<DeviceSession | null>(null)
  const isConfirming = ref(false)
  const completionError = ref('')
  const now = ref(Date.now())
  useIntervalFn(() => (now.value = Date.now()), 1000)

  // Rounded up: 1500 ms left reads as 2. Without a login management the expiry counts as 0, so the
  // result is 0, and that locks the actions below.
  const secondsLeft = computed(() =>
    Math.max(0, Math.ceil(((auth.loginManagement?.managementExpiresAt ?? 0) - now.value) / 1000)),
  )
  const locked = computed(() => sessions.disabled.value || secondsLeft.value === 0 || auth.finalLoginBusy)

  function askToSignOut(session: DeviceSession): void {
    chosen.value = session
    sessions.operationError.value = ''
    isConfirming.value = true
  }

  async function signOut(): Promise<void> {
    // Taken before the wait, so that choosing another session meanwhile can't change which one is
    // revoked.
    const id = chosen.value?.sessionId
    if (!id || locked.value) return
    const isDone = await sessions.mutate(
      (asker) => deviceSessionApi.revoke(asker, id),
      'settingsSecurity.revoked',
    )
    // Otherwise the confirmation stays open.
    if (isDone) isConfirming.value = false
  }

  async function proceed(): Promise<void> {
    if (locked.value) return
    completionError.value = ''
    report.completing(true)
    try {
      await auth.completeDeviceLogin()
      report.success()
    } catch (error) {
      // The service may ask for login management once more, which means that too few devices were
      // signed out.
      completionError.value = isLoginManagementRequired(error)
        ? t('settingsSecurity.stillFull')
        : sessions.message(error)
    }
    // Reached after a failure too, since the catch doesn't rethrow; after a success it follows
    // report.success().
    report.completing(false)
  }

  return {
    sessions,
    chosen,
    isConfirming,
    completionError,
    secondsLeft,
    locked,
    askToSignOut,
    signOut,
    proceed,
  }
}
