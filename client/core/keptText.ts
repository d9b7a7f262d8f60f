/**
 * The text of a meeting that has ended, a task or a call, where the person may have no other way to it. Either their
 * session expired, and the record waits for the next sign-in; or the meeting was in an organisation which they may
 * not enter any more, and this text is all that they have of it. Nobody else gets to see it.
 */
import { defineStore } from 'pinia'
import { computed, nextTick, shallowRef, watch } from 'vue'
import { useAuthStore } from './account/authStore'
import { useAccountContextStore } from './account/contextStore'
import type { EnterpriseAccountId } from './account/types'
import { isSameId } from './account/workspace'

/** So soon after the end the service has said whether the record can be had. Who leaves later has seen it. */
const SETTLED_WITHIN_MS = 60_000

interface EndedMeeting {
  taskId: number | string | null
  /** All that was said, to be copied. */
  text(): string
}

type Kept<Meeting> = Meeting & {
  accountId: EnterpriseAccountId | null
  /** Why its text still stands on the screen. Null for as long as no reason is known. */
  keptFor: 'sign-in' | 'no-record' | null
}

export type KeptText = Kept<EndedMeeting>

/** Asks before the only text of a meeting goes. */
export const useDiscardTextStore = defineStore('discardText', () => {
  /** Set while the person is asked. */
  const question = shallowRef<((mayGo: boolean) => void) | null>(null)
  function answer(mayGo: boolean): void {
    question.value?.(mayGo)
    question.value = null
  }
  // What the text was to give way to doesn't happen any more.
  watch(
    () => useAuthStore().identityKey,
    () => answer(false),
    { flush: 'sync' },
  )
  return {
    isAsking: computed(() => question.value !== null),
    answer,
    ask(): Promise<boolean> {
      answer(false)
      return new Promise((resolve) => (question.value = resolve))
    },
  }
})

export function createKeptText<Meeting extends EndedMeeting>() {
  const account = useAccountContextStore()
  const auth = useAuthStore()
  /** Where and for whom the latest meeting began: that may be different by its end. */
  const origin = { accountId: null as EnterpriseAccountId | null, owner: null as string | null }
  const ended = shallowRef<Kept<Meeting> | null>(null)
  const kept = computed(() => (ended.value?.keptFor ? ended.value : null))
  const isOnlyCopy = computed(() => ended.value?.keptFor === 'no-record')
  let settledAt = 0
  function forget(): void {
    ended.value = null
  }

  /** Null while it isn't known. */
  const isOutOfReach = computed(() => {
    const id = ended.value?.accountId ?? null
    if (id === null || account.contexts.length === 0) return null
    return !account.enterpriseContexts.some((one) => isSameId(one.enterpriseAccountId, id))
  })
  function keepFor(keptFor: KeptText['keptFor']): void {
    if (ended.value) ended.value = { ...ended.value, keptFor }
  }
  watch(
    isOutOfReach,
    (isLost) => {
      if (isLost && (kept.value || Date.now() < settledAt)) keepFor('no-record')
      // The record can be had again. Or so says the list of another window, until the service has answered.
      else if (isLost === false && isOnlyCopy.value) keepFor(null)
    },
    { flush: 'sync' },
  )

  const isOwn = (): boolean => origin.owner !== null && origin.owner === auth.ownerKey

  return {
    /** The meeting whose text is kept. */
    kept,
    isOnlyCopy,
    /** The latest meeting is that of the person who is here, also while their session has expired. */
    isOwn,
    begin(accountId = account.isEnterpriseContext ? account.currentEnterpriseAccountId : null): void {
      origin.accountId = accountId
      origin.owner = auth.ownerKey
      if (!kept.value) forget()
    },
    /** The workspace that has the record of the latest meeting. */
    accountId: () => origin.accountId,
    /** Null when nothing was said. Resolves once it is known whether the record can be had. */
    async end(meeting: Meeting | null): Promise<void> {
      const { accountId } = origin
      const keptFor = auth.isAuthenticated ? null : 'sign-in'
      settledAt = Date.now() + SETTLED_WITHIN_MS
      ended.value = meeting && isOwn() ? { ...meeting, accountId, keptFor } : null
      // A workspace that another window chose during the meeting takes over now.
      await nextTick()
      if (accountId !== null && auth.isAuthenticated) await account.fetchAccountContexts()
    },
    /** The session has expired since the end. */
    waitForSignIn(): void {
      if (!kept.value && isOwn()) keepFor('sign-in')
    },
    forget,
    /** True when nothing is lost with the text, or the person has given it up. */
    mayForget: async (): Promise<boolean> => !isOnlyCopy.value || useDiscardTextStore().ask(),
  }
}
