/** The microphone of a call. The playback lives as long as it does. */
import { createLatest } from '@shared/util/latest'
import type { CallPlayback } from '../playback/playback'
import type { Capture, CaptureNeeds } from './capture'
import { findNativeCallSession, openNativeCapture } from './nativeCapture'
import { openPageCapture } from './pageCapture'
import { createMicrophonePreviews } from './preview'

/**
 * `isCurrent` is left out because each opening gets its own from `captures.begin()`.
 */
export interface MicrophoneNeeds extends Omit<CaptureNeeds, 'isCurrent'> {
  playback: Pick<CallPlayback, 'open' | 'release' | 'useNativeOutput'>
}

export function createMicrophone({ playback, ...needs }: MicrophoneNeeds) {
  const { state } = needs
  const captures = createLatest()
  const previews = createMicrophonePreviews()
  let capture: Capture | null = null

  async function open(deviceId: string | null, own: CaptureNeeds): Promise<Capture | null> {
    const session = await findNativeCallSession()
    // Only the page's capture competes with a preview for the browser's microphone. The wait is
    // bounded, and the call may have been released meanwhile, hence the check before anything is
    // opened.
    if (!session) await previews.settled()
    if (!own.isCurrent()) return null
    return session
      ? openNativeCapture(session, deviceId, own, playback.useNativeOutput)
      : openPageCapture(deviceId, own)
  }

  return {
    async prepareMicrophone(deviceId: string | null): Promise<void> {
      if (capture) return
      const isCurrent = captures.begin()
      const opened = await open(deviceId, { ...needs, isCurrent })
      // A release during the opening found no `capture` to close, so a late one is closed here and
      // leaves the state untouched.
      if (!opened || !isCurrent()) return opened?.close()
      capture = opened
      playback.open()
      state.micActive = true
    },

    /** Without a break in the call. Strictly, the default device has no substitute either. */
    async switchMicrophone(deviceId: string | null, isStrict = false): Promise<void> {
      await capture?.switchTo(deviceId, isStrict)
    },

    releaseMicrophone(): void {
      // Cancelled first, so that an opening still under way gives up its microphone by itself.
      captures.cancel()
      capture?.close()
      capture = null
      playback.release()
      state.inputUnavailable = false
      state.inputLevel = 0
      state.micActive = false
    },

    setMicMuted(isMuted: boolean): void {
      // Written before `applyMute`, which reads it from the state. Without a capture it is kept
      // for the one opened next.
      state.micMuted = isMuted
      if (isMuted) state.inputLevel = 0
      capture?.applyMute()
    },

    previewWebMicrophone: previews.open,
    usesWebMicrophone: (): boolean => capture?.isOfPage === true,
  }
}
