/** On a phone that cannot share a file by itself, the file waits for a tap: only that opens the share sheet. */
import { ref, shallowRef } from 'vue'
import { isAndroidApp, shareFileNatively } from '@/core/platform'
import { toast } from '@/kit/toast'
import { t } from '@/locales'
import { deliverExportFile, TransTaskExportShareUnsupportedError } from './exportFile'
import type { ExportLog } from './exportLog'

export interface PendingExportFile {
  blob: Blob
  filename: string
  log: ExportLog
}

/**
 * Holds one file at a time; a newer export replaces it.
 */
export function useReadyFile() {
  const pendingFile = shallowRef<PendingExportFile>()
  const isSharing = ref(false)

  async function shareReadyExportFile(): Promise<void> {
    const file = pendingFile.value
    // A second tap while the sheet is open does nothing.
    if (!file || isSharing.value) return
    isSharing.value = true
    try {
      const outcome = await deliverExportFile(file.blob, file.filename, {
        useShareSheet: true,
        nativeShareFile: isAndroidApp() ? shareFileNatively : undefined,
      })
      // After a cancel the file stays for another tap. If a newer file has taken its place
      // meanwhile, this older share must not clear it.
      if (outcome === 'cancelled' || pendingFile.value !== file) return
      file.log('export download ok', { delivery: 'native-confirmed' })
      pendingFile.value = undefined
    } catch (error) {
      file.log('export delivery failed', { error })
      // Another tap would meet the same limit, so the file is dropped. After other errors it stays
      // and can be shared again.
      if (error instanceof TransTaskExportShareUnsupportedError) {
        pendingFile.value = undefined
        toast.warning(t('transTaskPage.shareExportUnsupported'))
      } else toast.error(t('transTaskPage.downloadFailed'))
    } finally {
      isSharing.value = false
    }
  }

  return { pendingFile, isSharing, shareReadyExportFile }
}
