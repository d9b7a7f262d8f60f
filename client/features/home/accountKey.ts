import { computed, type ComputedRef } from 'vue'
import { useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'

/** Names the signed-in account, null for guests. One account may replace another without a sign-out. */
export function useAccountKey(): ComputedRef<string | null> {
  const auth = useAuthStore()
  return computed(() => (auth.isAuthenticated ? credentialIdentityKey(auth.token) : null))
}
