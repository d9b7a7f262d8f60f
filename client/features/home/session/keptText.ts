/** The text of a task that ended against the person's will stays on the home screen. */
import { defineStore } from 'pinia'
import { watch } from 'vue'
import { useAuthStore } from '@/core/account'
import { createKeptText } from '@/core/keptText'
import type { SentenceRecord } from '@/realtime/results'
import { type TaskId, useTransRecordStore } from '@/realtime/task'
import { logFailure } from './logFailure'

interface EndedTask {
  taskId: TaskId | null
  sentences: SentenceRecord[]
  text(): string
}

/** Each sentence above its translations. */
const textOf = ({ source, target, targets }: SentenceRecord): string =>
  [source, ...(targets ? Object.values(targets) : [target])].flatMap((side) => side?.text || []).join('\n')

export const useKeptTextStore = defineStore('keptText', () => {
  const task = useTransRecordStore()
  const auth = useAuthStore()
  const { kept, isOnlyCopy, begin, end, forget, mayForget } = createKeptText<EndedTask>()

  function follow(status: string, before: string): void {
    if (before === 'idle') begin()
    // After a start that failed, the text is still there.
    if (status !== 'idle' || kept.value) return
    const { currentTaskId: taskId, sentenceList: sentences } = task
    if (sentences.length === 0) return
    const text = (): string => sentences.map(textOf).join('\n\n')
    end({ taskId, sentences, text }).catch(logFailure('loading the workspaces'))
  }
  // At once: the task forgets its text right after it has ended.
  watch(() => task.taskStatus, follow, { flush: 'sync' })
  /** The task's store also empties itself when a session expires. Only another task takes the text's place. */
  function holdPlace(): void {
    if (!kept.value) return
    if (task.taskStatus === 'idle') task.sentenceList = kept.value.sentences
    else if (task.sentenceList !== kept.value.sentences) forget()
  }
  watch([kept, () => task.sentenceList], holdPlace, { flush: 'sync' })
  watch(
    () => auth.ownerKey,
    () => {
      const isOnScreen = kept.value !== null
      forget()
      if (isOnScreen) task.sentenceList = []
    },
    { flush: 'sync' },
  )

  return {
    /** The task whose text stands on the screen. */
    kept,
    isOnlyCopy,
    mayForget,
  }
})
