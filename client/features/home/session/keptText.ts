/**
 * The text of a task that ended against the person's will stays on the home screen. Either the session expired, and
 * the record waits for the next sign-in; or it ran in an organisation which the person may not enter any more, and
 * this text is all that they have of it. Nobody else gets to see it.
 */
import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, nextTick, shallowRef, watch } from 'vue'
import { type EnterpriseAccountId, isSameId, useAccountContextStore, useAuthStore } from '@/core/account'
import type { SentenceRecord } from '@/realtime/results'
import { type TaskId, useTransRecordStore } from '@/realtime/task'
import { logFailure } from './logFailure'

/** So soon after the end the service has said whether the record can be had. Who leaves later has seen it. */
const SETTLED_WITHIN_MS = 60_000

interface EndedTask {
  taskId: TaskId | null
  accountId: EnterpriseAccountId | null
  sentences: SentenceRecord[]
  /** Why its text still stands here. Null for as long as no reason is known. */
  keptFor: 'sign-in' | 'no-record' | null
}

/** Each sentence above its translations. */
const textOf = ({ source, target, targets }: SentenceRecord): string =>
  [source, ...(targets ? Object.values(targets) : [target])].flatMap((side) => side?.text || []).join('\n')

export const useKeptTextStore = defineStore('keptText', () => {
  const task = useTransRecordStore()
  const account = useAccountContextStore()
  const auth = useAuthStore()
  /** Where and for whom the latest task began: that may be different by its end. */
  let accountId: EnterpriseAccountId | null = null
  let owner: string | null = null
  const ended = shallowRef<EndedTask | null>(null)
  const kept = computed(() => (ended.value?.keptFor ? ended.value : null))
  const isOnlyCopy = computed(() => ended.value?.keptFor === 'no-record')
  function forgetUnlessKept(): void {
    if (!kept.value) ended.value = null
  }
  const settling = useTimeoutFn(forgetUnlessKept, SETTLED_WITHIN_MS, { immediate: false })

  /** Null while it isn't known. */
  const isOutOfReach = computed(() => {
    const id = ended.value?.accountId ?? null
    if (id === null || account.contexts.length === 0) return null
    return !account.enterpriseContexts.some((one) => isSameId(one.enterpriseAccountId, id))
  })

  /** In its organisation, refused requests tell that it is out of reach. In another workspace, only this does. */
  async function lookForOrganisation(): Promise<void> {
    // One that another window chose during the task takes over now.
    await nextTick()
    const id = ended.value?.accountId ?? null
    if (id === null || !auth.isAuthenticated || isSameId(account.currentEnterpriseAccountId, id)) return
    await account.fetchAccountContexts()
  }

  function follow(status: string, before: string): void {
    if (before === 'idle') {
      accountId = account.isEnterpriseContext ? account.currentEnterpriseAccountId : null
      owner = auth.ownerKey
    }
    // After a start that failed, the text is still there.
    if (status !== 'idle' || kept.value) return
    const { currentTaskId: taskId, sentenceList: sentences } = task
    const isTheirs = sentences.length > 0 && owner !== null && owner === auth.ownerKey
    const keptFor = auth.isAuthenticated ? null : 'sign-in'
    ended.value = isTheirs ? { taskId, accountId, sentences, keptFor } : null
    settling.start()
    lookForOrganisation().catch(logFailure('loading the workspaces'))
  }
  // At once: the task forgets its text right after it has ended.
  watch(() => task.taskStatus, follow, { flush: 'sync' })
  watch(isOutOfReach, (isLost) => {
    if (!ended.value || task.taskStatus !== 'idle') return
    if (isLost) ended.value = { ...ended.value, keptFor: 'no-record' }
    // The record can be had again, and the text may still be read.
    else if (isLost === false && isOnlyCopy.value) ended.value = null
  })
  /** The task's store also empties itself when a session expires. Only another task takes the text's place. */
  function holdPlace(): void {
    if (!kept.value) return
    if (task.taskStatus === 'idle') task.sentenceList = kept.value.sentences
    else if (task.sentenceList !== kept.value.sentences) ended.value = null
  }
  watch([kept, () => task.sentenceList], holdPlace, { flush: 'sync' })

  function forget(): void {
    const isOnScreen = kept.value !== null
    ended.value = null
    if (isOnScreen) task.sentenceList = []
  }
  watch(() => auth.ownerKey, forget, { flush: 'sync' })

  /** Set while the person is asked. */
  const question = shallowRef<((mayForget: boolean) => void) | null>(null)
  function answer(mayForget: boolean): void {
    question.value?.(mayForget)
    question.value = null
  }
  // What the text was to give way to doesn't happen any more.
  watch(
    () => auth.identityKey,
    () => answer(false),
    { flush: 'sync' },
  )
  /** True when nothing is lost with the text, or the person has given it up. */
  async function mayForget(): Promise<boolean> {
    if (!isOnlyCopy.value) return true
    answer(false)
    return new Promise((resolve) => (question.value = resolve))
  }

  return {
    /** The task whose text stands on the screen. */
    kept,
    isOnlyCopy,
    text: (): string => (kept.value?.sentences ?? []).map(textOf).join('\n\n'),
    isAsking: computed(() => question.value !== null),
    answer,
    mayForget,
  }
})
