/**
 * What was said in a task or a call whose record can't be had. Either the session expired, and the record waits for
 * the next sign-in; or the person may not enter the organisation of the meeting any more, and this text is all that
 * they have of it. It stays until they close it, and nobody else gets to see it.
 */
import { defineStore } from 'pinia'
import { computed, shallowRef, watch } from 'vue'
import { useAuthStore } from '../account/authStore'
import { useAccountContextStore } from '../account/contextStore'
import type { EnterpriseAccountId } from '../account/types'
import { isSameId } from '../account/workspace'
import { untilAnswered } from '../http/untilAnswered'

/** For whom and in which workspace a meeting began. By its end both may have changed. */
export interface MeetingOrigin {
  owner: string | null
  accountId: EnterpriseAccountId | null
}

interface KeptText {
  text: string
  /** The newest record that can be had. */
  taskId: number | string | null
  accountId: EnterpriseAccountId | null
  isOnlyCopy: boolean
}

export const useTextWithoutRecordStore = defineStore('textWithoutRecord', () => {
  const account = useAccountContextStore()
  const auth = useAuthStore()
  const kept = shallowRef<KeptText | null>(null)

  /** Not before the workspaces are known. */
  const isOutOfReach = (id: EnterpriseAccountId | null): boolean =>
    id !== null &&
    account.contexts.length > 0 &&
    !account.enterpriseContexts.some(({ enterpriseAccountId }) => isSameId(enterpriseAccountId, id))

  function close(): void {
    kept.value = null
  }
  /** For a meeting that goes on, and for a record that is open. */
  function closeIfInRecord(taskId: KeptText['taskId']): void {
    if (taskId !== null && !kept.value?.isOnlyCopy && isSameId(kept.value?.taskId, taskId)) close()
  }
  watch(() => auth.ownerKey, close, { flush: 'sync' })
  // Whose session expired may find after the next sign-in that the organisation is gone.
  watch(
    () => account.contexts,
    () => {
      if (kept.value && isOutOfReach(kept.value.accountId))
        kept.value = { ...kept.value, taskId: null, isOnlyCopy: true }
    },
  )

  return {
    kept,
    hasOnlyCopy: computed(() => kept.value?.isOnlyCopy === true),
    close,
    closeIfInRecord,
    originOfMeeting: (): MeetingOrigin => ({
      owner: auth.ownerKey,
      accountId: account.isEnterpriseContext ? account.currentEnterpriseAccountId : null,
    }),
    /** For the end of each meeting. Answers whether its text is kept: usually its record can be had. */
    async keep(
      { owner, accountId }: MeetingOrigin,
      taskId: KeptText['taskId'],
      readText: () => string,
    ): Promise<boolean> {
      const isOwn = (): boolean => owner !== null && owner === auth.ownerKey
      if (isOwn() && auth.isAuthenticated && accountId !== null) {
        await untilAnswered(
          // In the organisation's name this would be refused to whom it concerns.
          () => account.fetchAccountContexts({ accountContextSnapshot: null, showError: false }),
          () => {},
          () => isOwn() && auth.isAuthenticated,
        ).catch((error: unknown) => console.warn('[meeting] the workspaces were not loaded:', error))
      }
      const isOnlyCopy = isOutOfReach(accountId)
      if (!isOwn() || (auth.isAuthenticated && !isOnlyCopy)) return false
      const before = kept.value
      const record = isOnlyCopy ? before : { taskId, accountId }
      kept.value = {
        text: before ? `${before.text}\n\n${readText()}` : readText(),
        taskId: record?.taskId ?? null,
        accountId: record?.accountId ?? null,
        isOnlyCopy: isOnlyCopy || before?.isOnlyCopy === true,
      }
      return true
    },
  }
})
