/** The record of a running meeting gets the rest of it at the end. What the reader has set or typed stays. */
import { computed, getCurrentScope, watch } from 'vue'
import type { TransTask } from '@shared/service/records'
import { untilAnswered, watchServiceReturn } from '@/core/http'
import { TransTaskStatus } from '@/realtime/speakers'
import { transTaskApi } from '../api/transTaskApi'
import { isGrowing, normaliseOwnedTaskDetail } from '../stores/recordDetail'
import { useTransTaskStore } from '../stores/transTaskStore'
import type { RecordContent } from './useRecordContent'

export function useMeetingEnd({ detail, currentRecord, takeAnswer }: RecordContent, onEnd: () => void): void {
  const tasks = useTransTaskStore()
  const isRunning = computed(() => isGrowing(currentRecord.value))
  const isListedAsEnded = computed(
    () => tasks.getTaskById(detail.taskId)?.status === TransTaskStatus.COMPLETED,
  )

  const view = getCurrentScope()
  const isWanted = (): boolean => view?.active === true && isRunning.value

  const ask = (): Promise<TransTask> =>
    transTaskApi.getTransTaskById(detail.taskId, { auxiliaryRequest: true })
  function take(task: TransTask): void {
    if (!isWanted()) return
    Object.assign(detail, normaliseOwnedTaskDetail(task))
    takeAnswer(task)
    if (!isRunning.value) onEnd()
  }
  /** A record that can't be shown is an answer too, and the next one would be the same. */
  async function loadEnd(): Promise<void> {
    let task: TransTask | undefined
    await untilAnswered(
      async () => (task = await ask()),
      () => {},
      isWanted,
    )
    if (task) take(task)
  }
  const logFailure = (error: unknown): void =>
    console.warn('[TaskDetailView] the running meeting was not loaded again:', error)

  watch(
    [isRunning, isListedAsEnded],
    (_now, _before, onCleanup) => {
      if (!isRunning.value) return
      if (isListedAsEnded.value) loadEnd().catch(logFailure)
      // No list hears of a meeting on another device, but whoever comes back from there does.
      onCleanup(watchServiceReturn(() => void ask().then(take).catch(logFailure)))
    },
    { immediate: true },
  )
}
