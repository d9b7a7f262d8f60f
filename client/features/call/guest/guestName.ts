import { computed, ref, watch, type WritableComputedRef } from 'vue'
import { useAuthStore } from '@/core/account'
import { logFailure } from '../api/failures'

export const LONGEST_GUEST_NAME = 32

/** What the guest has typed, and until then their account's nickname. `identity` is null without an account. */
export function useGuestName(identity: () => string | null): WritableComputedRef<string> {
  const auth = useAuthStore()
  const typed = ref<string | null>(null)
  const nickname = (): string => (identity() && auth.user?.nickname?.trim()) || ''

  watch(
    identity,
    (who) => {
      typed.value = null
      if (who && !nickname()) auth.getUserInfo().catch((error: unknown) => logFailure('No nickname', error))
    },
    { immediate: true },
  )

  return computed({
    get: () => typed.value ?? [...nickname()].slice(0, LONGEST_GUEST_NAME).join(''),
    set: (name) => (typed.value = name),
  })
}
