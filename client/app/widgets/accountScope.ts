import { useAccountContextStore, useAuthStore } from '@/core/account'
import { getCurrentRegion } from '@/core/region'

/** Names whose data the widgets may show: user, workspace and region. Empty while signed out. */
export function readAccountScope(): string {
  const auth = useAuthStore()
  if (!auth.isAuthenticated) return ''
  const { currentContextType, currentEnterpriseAccountId } = useAccountContextStore()
  return JSON.stringify([auth.user?.id, currentContextType, currentEnterpriseAccountId, getCurrentRegion()])
}
