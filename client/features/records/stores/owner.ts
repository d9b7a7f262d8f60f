/** Records belong to one user in one workspace. */
import { watch } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenIdentity } from '@/core/credentials'

export function useRecordOwner() {
  const auth = useAuthStore()
  const account = useAccountContextStore()
  // The token names a new account before its profile has arrived.
  const userId = (): number | null => Number(auth.user?.id ?? tokenIdentity(auth.token ?? '').userId) || null
  const workspaceId = () => (account.isEnterpriseContext ? account.currentEnterpriseAccountId : null)
  const recordOwnerKey = (): string => `${userId() ?? ''}:${workspaceId() ?? 'personal'}`
  return {
    userId,
    workspaceId,
    recordOwnerKey,
    /** Runs at once, so that nothing of the previous owner is drawn again. */
    onChange: (forget: () => void): void => void watch(recordOwnerKey, forget, { flush: 'sync' }),
  }
}

export type RecordOwner = ReturnType<typeof useRecordOwner>
