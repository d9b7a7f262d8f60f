/** Whether the host of a presentation shares its record with the audience. */
import { computed, ref, shallowRef } from 'vue'
import type { RecordSharing } from '@shared/service/recordDetail'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { SPEECH_SHARE_SCENARIO } from '../../stores/recordDetail'
import { presentationRecordApi } from '../detailApi'
import type { RecordContent } from '../useRecordContent'

export function useRecordSharing({ detail, isCompleted }: RecordContent) {
  const isHosted = detail.accessType === 'owned_task' && detail.scenarioCode === SPEECH_SHARE_SCENARIO
  const applies = computed(() => isHosted && isCompleted.value)
  const state = shallowRef<RecordSharing | null>()
  const isBusy = ref(false)

  /** Asks only until it has had an answer. */
  async function loadRecordSharing(): Promise<void> {
    if (!applies.value || state.value || isBusy.value) return
    isBusy.value = true
    try {
      state.value = await presentationRecordApi.getHostRecordSharing(detail.taskId)
    } catch (error) {
      console.warn('[TaskDetailView] failed to load record sharing status', error)
    } finally {
      isBusy.value = false
    }
  }

  async function toggleRecordSharing(): Promise<void> {
    if (!state.value?.canToggle || isBusy.value) return
    isBusy.value = true
    try {
      state.value = await presentationRecordApi.updateHostRecordSharing(detail.taskId, !state.value.enabled)
    } catch (error) {
      // Also after the record was left: the host must not believe that sharing has ended.
      console.warn('[TaskDetailView] failed to update record sharing status', error)
      toast.error(t('transTaskPage.moreMenu.sharingUpdateFailed'))
    } finally {
      isBusy.value = false
    }
  }

  return { applies, state, isBusy, loadRecordSharing, toggleRecordSharing }
}
