import { computed, ref, watch, type WritableComputedRef } from 'vue'
import { useAuthStore } from '@/core/account'
import { readTabText, removeTabText, writeTabMark } from '@/core/platform'
import { logFailure } from '../api/failures'

export const LONGEST_GUEST_NAME = 32
/** For a reload in the middle of a call. An account has its nickname instead. */
const TYPED_NAME_KEY = 'callLink.guestName'

/** What the guest has typed, and until then their account's nickname. `identity` is null without an account. */
export function useGuestName(identity: () => string | null): WritableComputedRef<string> {
  const auth = useAuthStore()
  const typed = ref(identity() ? null : readTabText(TYPED_NAME_KEY))
  const nickname = (): string => (identity() && auth.user?.nickname?.trim()) || ''

  watch(
    identity,
    (who, previous) => {
      if (previous !== undefined) typed.value = null
      if (who) removeTabText(TYPED_NAME_KEY)
      if (who && !nickname()) auth.getUserInfo().catch((error: unknown) => logFailure('No nickname', error))
    },
    { immediate: true },
  )

  return computed({
    get: () => typed.value ?? [...nickname()].slice(0, LONGEST_GUEST_NAME).join(''),
    set(name) {
      typed.value = name
      if (!identity()) writeTabMark(TYPED_NAME_KEY, name)
    },
  })
}
