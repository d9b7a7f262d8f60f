import { useIntervalFn } from '@vueuse/core'
import { watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { useUserTimeCreditStore } from '@/realtime/usage'

const READ_EVERY_MS = 60_000

/** Keeps true what is left of the time, also while a meeting or a call of hours uses it up. */
export function useUsageReadings(isInUse: () => boolean): void {
  const auth = useAuthStore()
  const usage = useUserTimeCreditStore()

  // Auxiliary, since a refusal that costs the person the sign-in or the workspace would end the meeting.
  const { pause, resume } = useIntervalFn(
    () =>
      auth.isAuthenticated &&
      void usage.getUserCreditStatistics({ auxiliaryRequest: true, renewsSignIn: true }),
    READ_EVERY_MS,
    { immediate: false },
  )
  watch(isInUse, (isUsed) => (isUsed ? resume() : pause()), { immediate: true })
}
