import { desktopApi } from '@/core/platform'
import type { CaptureState } from '../state'

/**
 * Older versions of macOS can't capture the system's sound without the client's own. The shell is asked
 * once; whoever needs the answer awaits the result.
 */
export async function askSystemAudioAvailability(state: CaptureState): Promise<void> {
  const api = desktopApi()
  if (api?.platform !== 'darwin') return
  state.systemAudioAvailable = false
  if (!api.startMacSystemAudioCaptureExcludingSelf) return
  try {
    const status = await api.getMacVirtualMicStatus?.()
    state.systemAudioAvailable = status?.supportReason !== 'system-too-old'
  } catch (error) {
    console.warn('[AudioStream] the shell did not tell its macOS version:', error)
    state.systemAudioAvailable = true
  }
}
