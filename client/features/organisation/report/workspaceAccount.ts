import { computed } from 'vue'
import { useAccountContextStore } from '@/core/account'
import type { EnterpriseId } from '../enterpriseApi'
import { isSameId } from '../workbook/reportExport'

/** The user's account in this organisation, for as long as it is the current workspace. */
export function useWorkspaceAccount(enterpriseId: () => EnterpriseId | null) {
  const context = useAccountContextStore()
  const account = computed(() => {
    const current = context.currentEnterpriseAccount
    return isSameId(current?.enterpriseId, enterpriseId()) ? current : null
  })
  return { account, accountId: computed(() => account.value?.enterpriseAccountId ?? null) }
}
