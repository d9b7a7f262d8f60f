/** The record of a running meeting gets the rest of it at the end. What the reader has set or typed stays. */
import { computed, watch } from 'vue'
import { watchServiceReturn } from '@/core/http'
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

  async function load(): Promise<void> {
    try {
      const task = await transTaskApi.getTransTaskById(detail.taskId)
      if (!isRunning.value) return
      Object.assign(detail, normaliseOwnedTaskDetail(task))
      takeAnswer(task)
      if (!isRunning.value) onEnd()
    } catch (error) {
      console.error('[TaskDetailView] the running meeting was not loaded again', error)
    }
  }

  watch(
    [isRunning, isListedAsEnded],
    (_now, _before, onCleanup) => {
      if (!isRunning.value) return
      if (isListedAsEnded.value) void load()
      // No list hears of a meeting on another device, but whoever comes back from there does.
      onCleanup(watchServiceReturn(load))
    },
    { immediate: true },
  )
}
