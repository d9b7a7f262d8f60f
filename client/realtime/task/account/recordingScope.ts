/** Whose recordings are meant. The task and the library must agree on it, or the shell ends the recording. */
import { computed } from 'vue'
import { useAuthStore } from '@/core/account'
import { tokenIdentity } from '@/core/credentials'
import { getCurrentRegion } from '@/core/region'
import type { RecordingScope } from '../ports'

const isAccountNumber = (value: number): boolean => Number.isSafeInteger(value) && value > 0

/** The account's number, from the token while the account itself hasn't loaded. */
export function useAccountNumber() {
  const auth = useAuthStore()
  return computed(() => {
    const ofToken = auth.token ? tokenIdentity(auth.token)?.userId : null
    return [auth.user?.id, ofToken].map(Number).find(isAccountNumber) ?? null
  })
}

/** The same object for as long as the same user is signed in; null when nobody is. */
export function useRecordingScope() {
  const auth = useAuthStore()
  const number = useAccountNumber()
  const userId = computed(() => (auth.token ? number.value : null))
  return computed((): RecordingScope | null =>
    userId.value === null ? null : { userId: userId.value, region: getCurrentRegion() },
  )
}
