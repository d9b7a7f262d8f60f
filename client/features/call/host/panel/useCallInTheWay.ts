import { onScopeDispose, watch } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { credentialIdentityKey } from '@/core/credentials'
import { watchLineReturn } from '@/core/socket'
import type { CallLinkHostStore } from '../store'

/** Keeps the screen informed of a call that is left behind or runs elsewhere, where it may end meanwhile. */
export function useCallInTheWay(host: CallLinkHostStore): void {
  const auth = useAuthStore()
  const account = useAccountContextStore()

  watch(
    () => [auth.token && credentialIdentityKey(auth.token), account.currentEnterpriseAccountId].join(),
    host.findCallInTheWay,
    { immediate: true },
  )
  onScopeDispose(watchLineReturn(host.findCallInTheWay))
}
