/** Hands a recording to the user: a save dialog on the desktop, the share sheet on a phone. */
import { computed, ref } from 'vue'
import { logDesktopRecordingError } from '@/core/log'
import { isApp, isNativeFeatureSupported, NATIVE_FEATURE } from '@/core/platform'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { errorCode } from '../bridge/log'
import type { OpenLibrary, RecordingOwner } from './owner'

/** `file` saves also where the usual way is to share. */
type ExportMode = 'default' | 'file'

export function createExporting(owner: RecordingOwner) {
  // Also the lock: while it holds an id, no other export starts, whichever recording is asked for.
  const exportingId = ref<string | null>(null)
  const canExportRecording = computed(
    () => !isApp() || isNativeFeatureSupported(NATIVE_FEATURE.MOBILE_RECORDING_FILE_SHARE),
  )

  // On a phone, 'default' needs both the native feature and a bridge with `shareFile`; lacking
  // either, the user gets a warning and nothing is thrown, so the caller ends normally. With
  // 'file' a phone uses `export`, as the desktop does in both modes.
  async function deliver({ bridge, scope }: OpenLibrary, id: string, mode: ExportMode): Promise<void> {
    if (mode === 'file' || !isApp()) await bridge.export(scope, id)
    else if (canExportRecording.value && bridge.shareFile) await bridge.shareFile(scope, id)
    else toast.warning(t('transTaskPage.shareExportUnsupported'))
  }

  async function exportRecording(id: string | null, mode: ExportMode = 'default'): Promise<void> {
    if (!id || !owner.scope.value || exportingId.value) return
    const library = owner.openLibrary()
    if (!library) return void toast.warning(t('recordings.exportFailed'))
    // Set before the first await, so a second tap in the same moment already meets the check
    // above.
    exportingId.value = id
    try {
      await deliver(library, id, mode)
    } catch (error) {
      // After a change of user the failure is neither logged nor shown to the newcomer, yet the
      // `finally` still frees the lock.
      if (!library.isCurrent()) return
      logDesktopRecordingError('export', error)
      const isUnsupported = errorCode(error) === 'UNIMPLEMENTED'
      toast.warning(t(isUnsupported ? 'transTaskPage.shareExportUnsupported' : 'recordings.exportFailed'))
    } finally {
      exportingId.value = null
    }
  }

  return { exportingId, canExportRecording, exportRecording }
}
