/** Who runs the task, and in which workspace. */
import { computed } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenIdentity } from '@/core/credentials'
import { getCurrentRegion, getCurrentWsBaseUrl } from '@/core/region'
import { createTaskWorkspace } from './workspace'

const isAccountNumber = (value: number): boolean => Number.isSafeInteger(value) && value > 0

export function createTaskAccount() {
  const auth = useAuthStore()
  const context = useAccountContextStore()

  const currentAccountId = () => (context.isEnterpriseContext ? context.currentEnterpriseAccountId : null)

  const owner = computed(() => (auth.token ? tokenIdentity(auth.token) : null))
  /** The account's number, from the token while the account itself hasn't loaded. */
  const accountNumber = computed(() => {
    const number = [auth.user?.id, owner.value?.userId].map(Number).find(isAccountNumber)
    return number ?? null
  })
  const userId = (): number | null => accountNumber.value

  return {
    auth,
    userId,
    isInOrganisation: () => context.isEnterpriseContext,
    /** Stays the same while the token is refreshed. */
    identity: (): string | null => owner.value && `${owner.value.region ?? ''}:${owner.value.userId ?? ''}`,
    recordingScope() {
      const id = userId()
      return auth.token && id !== null ? { userId: id, region: getCurrentRegion() } : null
    },
    noticeScope: () => [userId(), getCurrentRegion(), getCurrentWsBaseUrl(), currentAccountId()].join(':'),
    workspace: createTaskWorkspace({
      currentAccountId,
      switchTo(accountId) {
        if (accountId === null) context.switchToPersonal()
        else context.switchToEnterprise(accountId)
      },
    }),
  }
}

export type TaskAccount = ReturnType<typeof createTaskAccount>
