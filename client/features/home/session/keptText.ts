/**
 * The text of a task that ran in an organisation which the person may not enter any more. Nobody opens its record
 * for them, so the text stays on the home screen until another task begins.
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
  const ended = shallowRef<EndedTask | null>(null)
  const settling = useTimeoutFn(() => isShown.value || forget(), SETTLED_WITHIN_MS, { immediate: false })

  const isShown = computed(() => ended.value !== null && task.sentenceList === ended.value.sentences)
  const isOutOfReach = computed(
    () =>
      ended.value !== null &&
      account.contexts.length > 0 &&
      !account.enterpriseContexts.some((one) => isSameId(one.enterpriseAccountId, ended.value?.accountId)),
  )

  function follow(status: string, before: string): void {
    if (before === 'idle') accountId = account.isEnterpriseContext ? account.currentEnterpriseAccountId : null
    // After a start that failed, the text is still there.
    if (status !== 'idle' || isShown.value) return
    const sentences = task.sentenceList
    ended.value = accountId !== null && sentences.length > 0 ? { accountId, sentences } : null
    settling.start()
  }
  // At once: the task forgets its text right after it has ended.
  watch(() => task.taskStatus, follow, { flush: 'sync' })
  watch(isOutOfReach, (isLost) => {
    if (isLost && ended.value && task.taskStatus === 'idle') task.sentenceList = ended.value.sentences
  })

  function forget(): void {
    if (isShown.value) task.sentenceList = []
    ended.value = null
  }
  watch(() => auth.identityKey, forget, { flush: 'sync' })

  /** Set while the person is asked. */
  const question = shallowRef<((mayForget: boolean) => void) | null>(null)
  function answer(mayForget: boolean): void {
    question.value?.(mayForget)
    question.value = null
  }
  /** True when there is no text to lose, or the person has given it up. */
  async function mayForget(): Promise<boolean> {
    if (!isShown.value) return true
    answer(false)
    return new Promise((resolve) => (question.value = resolve))
  }

  return {
    isShown,
    text: (): string => task.sentenceList.map(textOf).join('\n\n'),
    isAsking: computed(() => question.value !== null),
    answer,
    mayForget,
  }
})
