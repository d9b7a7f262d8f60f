/** A task stays in the workspace in which it started, even when the user looks at another one. */
import { shallowRef } from 'vue'

export interface AccountContextSource {
  /** The organisation account in use, or null in the personal workspace. */
  currentAccountId(): number | string | null
  switchTo(accountId: number | string | null): void
}

export function createTaskWorkspace(source: AccountContextSource) {
  const locked = shallowRef<{ accountId: number | string | null } | null>(null)

  const accountId = (): number | string | null =>
    locked.value ? locked.value.accountId : source.currentAccountId()

  function lockTaskAccountContext(): void {
    locked.value = { accountId: source.currentAccountId() }
  }

  return {
    accountId,
    lockTaskAccountContext,
    ensureCurrentTaskAccountContextLocked(): number | string | null {
      if (!locked.value) lockTaskAccountContext()
      return accountId()
    },
    releaseTaskAccountContext(): void {
      locked.value = null
    },
    /** What is done to the task on the service must happen in its own workspace. */
    enterTaskWorkspace(): void {
      const target = accountId()
      if (target !== source.currentAccountId()) source.switchTo(target)
    },
  }
}

export type TaskWorkspace = ReturnType<typeof createTaskWorkspace>
