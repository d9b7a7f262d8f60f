/** Has the service make a file of a record, and hands it to the user: as a download, or to a phone's share sheet. */
import { useTimeoutFn } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import type { TaskExportRequest } from '@shared/service/records'
import { fieldsOf } from '@shared/util/record'
import { describeFailure, outcomeOf } from '@/core/http'
import {
  isAndroidApp,
  isApp,
  isNativeFeatureSupported,
  NATIVE_FEATURE,
  PHONE_PLUGIN,
  type PhoneAppPlugin,
  phonePlugin,
  shareFileNatively,
} from '@/core/platform'
import { mayDownload } from '@/kit/fileAccess'
import { toast } from '@/kit/toast'
import { failureText } from '../detail/failureText'
import type { RecordActions } from '../detail/useRecordActions'
import type { RecordDetail } from '../stores/recordDetail'
import {
  assertExportBodyIsFile,
  deliverExportFile,
  type ExportContent,
  type ExportFormat,
  resolveExportFileName,
} from './exportFile'
import { createExportLog } from './exportLog'
import { type PendingExportFile, useReadyFile } from './useReadyFile'

/**
 * Counted from the start of a request, not from its end.
 */
export const EXPORT_COOLDOWN_MS = 3000

export type ExportPhase = 'idle' | 'generating' | 'preparing-share' | 'failed'

interface Exported {
  detail: RecordDetail
  exportRecord: RecordActions['exportRecord']
  title(): string
  /** What the view shows at this moment. */
  choices(): { summaryLang: string; includeOriginal: boolean; targetLangs: readonly string[] }
}

const canShareNatively = (): boolean =>
  isNativeFeatureSupported(isAndroidApp() ? NATIVE_FEATURE.ANDROID_FILE_SHARE : NATIVE_FEATURE.IOS_FILE_SHARE)

/**
 * Used just for the log; the message to the user doesn't depend on it.
 */
const isTimeout = (error: unknown): boolean =>
  ['ECONNABORTED', 'ETIMEDOUT'].includes(String(fieldsOf(error).code))

function onAppInactive(react: () => void): void {
  const listening = phonePlugin<PhoneAppPlugin>(PHONE_PLUGIN.app)?.addListener(
    'appStateChange',
    ({ isActive }) => isActive || react(),
  )
  // Covers a missing plugin, a plain handle and a promise alike. A failed registration is logged
  // and leaves the export usable.
  const handle = Promise.resolve(listening).catch((error: unknown) =>
    console.warn('[TaskDetailView] the app state is not followed', error),
  )
  // Waits for the handle, so a listener whose registration ends after the scope is removed as
  // well.
  onScopeDispose(async () => (await handle)?.remove())
}

/**
 * The public functions all lead to `run`, which asks the service, checks the answer, names the
 * file and passes it to `deliver`. They share `phase`, the controller of the latest run and the
 * cooldown.
 */
export function useRecordExport({ detail, exportRecord, title, choices }: Exported) {
  const readyFile = useReadyFile()
  // The callback is empty because only `isPending` matters. Without `immediate: false` the view
  // would open with exports blocked.
  const cooldown = useTimeoutFn(() => undefined, EXPORT_COOLDOWN_MS, { immediate: false })
  const phase = ref<ExportPhase>('idle')
  const errorText = ref('')
  const lastRequest = shallowRef<TaskExportRequest>()
  let controller: AbortController | undefined

  const isBusy = computed(() => phase.value === 'generating' || phase.value === 'preparing-share')
  const isBlocked = computed(() => isBusy.value || cooldown.isPending.value)

  async function deliver(file: PendingExportFile): Promise<void> {
    const { blob, filename, log } = file
    // A browser downloads, a phone with native sharing opens its sheet directly, and any other
    // phone keeps the file until the user taps.
    if (!isApp()) {
      await deliverExportFile(blob, filename)
      log('export download ok', { delivery: 'browser-download' })
    } else if (canShareNatively()) {
      phase.value = 'preparing-share'
      const options = { useShareSheet: true, nativeShareFile: shareFileNatively }
      const outcome = await deliverExportFile(blob, filename, options)
      // A cancelled sheet isn't logged as a success, but the phase still returns to idle.
      if (outcome !== 'cancelled') log('export download ok', { delivery: 'native-direct' })
    } else {
      readyFile.pendingFile.value = file
      log('export file ready', { size: blob.size, filename })
    }
  }

  async function run(request: TaskExportRequest): Promise<void> {
    if (!mayDownload()) return
    const { content, format } = request
    // Each run keeps its own signal, while `controller` points to the latest one. A cancelled run
    // can therefore still tell that it was cancelled after a new one has begun.
    const { signal } = (controller = new AbortController())
    const log = createExportLog({ taskId: detail.taskId, content, format })
    cooldown.start()
    // Stored before the request goes out, so that a failure can be retried with the same choices.
    lastRequest.value = request
    phase.value = 'generating'
    try {
      const { data: blob, headers } = await exportRecord(detail, request, { signal })
      await assertExportBodyIsFile(blob)
      // An answer may still arrive after a cancel. The phase may belong to a newer run by then, so
      // this one must not touch it or deliver anything.
      if (signal.aborted) return
      const disposition = String(headers['content-disposition'] ?? '')
      const filename = resolveExportFileName(disposition, title(), detail.taskId, content, format)
      await deliver({ blob, filename, log })
      if (!signal.aborted) phase.value = 'idle'
    } catch (error) {
      if (signal.aborted) return
      log('export download failed', { timeout: isTimeout(error), status: describeFailure(error).status })
      errorText.value = failureText(
        error,
        outcomeOf(error) === 'unknown' ? 'utils.request.networkError' : 'transTaskPage.downloadFailed',
      )
      // On a phone the failure stays in the view, where `retryRecordExport` can pick it up. A
      // browser shows a message and is ready again.
      phase.value = isApp() ? 'failed' : 'idle'
      if (!isApp()) toast.error(errorText.value)
    }
  }

  async function runRecordExport(
    format: ExportFormat,
    content: ExportContent,
    options: { summaryOnlyCurrentLang?: true } = {},
  ): Promise<void> {
    if (isBlocked.value) return
    const { summaryLang, includeOriginal, targetLangs } = choices()
    // Spreading `false` adds nothing, so an "original" request has no `summaryLang`, a "summary"
    // has no `targetLangs`, and "original_summary" carries both. The languages are copied, so the
    // stored request doesn't follow later changes in the view.
    await run({
      content,
      format,
      ...(content !== 'summary' && { includeOriginal, targetLangs: [...targetLangs] }),
      ...(content !== 'original' && { summaryLang }),
      ...options,
    })
  }

  async function retryRecordExport(): Promise<void> {
    // Goes to `run` directly, past the cooldown, so a retry works at once. A second tap finds the
    // phase "generating" and does nothing.
    if (phase.value === 'failed' && lastRequest.value) await run(lastRequest.value)
  }

  // Also clears a shown failure, after which there is nothing to retry.
  function cancelRecordExport(): void {
    controller?.abort()
    phase.value = 'idle'
  }

  // A running delivery is left alone, since a share sheet may itself make the app inactive.
  onAppInactive(() => phase.value === 'generating' && cancelRecordExport())
  onScopeDispose(cancelRecordExport)

  return {
    ...readyFile,
    phase,
    errorText,
    lastRequest,
    isBlocked,
    runRecordExport,
    retryRecordExport,
    cancelRecordExport,
    exportCurrentSummary: (format: ExportFormat) =>
      runRecordExport(format, 'summary', { summaryOnlyCurrentLang: true }),
  }
}

export type RecordExport = ReturnType<typeof useRecordExport>
