/** The shell with one recording open, which the page must finish before its window may close. */
import { RECORDING_FLUSH_COMPLETE, RECORDING_FLUSH_REQUEST } from '../../../src/shared/recordingStorage'
import { shellServices } from '../../../src/main/services'
import type { RecordingService, Shell } from '../../../src/main/shell'
import { startShell } from '../../../src/main/start'

const FLUSH_LIMIT_MS = 5000

/**
 * `finish` does nothing until a flush replaces it with its promise's `resolve`, so an early
 * completion message is harmless. Whichever comes first, the page's message or the time limit,
 * ends the wait, and from then on `hasOwner` gives false.
 */
function createRecordings({ channels }: Shell): RecordingService {
  let isRecording = true
  let finish = (): void => undefined
  channels.hear(RECORDING_FLUSH_COMPLETE, () => finish())
  return {
    hasOwner: () => isRecording,
    async flushWindow(window) {
      await new Promise<void>((resolve) => {
        // Set before the request goes out, so the reply finds it.
        finish = resolve
        setTimeout(resolve, FLUSH_LIMIT_MS)
        window?.webContents.send(RECORDING_FLUSH_REQUEST, 'flush-1')
      })
      isRecording = false
    },
    finishOwner: async () => undefined,
  }
}

startShell({ services: shellServices, createRecordings })
