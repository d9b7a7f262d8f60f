/**
 * The text of a task that ran in an organisation which the person may not enter any more. Nobody opens its record
 * for them, so the text stays on the home screen until they give it up. A session that expires doesn't take it, but
 * nobody else gets to see it.
 */
import { useTimeoutFn } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, shallowRef, watch } from 'vue'
import { type EnterpriseAccountId, isSameId, useAccountContextStore, useAuthStore } from '@/core/account'
import type { SentenceRecord } from '@/realtime/results'
import { useTransRecordStore } from '@/realtime/task'

/** So soon after the end the service has said whether the record can be had. Who leaves later has seen it. */
const SETTLED_WITHIN_MS = 60_000

interface EndedTask {
  accountId: EnterpriseAccountId
  sentences: SentenceRecord[]
}

/** Each sentence above its translations. */
const textOf = ({ source, target, targets }: SentenceRecord): string =>
  [source, ...(targets ? Object.values(targets) : [target])].flatMap((side) => side?.text || []).join('\n')

export const useKeptTextStore = defineStore('keptText', () => {
  const task = useTransRecordStore()
  const account = useAccountContextStore()
  const auth = useAuthStore()
  /** Where the latest task began: the workspace in use may be another one by its end. */
  let accountId: EnterpriseAccountId | null = null
  /** Its record may still turn out to be out of reach. */
  const ended = shallowRef<EndedTask | null>(null)
  /** What nobody else has. */
  const kept = shallowRef<SentenceRecord[] | null>(null)
  const settling = useTimeoutFn(() => (ended.value = null), SETTLED_WITHIN_MS, { immediate: false })

  const isOutOfReach = computed(
    () =>
      ended.value !== null &&
      account.contexts.length > 0 &&
      !account.enterpriseContexts.some((one) => isSameId(one.enterpriseAccountId, ended.value?.accountId)),
  )

  function follow(status: string, before: string): void {
    if (before === 'idle') accountId = account.isEnterpriseContext ? account.currentEnterpriseAccountId : null
    // After a start that failed, the text is still there.
    if (status !== 'idle' || kept.value) return
    const sentences = task.sentenceList
    ended.value = accountId !== null && sentences.length > 0 ? { accountId, sentences } : null
    settling.start()
  }
  // At once: the task forgets its text right after it has ended.
  watch(() => task.taskStatus, follow, { flush: 'sync' })
  watch(isOutOfReach, (isLost) => {
    if (!isLost || !ended.value || task.taskStatus !== 'idle') return
    kept.value = ended.value.sentences
    ended.value = null
  })
  /** The task's store also empties itself when a session expires. Only another task takes the text's place. */
  function holdPlace(): void {
    if (!kept.value) return
    if (task.taskStatus === 'idle') task.sentenceList = kept.value
    else if (task.sentenceList !== kept.value) kept.value = null
  }
  watch([kept, () => task.sentenceList], holdPlace, { flush: 'sync' })

  function forget(): void {
    ended.value = null
    if (!kept.value) return
    kept.value = null
    task.sentenceList = []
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
  /** True when there is no text to lose, or the person has given it up. */
  async function mayForget(): Promise<boolean> {
    if (!kept.value) return true
    answer(false)
    return new Promise((resolve) => (question.value = resolve))
  }

  return {
    isShown: computed(() => kept.value !== null),
    text: (): string => (kept.value ?? []).map(textOf).join('\n\n'),
    isAsking: computed(() => question.value !== null),
    answer,
    mayForget,
  }
})
