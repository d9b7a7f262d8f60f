/** Who runs the task, in which workspace, and whose recordings it fills. */
import { computed, shallowRef } from 'vue'
import { useAccountContextStore, useAuthStore } from '@/core/account'
import { credentialIdentityKey, tokenIdentity } from '@/core/credentials'
import { getCurrentRegion, getCurrentWsBaseUrl } from '@/core/region'
import type { RecordingScope } from './ports'

const isAccountNumber = (value: number): boolean => Number.isSafeInteger(value) && value > 0

/** The account's number, from the token while the account itself hasn't loaded. */
function useAccountNumber() {
  const auth = useAuthStore()
  return computed(() => {
    const ofToken = auth.token ? tokenIdentity(auth.token)?.userId : null
    return [auth.user?.id, ofToken].map(Number).find(isAccountNumber) ?? null
  })
}

/**
 * Whose recordings are meant. The task and the library must agree on it, or the shell ends the recording.
 * The same object for as long as the same user is signed in; null when nobody is.
 */
export function useRecordingScope() {
  const auth = useAuthStore()
  const number = useAccountNumber()
  const userId = computed(() => (auth.token ? number.value : null))
  return computed((): RecordingScope | null =>
    userId.value === null ? null : { userId: userId.value, region: getCurrentRegion() },
  )
}

/** A task stays in the workspace in which it started, even when the user looks at another one. */
function createTaskWorkspace() {
  const context = useAccountContextStore()
  const locked = shallowRef<{ accountId: number | string | null } | null>(null)

  /** The organisation account in use, or null in the personal workspace. */
  const currentAccountId = (): number | string | null =>
    context.isEnterpriseContext ? context.currentEnterpriseAccountId : null

  const accountId = (): number | string | null => (locked.value ? locked.value.accountId : currentAccountId())

  function lockTaskAccountContext(): void {
    locked.value = { accountId: currentAccountId() }
  }

  return {
    currentAccountId,
    accountId,
    lockTaskAccountContext,
    ensureCurrentTaskAccountContextLocked(): void {
      if (!locked.value) lockTaskAccountContext()
    },
    releaseTaskAccountContext(): void {
      locked.value = null
    },
    /** What is done to the task on the service must happen in its own workspace. */
    enterTaskWorkspace(): void {
      const target = accountId()
      if (target === currentAccountId()) return
      if (target === null) context.switchToPersonal()
      else context.switchToEnterprise(target)
    },
  }
}

/** Stays the same while the token is refreshed. */
export const identityOf = (token: string | null): string | null => token && credentialIdentityKey(token)

export function createTaskAccount() {
  const auth = useAuthStore()
  const context = useAccountContextStore()
  const identity = computed(() => identityOf(auth.token))
  const accountNumber = useAccountNumber()
  const recordingScope = useRecordingScope()
  const workspace = createTaskWorkspace()
  const userId = (): number | null => accountNumber.value

  return {
    auth,
    workspace,
    userId,
    isInOrganisation: () => context.isEnterpriseContext,
    identity: (): string | null => identity.value,
    recordingScope: () => recordingScope.value,
    noticeScope: () =>
      [userId(), getCurrentRegion(), getCurrentWsBaseUrl(), workspace.currentAccountId()].join(':'),
  }
}
