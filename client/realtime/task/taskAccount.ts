/** Who runs the task, and in which workspace. */
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenIdentity } from '@/core/credentials'
import { getCurrentRegion, getCurrentWsBaseUrl } from '@/core/region'
import { createTaskWorkspace } from './workspace'

/**
 * Answers on whose behalf a task runs, reading the account stores afresh on each call, so that
 * answers follow a sign-in or a change of workspace. The workspace part gets the current account
 * and a way to switch it.
 */
const isAccountNumber = (value: number): boolean => Number.isSafeInteger(value) && value > 0

export function createTaskAccount() {
  const auth = useAuthStore()
  const context = useAccountContextStore()

  const currentAccountId = () => (context.isEnterpriseContext ? context.currentEnterpriseAccountId : null)
  const userId = () => auth.user?.id ?? null

  return {
    auth,
    userId,
    isInOrganisation: () => context.isEnterpriseContext,
    /** The account number, from the token where the account itself hasn't loaded yet. */
    accountNumber(): number | null {
      // Number(null) is 0, which isAccountNumber refuses, so a user who hasn't loaded falls
      // through to the token.
      const loaded = Number(userId())
      if (isAccountNumber(loaded)) return loaded
      const fromToken = Number(auth.token ? tokenIdentity(auth.token).userId : null)
      return isAccountNumber(fromToken) ? fromToken : null
    },
    /** Stays the same while the token is refreshed. */
    identity(): string | null {
      if (!auth.token) return null
      const { userId: owner, region } = tokenIdentity(auth.token)
      // Region eu and owner 42 give eu:42. A part the token lacks is left empty, but the colon
      // stays.
      return `${region ?? ''}:${owner ?? ''}`
    },
    recordingScope() {
      const id = userId()
      return auth.token && id !== null ? { userId: id, region: getCurrentRegion() } : null
    },
    noticeScope: () => [userId(), getCurrentRegion(), getCurrentWsBaseUrl(), currentAccountId()].join(':'),
    workspace: createTaskWorkspace({
      currentAccountId,
      // Null stands for the personal workspace, as in currentAccountId.
      switchTo(accountId) {
        if (accountId === null) context.switchToPersonal()
        else context.switchToEnterprise(accountId)
      },
    }),
  }
}

export type TaskAccount = ReturnType<typeof createTaskAccount>
