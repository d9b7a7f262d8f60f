/** The summary that the service has stored for a record in one language. */
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { TaskAnalysis } from '@shared/service/records'
import { createLatest } from '@shared/util/latest'
import { normalizeNfc } from '@/kit'
import type { RecordActions } from '../detail/useRecordActions'
import { type RecordDetail, SPEECH_SHARE_SCENARIO } from '../stores/recordDetail'

const BEING_WRITTEN = 1
/**
 * Counted from the end of a request: if an answer takes 300 ms, the requests begin about 2300 ms
 * apart, and slow ones don't pile up.
 */
const POLL_MS = 2000

export function useStoredSummary(detail: RecordDetail, { loadSummary }: Pick<RecordActions, 'loadSummary'>) {
  // Undefined until an answer has come. Then there is neither text nor a summary being written.
  const summary = shallowRef<TaskAnalysis | null>()
  const isLoading = ref(false)
  const requests = createLatest()
  let pollTimer: ReturnType<typeof setTimeout> | undefined
  let isDisposed = false

  // A text ends this state even if the status still says otherwise, and so ends the polling.
  const isBeingWritten = computed(
    () =>
      detail.accessType === 'owned_task' &&
      summary.value?.aiStatus === BEING_WRITTEN &&
      !summary.value.aiResult,
  )

  function cancel(): void {
    clearTimeout(pollTimer)
    requests.cancel()
  }

  // A failed poll leaves the last answer in place, so a summary that was being written is asked
  // for again. A failed first load leaves nothing to poll for.
  async function request(language: string): Promise<void> {
    cancel()
    const isCurrent = requests.hold()
    try {
      const answer = await loadSummary(detail, language)
      if (isCurrent()) summary.value = answer
    } catch (error) {
      console.error('[TaskDetailView] failed to load the summary', error)
    }
    // An outdated request must not end the loading state or set a timer, as both belong to the
    // newer one.
    if (!isCurrent()) return
    isLoading.value = false
    if (isBeingWritten.value && detail.scenarioCode === SPEECH_SHARE_SCENARIO) {
      pollTimer = setTimeout(() => request(language), POLL_MS)
    }
  }

  async function loadRecordSummary(language: string): Promise<void> {
    // A caller may get here after an await that outlived the view, and must not start polling
    // then.
    if (isDisposed) return
    // Otherwise the text of the former language would stand under the new one while it loads.
    summary.value = undefined
    isLoading.value = true
    await request(language)
  }

  onScopeDispose(() => {
    isDisposed = true
    cancel()
  })

  const text = computed(() => normalizeNfc(summary.value?.aiResult))
  return { text, isLoading, isBeingWritten, loadRecordSummary }
}
