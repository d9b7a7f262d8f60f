/** Who runs the task, and in which workspace. */
import { computed } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { tokenIdentity } from '@/core/credentials'
import { getCurrentRegion, getCurrentWsBaseUrl } from '@/core/region'
import { useAccountNumber, useRecordingScope } from './recordingScope'
import { createTaskWorkspace } from './workspace'

export function createTaskAccount() {
  const auth = useAuthStore()
  const context = useAccountContextStore()

  // Read afresh at each call, so the workspace lock and the notice scope both see the workspace in
  // use at that moment. Null means the personal one.
  const currentAccountId = () => (context.isEnterpriseContext ? context.currentEnterpriseAccountId : null)

  // Null when signed out or when the token yields no identity; identity() then returns null too,
  // rather than a bare ':'.
  const owner = computed(() => (auth.token ? tokenIdentity(auth.token) : null))
  const accountNumber = useAccountNumber()
  const recordingScope = useRecordingScope()
  const userId = (): number | null => accountNumber.value

  return {
    auth,
    userId,
    isInOrganisation: () => context.isEnterpriseContext,
    /** Stays the same while the token is refreshed. */
    identity: (): string | null => owner.value && `${owner.value.region ?? ''}:${owner.value.userId ?? ''}`,
    recordingScope: () => recordingScope.value,
    // Follows the workspace now in use, not the one the task is locked to. Join writes null as an
    // empty string, so in the personal workspace the text ends with ':'.
    noticeScope: () => [userId(), getCurrentRegion(), getCurrentWsBaseUrl(), currentAccountId()].join(':'),
    workspace: createTaskWorkspace({
      currentAccountId,
      // Receives the account the task is locked to; null leads back to the personal workspace.
      switchTo(accountId) {
        if (accountId === null) context.switchToPersonal()
        else context.switchToEnterprise(accountId)
      },
    }),
  }
}

export type TaskAccount = ReturnType<typeof createTaskAccount>
