/** Has the phone's audio plugin record a sample. */
import { type MobileAudioSession, parseMobileAudioDeviceId, usePermissionStore } from '@/audio'
import { isUiForeground } from '@/core/platform'
import { base64ToBlob } from '../audioData'
import type { Capture, CaptureOptions } from './capture'

export async function startNativeCapture(
  audio: MobileAudioSession,
  { deviceId, signal, onLevel, onLost }: CaptureOptions,
): Promise<Capture> {
  // Marks this capture's own events, since the listener may hear those of another.
  const cloneId = crypto.randomUUID()
  // True from just before the start until stop() is called; only in that time does an abort
  // discard the sample.
  let isCapturing = false

  const unsubscribe = audio.subscribeClone((event) => {
    if (event.cloneId !== cloneId) return
    if (event.state === 'failed') onLost()
    else if (isUiForeground.value) onLevel((event.level || 0) / 100, (event.durationSeconds || 0) * 1000)
  })
  signal.addEventListener('abort', unsubscribe)

  const session = await usePermissionStore().withMicrophoneNotice(async () => {
    signal.throwIfAborted()
    const opened = await audio.session()
    // Asked after each wait, as the user may have left during the notice or while the session
    // opened.
    signal.throwIfAborted()
    // Set before the start is awaited, so that an abort during the start also discards the
    // capture.
    isCapturing = true
    signal.addEventListener('abort', () => {
      if (!isCapturing) return
      opened
        .stopClone(cloneId, true)
        .catch((error: unknown) => console.debug('[VoiceCloneRecorder] sample not discarded:', error))
    })
    await opened.startClone(cloneId, parseMobileAudioDeviceId(deviceId), () => !signal.aborted)
    return opened
  })

  return {
    async stop() {
      // Cleared first, so that an abort during the stop doesn't ask to discard the sample being
      // fetched.
      isCapturing = false
      unsubscribe()
      const { wavBase64, durationSeconds } = await session.stopClone(cloneId, false)
      if (!wavBase64) throw new Error('native_clone_empty')
      return { blob: base64ToBlob(wavBase64, 'audio/wav'), durationMs: (durationSeconds || 0) * 1000 }
    },
  }
}
